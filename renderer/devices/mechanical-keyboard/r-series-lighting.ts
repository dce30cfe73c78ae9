import { clampWhole } from "../hid/bytes";
import type { LightingEffect } from "../lighting-effect";
import type { MechanicalLightingState } from "../mechanical-manager";
import { rSeriesLightingEffect, rSeriesLightingEffects } from "./r-series-effects";

export {
  R61_EFFECTS,
  R87_EFFECTS,
  R100_EFFECTS,
  rSeriesLightingEffect,
  rSeriesLightingEffects,
} from "./r-series-effects";
export {
  rSeriesLightingPreviewAnimated,
  rSeriesLightingPreviewColor,
  rSeriesLightingPreviewEvents,
  rSeriesLightingPreviewSpeed,
} from "./r-series-preview";

type Lighting = Partial<MechanicalLightingState>;
type LightField = (typeof LIGHT_FIELDS)[number];

const LIGHT_FIELDS = [
  ...(["mode", "brightness", "speed", "direction", "colorMode", "hue", "saturation", "value"] as const),
];
const TOP_LEVEL = 4;
const USUAL_LEVEL = 3;

export function rSeriesRainbowMode(modelKey: string): number {
  return rSeriesLightingEffects(modelKey).find(({ fixedRainbow }) => fixedRainbow)?.mode ?? 1;
}

export function rSeriesPerKeyMode(modelKey: string): number {
  return rSeriesLightingEffects(modelKey).find(({ perKey }) => perKey)?.mode ?? -1;
}

/** Returns false if the effect is already active, because selecting it again would reset its color. */
export function rSeriesNeedsEffectSelection(appliedMode: unknown, targetMode: unknown): boolean {
  const [applied, target] = [appliedMode, targetMode].map((mode) =>
    mode == null ? Number.NaN : Number(mode),
  );
  return !Number.isFinite(applied) || applied !== target;
}

// These boards dim through the value of the color, which is stored after scaling it to the brightness level.

export function rSeriesScaledLightingValue(value: unknown, brightness: unknown): number {
  return Math.round((clampWhole(value, 0, 255) * clampWhole(brightness, 0, TOP_LEVEL)) / TOP_LEVEL);
}

/**
 * Returns the value before scaling: the one stored with the record, or else one calculated from the record's
 * value.
 */
export function rSeriesBaseLightingValue(lighting: Lighting, storedValue?: unknown): number {
  if (typeof storedValue === "number" && Number.isFinite(storedValue)) return clampWhole(storedValue, 0, 255);
  const level = clampWhole(lighting.brightness, 0, TOP_LEVEL);
  const value = clampWhole(lighting.value, 0, 255);
  return level > 0 && value > 0 ? Math.min(255, Math.round((value * TOP_LEVEL) / level)) : 255;
}

/** Restores the brightness after choosing an effect, so that the keyboard isn't dark. */
export function rSeriesRestoreVisibleLighting<Record extends Lighting>(
  lighting: Record,
  storedBrightness: unknown = USUAL_LEVEL,
  baseValue: unknown = 255,
): Record {
  if (Number(lighting.mode) === 0 || Number(lighting.brightness) > 0) return { ...lighting };
  const brightness = clampWhole(Number(storedBrightness) || USUAL_LEVEL, 1, TOP_LEVEL);
  return { ...lighting, brightness, value: rSeriesScaledLightingValue(baseValue, brightness) };
}

// Checking what the keyboard reports after a write

/** Returns the fields that differ, out of those that the expected effect uses. */
export function rSeriesLightingReadbackIssues(
  modelKey: string,
  expected: Lighting = {},
  actual: Lighting = {},
): LightField[] {
  const used = usedFields(rSeriesLightingEffect(modelKey, expected.mode), expected);
  return used.filter((field) => Number(expected[field]) !== Number(actual[field]));
}

/**
 * Returns the settings that were read. Fields that the effect doesn't use keep the user's values, because the
 * firmware clears them.
 */
export function rSeriesAdoptLightingReadback(
  expected: Lighting = {},
  actual: Lighting = {},
  modelKey = "",
): Lighting {
  const used = usedFields(rSeriesLightingEffect(modelKey, expected.mode), expected);
  const kept = LIGHT_FIELDS.filter((field) => !used.includes(field) && Number.isFinite(expected[field]));
  return { ...expected, ...actual, ...Object.fromEntries(kept.map((field) => [field, expected[field]])) };
}

function usedFields(effect: LightingEffect, { colorMode }: Lighting): LightField[] {
  const oneColor = effect.color && Number(colorMode) !== 0;
  const used: Record<LightField, boolean> = {
    mode: true,
    brightness: effect.brightness,
    speed: effect.speed,
    direction: effect.directionAxis !== undefined,
    colorMode: effect.color,
    hue: oneColor,
    saturation: oneColor,
    value: oneColor,
  };
  return LIGHT_FIELDS.filter((field) => used[field]);
}
