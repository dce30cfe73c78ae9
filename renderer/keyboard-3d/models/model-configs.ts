import type { KeyboardModelConfig, ModelConfigs } from "./model-config";
import { OV75_CONFIG, OV75_PRO_V2_CONFIG } from "./ov75";
import { createRProModelConfigs } from "./r-pro";
import { createRSeriesModelConfigs } from "./r-series";
import { IMPROVED_RGB_VISUAL_STYLE } from "./rgb-visual-style";
import { VO61_AL_CONFIG, VO61_PL_CONFIG } from "./vo61-he";
import { createVo61ProModelConfigs } from "./vo61-pro";

const rgbVisualStyle = IMPROVED_RGB_VISUAL_STYLE;

/** All keyboards that the 3D view can show, by layout name. */
export const MODEL_CONFIGS: ModelConfigs = {
  ...createRProModelConfigs({ rgbVisualStyle }),
  VE75VIRADU: OV75_CONFIG,
  OV75PROV2: OV75_PRO_V2_CONFIG,
  DT61USQMHMHEPLRGB: VO61_PL_CONFIG,
  ...createVo61ProModelConfigs({ rgbVisualStyle }),
  ...createRSeriesModelConfigs({ rgbVisualStyle }),
  DT61USQMHMHEARGB: VO61_AL_CONFIG,
};

export function modelConfigForLayout(
  layout: { readonly name?: string; readonly product?: string } | null | undefined,
): KeyboardModelConfig | undefined {
  return MODEL_CONFIGS[layout?.name ?? ""] ?? MODEL_CONFIGS[layout?.product ?? ""];
}

/** Returns the finish if the model has it. Otherwise, returns the model's default. */
export function normalizeSkinId(skin: string, config: KeyboardModelConfig = OV75_CONFIG): string {
  return config.skins[skin] ? skin : config.defaultSkin;
}

/** Returns the config with the changes for a finish's own model file. */
export function modelConfigForSkin(config: KeyboardModelConfig, skin: string): KeyboardModelConfig {
  const model = config.skins[normalizeSkinId(skin, config)]?.model;
  if (!model) return config;
  const { url, ...fields } = model;
  return {
    ...config,
    ...fields,
    modelUrl: url,
    accentLight: { ...config.accentLight, ...fields.accentLight },
    rgb: { ...config.rgb, ...fields.rgb },
  };
}
