/*
 * Turns the finish chosen on the viewer into the look of the loaded model. Textures are fetched
 * first; only when they are all there are the materials restyled in one synchronous pass, followed
 * by the liner, legends, keys and lights that depend on them. A counter on the viewer lets a later
 * call overtake one that still waits. Separately, a shader patch keeps printed keycaps from
 * sampling outside their printed part.
 */
import { type Material, ShaderChunk, type Texture } from "three";
import { updateAccentLight } from "./accent-light";
import { refreshAuthoredLegendBases } from "./authored-legends";
import { requestRender } from "./frames";
import { updateInteriorLinerVisibility } from "./interior-liner";
import { playIntroKeycaps } from "./intro";
import { keycapBase, type ModelMaterial, materialSkinBase } from "./keycap-materials";
import { updateRgbLights } from "./lighting";
import type { KeyboardSkin, MaterialOverride } from "./models/model-config";
import { modelConfigForLayout, normalizeSkinId } from "./models/model-configs";
import { OV75_CONFIG } from "./models/ov75";
import { meshesOf } from "./originals";
import { updateRecordVisuals } from "./records";
import { meshMaterials } from "./scene-preparation";
import { loadSkinTexture } from "./skin-textures";
import { setStatus } from "./status";
import type { ViewerState } from "./viewer-state";

/** Applies the chosen finish to the model. If several are loading, only the last one is applied. */
export async function applySkin(
  viewer: ViewerState,
  { animateIntro = false }: { animateIntro?: boolean } = {},
): Promise<void> {
  const { model } = viewer;
  if (!model) return;
  const config = viewer.modelConfig ?? modelConfigForLayout(viewer.layout) ?? OV75_CONFIG;
  const skin = config.skins[normalizeSkinId(viewer.skin, config)] as KeyboardSkin;
  // If calls 1 and 2 overlap, call 1 finds the counter at 2 after its texture arrives and leaves
  // the model alone.
  const token = ++viewer.skinApplyToken;
  viewer.skinFailed = false;
  if (animateIntro && viewer.ready) playIntroKeycaps(viewer, { replay: true });

  const textures = new Map<string, Texture>();
  try {
    if (skin.textures) setStatus(viewer, `Loading ${skin.label} skin`);
    for (const [material, url] of Object.entries(skin.textures ?? {})) {
      // Nothing is styled until the last texture is in, so a failed load leaves the previous look
      // untouched.
      textures.set(material, await loadSkinTexture(viewer, url));
      if (token !== viewer.skinApplyToken) return;
    }
  } catch (error) {
    // An overtaken call mustn't write its failure over the status of the newer one.
    if (token !== viewer.skinApplyToken) return;
    viewer.skinFailed = true;
    setStatus(viewer, `${skin.label} skin failed: ${(error as Error).message}`);
    console.error(error);
    return;
  }

  for (const material of meshesOf(model).flatMap(meshMaterials)) {
    styleMaterial(material, textures.get(material.name), skin.materials?.[material.name]);
  }
  updateInteriorLinerVisibility(viewer, skin.id);
  refreshAuthoredLegendBases(viewer);
  // Restyling has overwritten the material colors, so the pressed and selected looks are set again
  // on top.
  for (const record of viewer.keyRecords.values()) updateRecordVisuals(viewer, record);
  updateRgbLights(viewer);
  updateAccentLight(viewer);
  setStatus(viewer, "");
  requestRender(viewer);
}

/** Styles a material. Anything that the finish doesn't define returns to the model file's own look. */
function styleMaterial(material: ModelMaterial, texture?: Texture, override: MaterialOverride = {}): void {
  const base = materialSkinBase(material);
  // A material without a texture slot has no map at all. Null clears the texture of the previous
  // finish.
  if (material.map !== undefined) material.map = texture ?? base.map ?? null;
  for (const name of ["color", "emissive"] as const) {
    const color = override[name] ?? base[name];
    if (color !== null) material[name]?.set(color);
  }
  // Only properties recorded in the base are written; an override for another property is ignored
  // here.
  const values = Object.entries(base.values).map(([name, value]) => [
    name,
    override[name as keyof MaterialOverride] ?? value,
  ]);
  Object.assign(material, Object.fromEntries(values));

  const highlight = keycapBase(material);
  if (highlight) {
    // Copies the values, so that later highlighting of the material doesn't change the stored
    // base.
    if (material.color) highlight.color?.copy(material.color);
    if (material.emissive) highlight.emissive?.copy(material.emissive);
    highlight.emissiveIntensity = material.emissiveIntensity ?? 0;
  }
  material.needsUpdate = true;
}

/** Limits a printed keycap's texture to its printed part. */
export function applyKeycapDecalUvBounds(viewer: ViewerState, material: Material): void {
  const bounds = viewer.modelConfig?.keycapDecalUvBounds;
  if (!bounds?.materialNamePattern.test(material.name) || !(material as ModelMaterial).map) return;
  // GLSL floats need a decimal point, hence toFixed: 1 becomes 1.000000. Joined by commas, the two
  // corners become the last two arguments of clamp.
  const corners = [bounds.min, bounds.max].map((corner) => `vec2(${corner.map((part) => part.toFixed(6))})`);
  material.onBeforeCompile = (shader) => {
    // Three.js runs this hook before it resolves includes, so the chunk has to be inserted by hand
    // to be changed.
    shader.fragmentShader = shader.fragmentShader.replace(
      "#include <map_fragment>",
      ShaderChunk.map_fragment.replaceAll("vMapUv", `clamp(vMapUv, ${corners})`),
    );
  };
  // By default, three.js uses the hook's source text as key, which is the same for different
  // bounds, so their programs would be shared.
  material.customProgramCacheKey = () => `ov-decal-bounds:${[...bounds.min, ...bounds.max]}`;
  material.needsUpdate = true;
}
