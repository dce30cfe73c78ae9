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
  /** Which offered effect stands for one that the firmware has beside them. */
  readonly standsFor?: Readonly<Record<number, number>>;
  /** The record's colour mode holds whatever the effect. */
  readonly keepsColorMode?: boolean;
}

const KNOB_LIGHT: AccentLight = { effects: OV75_PRO_V2_KNOB_LIGHT };
const ACCENT_LIGHTS: ReadonlyMap<string, AccentLight> = new Map([
  [OV87_R_PRO_LAYOUT, { effects: OV87_R_PRO_LOGO_LIGHT, keepsColorMode: true }],
  [VO61_PRO_LAYOUT, { effects: VO61_PRO_EDGE_LIGHT_CONTROLS, standsFor: { 2: 4 } }],
  [VO61_PRO_FACTORY_LAYOUT, { effects: VO61_PRO_FACTORY_EDGE_LIGHT_CONTROLS }],
]);

/** PRO, R-Pro and VIA firmware store a rainbow as 1; the R Series stores it as 0. */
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

/** −1 when the board has no effect of per-key colours. */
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

/** The offered effect that stands for a stored one. */
export function proSeriesAccentControlMode(modelKey: string, mode: unknown): number {
  const { effects, standsFor = {} } = accentLight(modelKey);
  const meant = standsFor[Number(mode)] ?? Number(mode);
  return effects.some((effect) => effect.mode === meant) ? meant : 1;
}

/** The record as the model's controls can show it. */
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

// Judging what a keyboard reads back after a write

type LightField = Exclude<keyof (MechanicalLightingState & AccentLightingState), "type" | "direction">;
type Light = Partial<Record<LightField, unknown>>;

/** Colours pass through red, green and blue on board and may come back a step or two off. */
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

/** The fields that differ among those that the expected effect uses. */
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

/** The same for the accent light. */
export function proSeriesAccentReadbackIssues(
  modelKey: string,
  expected: Light,
  actual: Light,
): LightField[] {
  // The VIA board keeps no effect while the light is off, and then reads 0.
  if (!expected.enabled && Number(actual.mode) === 0) return differing(["enabled"], expected, actual);
  const effect = proSeriesAccentLightEffects(modelKey).find(({ mode }) => mode === expected.mode);
  const used = effect ? usedFields(effect, effect.color || effect.fixedRainbow === true) : [];
  const wanted = withStoredColorMode(modelKey, expected, actual);
  const issues = differing(["enabled", "mode", ...used], wanted, actual);
  return effect?.color ? [...issues, ...colorIssues(modelKey, wanted, actual)] : issues;
}

/** The VIA board has no color mode: what it reads as one only follows from the effect. */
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

/** The VIA board stores hue and saturation alone and always reads a full value. */
function colorIssues(modelKey: string, expected: Light, actual: Light): LightField[] {
  const issues = proSeriesColorReadbackIssues(expected, actual);
  return modelKey === VO61_PRO_LAYOUT ? issues.filter((field) => field !== "value") : issues;
}
