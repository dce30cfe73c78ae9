import type { HsvBytes } from "../../devices/hsv-bytes";
import { rSeriesRestoreVisibleLighting } from "../../devices/mechanical-keyboard/r-series-lighting";
import type { MechanicalModel } from "./model";
import type { MechanicalRuntime } from "./runtime";

/** The backlight, and the values that return when it is switched on again. */
export type Backlight = Pick<
  MechanicalRuntime,
  "lighting" | "lightingColorValue" | "lastLightingMode" | "lastColorMode" | "lastLightingBrightness"
>;

/** Fields that an edit changes. */
type Edited = Partial<Backlight>;

export function isLit(model: MechanicalModel, { mode, brightness }: Backlight["lighting"]): boolean {
  return mode !== 0 && !(model.firmware().backlight.dimsByColor && brightness === 0);
}

export function showsRainbow(model: MechanicalModel, { mode, colorMode }: Backlight["lighting"]): boolean {
  const { fixedRainbow, color } = model.effect(mode);
  return fixedRainbow === true || (color && colorMode === model.rainbow());
}

export function chooseEffect(model: MechanicalModel, light: Backlight, mode: number): Edited {
  const { fixedRainbow, tone, color } = model.effect(mode);
  const ownColor = color ? light.lastColorMode : 0;
  // If effects are grouped by tone, each effect has its group's tone.
  const colorMode = fixedRainbow ? model.rainbow() : tone ? model.oneColor() : ownColor;
  const lighting = { ...light.lighting, mode, colorMode, paletteIndex: 0 };
  return { lighting: visible(model, light, lighting), lastLightingMode: mode };
}

export function switchOff(model: MechanicalModel, light: Backlight): Edited {
  const { lighting } = light;
  if (lighting.mode === 0) return {};
  return {
    lighting: { ...lighting, mode: 0 },
    lastLightingMode: lighting.mode,
    ...(model.effect(lighting.mode).color && { lastColorMode: lighting.colorMode }),
    ...rememberedBrightness(model, lighting),
  };
}

export function switchOn(model: MechanicalModel, light: Backlight): Edited {
  const mode = light.lighting.mode || light.lastLightingMode || 1;
  const { fixedRainbow, color } = model.effect(mode);
  // If the rainbow is an effect of its own, all other effects show one color.
  const lastColor = model.can("rainbowModeIsEffect") ? model.oneColor() : light.lastColorMode;
  const ownColor = color ? lastColor : light.lighting.colorMode;
  const colorMode = fixedRainbow ? model.rainbow() : ownColor;
  // With a brightness of 0 the light would stay dark.
  const brightness =
    light.lighting.brightness || (model.firmware().backlight.dimsByColor ? 0 : model.brightest());
  return { lighting: visible(model, light, { ...light.lighting, mode, colorMode, brightness }) };
}

export function switchRainbow(model: MechanicalModel, light: Backlight, on: boolean): Edited {
  const { mode } = light.lighting;
  const colorMode = on ? model.rainbow() : model.oneColor();
  const chosen = rainbowEffect(model, mode, on);
  const lighting = { ...light.lighting, mode: chosen ?? mode, colorMode };
  return {
    lighting: visible(model, light, lighting),
    lastColorMode: colorMode,
    ...(chosen !== undefined && { lastLightingMode: chosen }),
  };
}

/** Returns the effect to switch to for a rainbow or for one color, if the current effect can't show it. */
function rainbowEffect(model: MechanicalModel, mode: number, on: boolean): number | undefined {
  if (on) {
    return mode === model.perKeyMode() || model.can("rainbowModeIsEffect") ? model.rainbowMode() : undefined;
  }
  if (!model.effect(mode).fixedRainbow) return undefined;
  return model.effects().find((each) => each.color && !each.fixedRainbow && !each.perKey)?.mode ?? 1;
}

export function dim(model: MechanicalModel, light: Backlight, brightness: number): Edited {
  const value = model.firmware().backlight.valueAt(light.lightingColorValue, brightness);
  const lighting = { ...light.lighting, brightness, value };
  return { lighting, ...rememberedBrightness(model, lighting) };
}

export function chooseColor(model: MechanicalModel, light: Backlight, color: HsvBytes): Edited {
  const lightingColorValue = color.value;
  const colorMode = model.oneColor();
  const value = model.firmware().backlight.valueAt(lightingColorValue, light.lighting.brightness);
  const lighting = { ...light.lighting, ...color, value, colorMode };
  return {
    lighting: visible(model, { ...light, lightingColorValue }, lighting),
    lightingColorValue,
    lastColorMode: colorMode,
  };
}

/** Makes the light visible again. A choice for an R Series board that was dimmed to 0 also restores its brightness. */
function visible(
  model: MechanicalModel,
  { lastLightingBrightness, lightingColorValue }: Backlight,
  lighting: Backlight["lighting"],
): Backlight["lighting"] {
  if (!model.firmware().backlight.dimsByColor) return lighting;
  return rSeriesRestoreVisibleLighting(lighting, lastLightingBrightness, lightingColorValue);
}

export function rememberedBrightness(
  model: MechanicalModel,
  { brightness }: Backlight["lighting"],
): Pick<Edited, "lastLightingBrightness"> {
  if (!model.firmware().backlight.dimsByColor || brightness <= 0) return {};
  return { lastLightingBrightness: Math.min(4, Math.max(1, Math.round(brightness))) };
}
