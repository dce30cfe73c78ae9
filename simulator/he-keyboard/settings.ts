import { COLUMNS, type Program, SLOT_COUNT } from "./programs";

/**
 * The action of a key on one layer: `code1`, `hidCode`, `code3`, `code4`. All zeros mean what is printed on
 * the key.
 */
export type Action = [number, number, number, number];
export type Rgb = [number, number, number];

/** Trigger settings, with travel in the program's steps. */
export interface Trigger {
  mode: number;
  actuation: number;
  distances: [number, number];
}

/** Settings of a slot, whether or not it has a key. */
export interface KeySettings {
  base: Action;
  fn: Action;
  trigger: Trigger;
  deadband: { top: number; bottom: number };
  switchType: number;
  calibrated: boolean;
  /** One color for each of the two layers. */
  colors: [Rgb, Rgb];
}

export interface Lighting {
  on: boolean;
  effect: number;
  brightness: number;
  speed: number;
  direction: number;
  foreground: Rgb;
  background: Rgb;
  /** The active color layer. */
  layer: number;
}

export interface SocdRule {
  mode: number;
  /** As usages of the keyboard page. */
  keys: [number, number];
}

export interface Macro {
  steps: { press: boolean; action: Action; pause: number }[];
}

export interface AdvancedKey {
  type: "DKS" | "Mod-Tap" | "Toggle" | "RS" | "RKRT";
  /** In units of 10 ms. */
  holdTime: number;
  /** In tenths of a millimeter. */
  points: number[];
  /** The action of each key, and what happens to it at each of the points. */
  keys: { action: Action; steps: number[] }[];
}

/** All settings that a factory reset restores. */
export interface Settings {
  keys: KeySettings[];
  lighting: Lighting;
  pollRate: number;
  socd: { on: boolean; rules: (SocdRule | null)[] };
  gameLock: { win: boolean; shiftTab: boolean; altF4: boolean; altTab: boolean; sixKeys: boolean };
  macros: (Macro | null)[];
  advancedKeys: (AdvancedKey | null)[];
}

/** Selects the Fn layer while the key is held. */
export const FN_SELECTOR: Action = [1, 0, 0, 0];

const FUNCTION_ROW = [..."1234567890"].map((digit) => `Digit${digit}`).concat("Minus", "Equal");
const USAGE_F1 = 0x3a;

export function factorySettings(program: Program): Settings {
  return {
    keys: program.names.map((name, slot) => factoryKey(program, name, slot)),
    lighting: {
      on: true,
      effect: 2,
      brightness: 3,
      speed: 3,
      direction: 0,
      foreground: [255, 90, 31],
      background: [5, 5, 5],
      layer: 0,
    },
    pollRate: 1,
    socd: { on: false, rules: Array(20).fill(null) },
    gameLock: { win: false, shiftTab: false, altF4: false, altTab: false, sixKeys: false },
    macros: Array(10).fill(null),
    advancedKeys: Array(40).fill(null),
  };
}

function factoryKey(program: Program, name: string, slot: number): KeySettings {
  const functionKey = program.functionRow ? FUNCTION_ROW.indexOf(name) : -1;
  return {
    base: name === "KeyFn" ? [...FN_SELECTOR] : [0, 0, 0, 0],
    fn: functionKey < 0 ? [0, 0, 0, 0] : [0, USAGE_F1 + functionKey, 0, 0],
    trigger: factoryTrigger(program),
    deadband: factoryDeadband(),
    switchType: 0,
    calibrated: true,
    colors: demonstrationColors(slot),
  };
}

export function factoryTrigger({ step }: Program): Trigger {
  return { mode: 13, actuation: 150 / step, distances: [50 / step, 50 / step] };
}

export function factoryDeadband(): KeySettings["deadband"] {
  return { top: 0, bottom: 0 };
}

/** Returns the factory colors of a slot: a rainbow from left to right, and one from top to bottom. */
function demonstrationColors(slot: number): [Rgb, Rgb] {
  const rows = SLOT_COUNT / COLUMNS;
  return [rainbow((slot % COLUMNS) / COLUMNS), rainbow(Math.floor(slot / COLUMNS) / rows)];
}

/** Returns a color of the rainbow. `share` goes from 0 to 1 around the color circle. */
function rainbow(share: number): Rgb {
  const channel = (offset: number) => {
    const distance = Math.abs(((share + offset) % 1) * 6 - 3);
    return Math.round(255 * Math.min(1, Math.max(0, distance - 1)));
  };
  return [channel(0), channel(2 / 3), channel(1 / 3)];
}
