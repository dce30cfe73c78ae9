import { Color } from "three";
import type { KeyboardModelConfig } from "../../renderer/keyboard-3d/models/model-config";
import { MODEL_CONFIGS, modelConfigForSkin } from "../../renderer/keyboard-3d/models/model-configs";
import { heCards } from "../../renderer/markup/hub-cards";
import { catalogModelKeyForModel, modelSkins } from "../../renderer/registry/lookups";
import { productPicture, shopPicture } from "../../renderer/registry/product-picture";
import type { Picture } from "./files";
import type { Camera, Shot, ShotFinish } from "./shot";

/** Position of the camera for all products. All keyboards also have the same scale. */
export const CAMERA: Camera = { right: -14, up: 48 };
const SCALE = 2400;
/** Material for parts that must not shine, because they would be invisible on a white board. */
const MATT = { roughness: 1 };
/** Size in the shop's row, where the widest keyboard fills its picture. */
const SHOP = { scale: 0.92, sheet: [800, 400] } as const;

const FINISHES = Object.entries(modelSkins("keyboard"))
  .filter(([modelKey]) => catalogModelKeyForModel(modelKey) === modelKey)
  .flatMap(([modelKey, skins]) => skins.map(([skin]) => [modelKey, skin] as const));

/** Keyboards on the landing page. */
const IN_SHOPS = new Set(heCards().map(({ model }) => model.modelKey));

export const KEYBOARD_PICTURES: readonly Picture[] = FINISHES.map(([modelKey, skin]) => ({
  shot: () => keyboardShot(modelKey, skin),
  files: [
    { path: productPicture(modelKey, skin), mostBytes: 60_000 },
    ...(IN_SHOPS.has(modelKey) ? [{ path: shopPicture(modelKey, skin), ...SHOP }] : []),
  ],
}));

export function keyboardShot(modelKey: string, skin: string): Shot {
  const base = MODEL_CONFIGS[modelKey];
  if (!base) throw new Error(`"${modelKey}" has no model.`);
  const config = modelConfigForSkin(base, skin);
  const { textures = {}, materials } = config.skins[skin] ?? {};
  return {
    model: config.modelUrl ?? "",
    isolated: config.isolatedMaterialNames,
    hidden: config.hiddenObjectNames,
    finish: {
      textures,
      materials: { ...materials, Lens: MATT, ...smoked(config, skin), ...legendColor(config, skin) },
    },
    camera: CAMERA,
    scale: SCALE,
    exposure: 1.08,
    shaded: true,
  };
}

/** Returns the color of legends that can glow. While they are off, the finish sets it. */
function legendColor({ authoredLegends }: KeyboardModelConfig, skin: string): ShotFinish["materials"] {
  const given = authoredLegends?.offColors?.[skin];
  if (given === undefined) return {};
  const ink = new Color(given);
  // The lights make dark ink paler.
  const color = (ink.g < 0.2 ? ink.multiplyScalar(0.35) : ink).getHex();
  return { Legend: { ...MATT, color }, Keycaps_Emission: { ...MATT, color } };
}

/** Returns the materials of transparent plastic. Its color is mixed with the dark parts behind it. */
function smoked({ refraction, skins }: KeyboardModelConfig, skin: string): ShotFinish["materials"] {
  const materials = skins[skin]?.materials ?? {};
  return Object.fromEntries(
    Object.entries(refraction?.materials ?? {}).map(([name, { reflectivity }]) => {
      const { color = 0xffffff, ...own } = materials[name] ?? {};
      const light = new Color(color).multiplyScalar(1 - 0.9 * reflectivity);
      return [name, { ...own, color: light.getHex(), emissive: 0 }];
    }),
  );
}
