/*
 * Computes the accent light that follows from a choice in the panel, without changing the light it
 * is given. Effects with `mix` can run as a rainbow or in one color, so for them only the color
 * mode changes. Other effects are tied to one of the two, so a switch of rainbow or a new color
 * may have to move to another effect.
 */
import type { HsvBytes } from "../../devices/hsv-bytes";
import type { LightingEffect } from "../../devices/lighting-effect";
import type { AccentLightingState } from "../../devices/mechanical-manager";
import {
  normalizeProSeriesAccentLighting,
  proSeriesAccentControlMode,
  proSeriesAccentLightEffects,
  proSeriesRainbowColorMode,
  proSeriesSolidColorMode,
} from "../../devices/pro-keyboard/pro-series-lighting";

const RAINBOW = proSeriesRainbowColorMode();
const ONE_COLOR = proSeriesSolidColorMode();

/** Returns the panel's effect that is closest to the keyboard's. The panel doesn't offer all effects. */
export function shownAccentEffect(
  modelKey: string,
  { mode }: AccentLightingState,
): LightingEffect | undefined {
  const shown = proSeriesAccentControlMode(modelKey, mode);
  return proSeriesAccentLightEffects(modelKey).find((effect) => effect.mode === shown);
}

export function chooseAccentEffect(
  modelKey: string,
  light: AccentLightingState,
  { mode, mix, fixedRainbow }: LightingEffect,
): AccentLightingState {
  // An effect with `mix` keeps the current color mode. Others dictate it, whatever the light had
  // before.
  const colorMode = mix ? light.colorMode : fixedRainbow ? RAINBOW : ONE_COLOR;
  return normalizeProSeriesAccentLighting(modelKey, { ...light, mode, colorMode });
}

export function switchAccentRainbow(
  modelKey: string,
  light: AccentLightingState,
  on: boolean,
): AccentLightingState {
  const colorMode = on ? RAINBOW : ONE_COLOR;
  // Where the shown effect can't do both, the mode itself must change. If the model has no effects
  // at all, the old mode stays.
  const changed = shownAccentEffect(modelKey, light)?.mix
    ? { paletteIndex: 0 }
    : { mode: (on ? rainbowEffect(modelKey) : stillEffect(modelKey))?.mode ?? light.mode };
  return normalizeProSeriesAccentLighting(modelKey, { ...light, ...changed, colorMode });
}

export function chooseAccentColor(
  modelKey: string,
  light: AccentLightingState,
  color: HsvBytes,
): AccentLightingState {
  // A color can't show in an effect without `mix`, so the light moves to a still one.
  const mode = shownAccentEffect(modelKey, light)?.mix ? light.mode : stillEffect(modelKey)?.mode;
  // On these keyboards, a palette index would make the light keep the firmware's own color.
  const takesPalette = proSeriesAccentLightEffects(modelKey).some(({ mix }) => mix);
  // `color` follows `light` so that its hue, saturation and value win. Unlike the other two edits,
  // the result isn't normalized here.
  return {
    ...light,
    ...color,
    mode: mode ?? light.mode,
    colorMode: ONE_COLOR,
    ...(takesPalette && { paletteIndex: 0 }),
  };
}

function rainbowEffect(modelKey: string): LightingEffect | undefined {
  const effects = proSeriesAccentLightEffects(modelKey);
  // Falls back to the first effect, or to undefined if the list is empty.
  return effects.find(({ fixedRainbow }) => fixedRainbow) ?? effects[0];
}

function stillEffect(modelKey: string): LightingEffect | undefined {
  const effects = proSeriesAccentLightEffects(modelKey);
  // Prefers "Static", then an effect with a color of its own choice, then the last one in the
  // list.
  return (
    effects.find(({ label }) => label === "Static") ??
    effects.find(({ color, fixedRainbow }) => color && !fixedRainbow) ??
    effects.at(-1)
  );
}
