import {
  OV75_PRO_V2_LAYOUT,
  OV87_R_PRO_LAYOUT,
  OV100_R_PRO_LAYOUT,
  VO61_PRO_FACTORY_LAYOUT,
  VO61_PRO_LAYOUT,
  VO61_R_PRO_LAYOUT,
} from "../../registry/usb-identities";
import { effectOf, type LightingEffect } from "../lighting-effect";
import type { AccentLightingState, MechanicalLightingState } from "../mechanical-manager";
import { R_PRO_LIGHTING } from "../r-pro-keyboard/r-pro-lighting";
import {
  OV75_PRO_V2_BACKLIGHT,
  OV75_PRO_V2_KNOB_LIGHT,
  OV87_R_PRO_LOGO_LIGHT,
  VO61_PRO_BACKLIGHT,
  VO61_PRO_EDGE_LIGHT_CONTROLS,
  VO61_PRO_FACTORY_BACKLIGHT,
  VO61_PRO_FACTORY_EDGE_LIGHT_CONTROLS,
  VO61_PRO_LIGHTING_GROUPS,
} from "./pro-lighting-tables";

export {
  OV75_PRO_V2_KNOB_LIGHT,
  OV75_PRO_V2_KNOB_LIGHT as OV75_PRO_V2_KNOB_LIGHT_CONTROLS,
  VO61_PRO_LIGHTING_GROUPS,
};

type Table = readonly LightingEffect[];

const BACKLIGHTS: ReadonlyMap<string, Table> = new Map([
  [VO61_R_PRO_LAYOUT, R_PRO_LIGHTING],
  [OV87_R_PRO_LAYOUT, R_PRO_LIGHTING],
  [OV100_R_PRO_LAYOUT, R_PRO_LIGHTING],
  [VO61_PRO_LAYOUT, VO61_PRO_BACKLIGHT],
  [VO61_PRO_FACTORY_LAYOUT, VO61_PRO_FACTORY_BACKLIGHT],
]);

interface AccentLight {
  readonly effects: Table;
  /** Effects that aren't offered, with the offered one that is shown instead. */
  readonly standsFor?: Readonly<Record<number, number>>;
  /** True if the record keeps its color mode with every effect. */
  readonly keepsColorMode?: boolean;
}

const KNOB_LIGHT: AccentLight = { effects: OV75_PRO_V2_KNOB_LIGHT };
const ACCENT_LIGHTS: ReadonlyMap<string, AccentLight> = new Map([
  [OV87_R_PRO_LAYOUT, { effects: OV87_R_PRO_LOGO_LIGHT, keepsColorMode: true }],
  [VO61_PRO_LAYOUT, { effects: VO61_PRO_EDGE_LIGHT_CONTROLS, standsFor: { 2: 4 } }],
  [VO61_PRO_FACTORY_LAYOUT, { effects: VO61_PRO_FACTORY_EDGE_LIGHT_CONTROLS }],
]);

/** Returns the color mode for a rainbow. PRO, R-Pro and VIA firmware use 1; the R Series uses 0. */
export function proSeriesRainbowColorMode(): number {
  return 1;
}

export function proSeriesSolidColorMode(): number {
  return 0;
}

// Backlight

export function proSeriesLightingEffects(modelKey = ""): Table {
  return BACKLIGHTS.get(modelKey) ?? OV75_PRO_V2_BACKLIGHT;
}

export function proSeriesLightingGroups(modelKey = ""): readonly { id: string; label: string }[] {
  const grouped = proSeriesLightingEffects(modelKey).some(({ tone }) => tone);
  return grouped ? VO61_PRO_LIGHTING_GROUPS : [];
}

export function proSeriesLightingEffect(modelKey: string, mode: unknown): LightingEffect {
  return effectOf(proSeriesLightingEffects(modelKey), mode);
}

export function proSeriesRainbowMode(modelKey = ""): number {
  const effects = proSeriesLightingEffects(modelKey);
  const rainbow =
    effects.find(({ rainbowToggle }) => rainbowToggle) ?? effects.find(({ fixedRainbow }) => fixedRainbow);
  return rainbow?.mode ?? 1;
}

/** Returns the per-key effect, or −1 if the board has none. */
export function proSeriesPerKeyMode(modelKey = ""): number {
  return proSeriesLightingEffects(modelKey).find(({ perKey }) => perKey)?.mode ?? -1;
}

// Accent light

export function proSeriesAccentLightEffects(modelKey = ""): Table {
  return accentLight(modelKey).effects;
}

function accentLight(modelKey: string): AccentLight {
  return ACCENT_LIGHTS.get(modelKey) ?? KNOB_LIGHT;
}

/** Returns the offered effect for a stored one. */
export function proSeriesAccentControlMode(modelKey: string, mode: unknown): number {
  const { effects, standsFor = {} } = accentLight(modelKey);
  const meant = standsFor[Number(mode)] ?? Number(mode);
  return effects.some((effect) => effect.mode === meant) ? meant : 1;
}

/** Returns the record in a form that the model's controls can show. */
export function normalizeProSeriesAccentLighting(
  modelKey: string,
  lighting: AccentLightingState,
): AccentLightingState {
  const { effects, keepsColorMode } = accentLight(modelKey);
  const mode = proSeriesAccentControlMode(modelKey, lighting.mode);
  if (keepsColorMode) return { ...lighting, mode };
  const { fixedRainbow, mix } = effectOf(effects, mode);
  const rainbow = fixedRainbow || (mix && Number(lighting.colorMode) !== 0);
  return { ...lighting, mode, colorMode: rainbow ? proSeriesRainbowColorMode() : proSeriesSolidColorMode() };
}

export function proSeriesKnobControlMode(mode: unknown): number {
  return proSeriesAccentControlMode(OV75_PRO_V2_LAYOUT, mode);
}

export function normalizeProSeriesKnobLighting(lighting: AccentLightingState): AccentLightingState {
  return normalizeProSeriesAccentLighting(OV75_PRO_V2_LAYOUT, lighting);
}

// Checking what a keyboard reports after a write

type LightField = Exclude<keyof (MechanicalLightingState & AccentLightingState), "type" | "direction">;
type Light = Partial<Record<LightField, unknown>>;

/**
 * Allowed difference of a color. Boards convert colors to red, green and blue, so they may change by a step
 * or two.
 */
const COLOR_TOLERANCE = 2;

export function proSeriesColorReadbackIssues(
  expected: Light,
  actual: Light,
  tolerance = COLOR_TOLERANCE,
): LightField[] {
  if (Number(expected.colorMode) === proSeriesRainbowColorMode()) return [];
  const issues: LightField[] = [];
  if (isNumber(expected.hue) && isNumber(actual.hue)) {
    const distance = Math.abs(expected.hue - actual.hue);
    if (Math.min(distance, 256 - distance) > tolerance) issues.push("hue");
  }
  for (const field of ["saturation", "value"] as const) {
    const [wanted, got] = [expected[field], actual[field]];
    if (isNumber(wanted) && !(isNumber(got) && Math.abs(wanted - got) <= tolerance)) issues.push(field);
  }
  return issues;
}

function isNumber(value: unknown): value is number {
  return typeof value === "number" && !Number.isNaN(value);
}

const COLOR_VALUES = ["hue", "saturation", "value"] as const;
/** Values of a light that only some effects use. */
export const EFFECT_VALUES = ["brightness", "speed", "colorMode", "paletteIndex", ...COLOR_VALUES] as const;

/**
 * Returns the backlight that was read. Values that its effect doesn't use stay as wanted: two keyboards with the same light
 * may have different ones, and a profile that took them over would never come to rest.
 */
export function proSeriesAdoptLightingReadback(
  modelKey: string,
  expected: MechanicalLightingState,
  actual: MechanicalLightingState,
): MechanicalLightingState {
  const effect = proSeriesLightingEffect(modelKey, expected.mode);
  return withUnused(expected, actual, [...usedFields(effect, effect.color), ...usedColor(effect, expected)]);
}

/** Does the same for the accent light. */
export function proSeriesAdoptAccentReadback(
  modelKey: string,
  expected: AccentLightingState,
  actual: AccentLightingState,
): AccentLightingState {
  // Some boards report effect 0 while the light is off.
  if (actual.mode === 0) return { ...withUnused(expected, actual, []), mode: expected.mode };
  const effect = proSeriesAccentLightEffects(modelKey).find(({ mode }) => mode === expected.mode);
  if (!effect) return actual;
  const used = usedFields(effect, effect.color || effect.fixedRainbow === true);
  return withUnused(expected, actual, [...used, ...usedColor(effect, expected)]);
}

function withUnused<Zone extends Light>(expected: Zone, actual: Zone, used: readonly LightField[]): Zone {
  const unused = EFFECT_VALUES.filter((field) => !used.includes(field) && isNumber(expected[field]));
  return { ...actual, ...Object.fromEntries(unused.map((field) => [field, expected[field]])) };
}

function usedColor({ color }: LightingEffect, { colorMode }: Light): LightField[] {
  return color && Number(colorMode) !== proSeriesRainbowColorMode() ? [...COLOR_VALUES] : [];
}

/** Returns the fields that differ, out of those that the expected effect uses. */
export function proSeriesLightingReadbackIssues(
  modelKey: string,
  expected: Light,
  actual: Light,
): LightField[] {
  const effect = proSeriesLightingEffect(modelKey, expected.mode);
  const wanted = withStoredColorMode(modelKey, expected, actual);
  const issues = differing(["mode", ...usedFields(effect, effect.color)], wanted, actual);
  return effect.color ? [...issues, ...colorIssues(modelKey, wanted, actual)] : issues;
}

/** Returns the fields of the accent light that differ. */
export function proSeriesAccentReadbackIssues(
  modelKey: string,
  expected: Light,
  actual: Light,
): LightField[] {
  // While the light is off, the VIA board stores no effect and reports 0.
  if (!expected.enabled && Number(actual.mode) === 0) return differing(["enabled"], expected, actual);
  const effect = proSeriesAccentLightEffects(modelKey).find(({ mode }) => mode === expected.mode);
  const used = effect ? usedFields(effect, effect.color || effect.fixedRainbow === true) : [];
  const wanted = withStoredColorMode(modelKey, expected, actual);
  const issues = differing(["enabled", "mode", ...used], wanted, actual);
  return effect?.color ? [...issues, ...colorIssues(modelKey, wanted, actual)] : issues;
}

/**
 * Uses the color mode that was read for the VIA board. It doesn't store one, and reports it based on the
 * effect.
 */
function withStoredColorMode(modelKey: string, expected: Light, actual: Light): Light {
  return modelKey === VO61_PRO_LAYOUT ? { ...expected, colorMode: actual.colorMode } : expected;
}

function usedFields({ brightness, speed }: LightingEffect, colorMode: boolean): LightField[] {
  const used = { brightness, speed, colorMode };
  return (["brightness", "speed", "colorMode"] as const).filter((field) => used[field]);
}

function differing(fields: LightField[], expected: Light, actual: Light): LightField[] {
  return fields.filter((field) => Number(expected[field]) !== Number(actual[field]));
}

/**
 * Returns the color fields that differ. The VIA board stores only hue and saturation, and always reports the
 * highest value.
 */
function colorIssues(modelKey: string, expected: Light, actual: Light): LightField[] {
  const issues = proSeriesColorReadbackIssues(expected, actual);
  return modelKey === VO61_PRO_LAYOUT ? issues.filter((field) => field !== "value") : issues;
}
