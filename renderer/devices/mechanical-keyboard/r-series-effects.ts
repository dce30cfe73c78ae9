/*
 * Holds the effect tables of three boards and finds an effect by model key and number. The same
 * number can mean different effects, so a mode is only meaningful together with its model. Row
 * order matters too: the lookup falls back to the second row, and a search for the rainbow effect
 * takes the first row with a fixed rainbow, which in the first table is Rainbow and not Stars.
 */
import { OVR61_LAYOUT, OVR87_LAYOUT, OVR100_LAYOUT } from "../../registry/usb-identities";
import {
  type EffectFacts,
  effectOf,
  effectTable,
  FIXED_RAINBOW,
  type LightingEffect,
  PER_KEY,
} from "../lighting-effect";

const ACROSS: EffectFacts = { directionAxis: "horizontal" };
const DOWN: EffectFacts = { directionAxis: "vertical" };

// Each board's firmware has its own numbers for the effects.
export const R61_EFFECTS = effectTable([
  [0, "Off", ""],
  [1, "Static", "BC"],
  [2, "Breathing", "BSC"],
  [3, "Swing", "BSC"],
  [4, "Rainbow", "BS", FIXED_RAINBOW],
  [5, "Horizontal wave", "BSC", ACROSS],
  [6, "Bloom", "BSC", ACROSS],
  [7, "Vertical wave", "BSC", DOWN],
  [8, "Cross", "BSC"],
  [9, "Raindrop", "BSC"],
  [10, "Meteor", "BSC"],
  [11, "Stars", "BS", FIXED_RAINBOW],
  [12, "Ripple out", "BSC"],
  [13, "Ripple on", "BSC"],
  [14, "Reactive", "BSC"],
  [15, "Tide", "BSC"],
  [16, "Per-key", "B", PER_KEY],
]);

/**
 * Effect 3 is Rainbow here, but Swing in the table above and Spin in the one below. Stars takes a
 * color here, unlike above.
 */
export const R87_EFFECTS = effectTable([
  [0, "Off", ""],
  [1, "Static", "BC"],
  [2, "Breathing", "BSC"],
  [3, "Rainbow", "BS", FIXED_RAINBOW],
  [4, "Horizontal wave", "BSC", ACROSS],
  [5, "Bloom", "BSC", ACROSS],
  [6, "Vertical wave", "BSC", DOWN],
  [7, "Raindrop", "BSC"],
  [8, "Meteor", "BSC"],
  [9, "Stars", "BSC"],
  [10, "Ripple on", "BSC"],
  [11, "Ripple out", "BSC"],
  [12, "Reactive", "BSC"],
  [13, "Sudoku", "BSC"],
  [14, "Tide", "BSC"],
  [15, "Per-key", "B", PER_KEY],
]);

export const R100_EFFECTS = effectTable([
  [0, "Off", ""],
  [1, "Static", "BC"],
  [2, "Breathing", "BSC"],
  [3, "Spin", "BSC", ACROSS],
  [4, "Rainbow", "BS", FIXED_RAINBOW],
  [5, "Horizontal wave", "BSC", ACROSS],
  [6, "Bloom", "BSC", ACROSS],
  [7, "Vertical wave", "BSC", DOWN],
  [8, "Cross", "BSC"],
  [9, "Raindrop", "BSC"],
  [10, "Stars", "BSC"],
  [11, "Ripple out", "BSC"],
  [12, "Ripple on", "BSC"],
  [13, "Reactive", "BSC"],
  [14, "Sudoku", "BSC"],
  [15, "Tide", "BSC"],
  [16, "Per-key", "B", PER_KEY],
]);

const EFFECTS_BY_MODEL: ReadonlyMap<string, readonly LightingEffect[]> = new Map([
  [OVR61_LAYOUT, R61_EFFECTS],
  [OVR87_LAYOUT, R87_EFFECTS],
  [OVR100_LAYOUT, R100_EFFECTS],
]);

/**
 * A model key that isn't in the map gets the OVR61 effects.
 */
export function rSeriesLightingEffects(modelKey: string): readonly LightingEffect[] {
  return EFFECTS_BY_MODEL.get(modelKey) ?? R61_EFFECTS;
}

/**
 * The mode may be text, because the lookup converts it to a number. Null becomes 0 and gives Off,
 * while undefined matches no row and gives Static.
 */
export function rSeriesLightingEffect(modelKey: string, mode: unknown): LightingEffect {
  return effectOf(rSeriesLightingEffects(modelKey), mode);
}
