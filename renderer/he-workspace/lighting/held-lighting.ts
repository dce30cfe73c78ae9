import type { LightingState } from "../../core/state/he-settings";
import { finiteNumber, isObject } from "../../devices/he-keyboard/numbers";
import type { HeSdkManager } from "../../devices/he-keyboard/sdk-types";
import { normalizeColor, normalizeColorHex } from "../keys/colors";

const NUMBERS = ["power", "mode", "brightness", "speed", "direction"] as const;
const COLORS = ["foregroundColor", "backgroundColor"] as const;

export const NOT_TAKEN = "The keyboard didn't change its lighting. Try again.";

/** The lighting settings that a keyboard has reported. */
export type HeldLighting = Partial<LightingState>;

/** Reads the lighting. Returns null if the answer doesn't contain any. */
export async function readLighting(manager: HeSdkManager): Promise<HeldLighting | null> {
  const answer = await manager.getLighting(false);
  if (!isObject(answer)) return null;
  const held: HeldLighting = {};
  for (const field of [...NUMBERS, "fullColor"] as const) {
    if (answer[field] != null) held[field] = Number(answer[field]);
  }
  for (const field of COLORS) if (answer[field]) held[field] = normalizeColor(answer[field]);
  return held;
}

/** Reads which layer of key colors is on the keys. Returns null if the keyboard doesn't report it. */
export async function readShownLayer(manager: HeSdkManager): Promise<0 | 1 | null> {
  const answer = await manager.initCustomNumber();
  const layer = finiteNumber(isObject(answer) ? answer.layer : null);
  if (Number.isNaN(layer)) return null;
  return layer === 1 ? 1 : 0;
}

/** Reads a layer of key colors. `customLightingMapFromData` understands the answer. */
export async function readColorLayer(manager: HeSdkManager, layer: number): Promise<unknown> {
  // Some modules read this layer, whichever one the call names.
  manager.lightLayer = layer;
  return manager.initCustomLightValue(layer);
}

/** Returns a message if the keyboard didn't accept the effect, or "" if it did. */
export function lightingRefusal(wanted: LightingState, held: HeldLighting): string {
  return lightingDifferences(wanted, held).length > 0 ? NOT_TAKEN : "";
}

/**
 * Returns the fields in which a keyboard's lighting differs from the wanted one. The full color value that keyboards
 * report depends on their effect, not on what was written, so it is only compared if `fullColor` is set.
 */
export function lightingDifferences(
  wanted: LightingState,
  held: HeldLighting,
  { fullColor = false } = {},
): (keyof LightingState)[] {
  const numbers = fullColor ? [...NUMBERS, "fullColor" as const] : NUMBERS;
  return [
    ...numbers.filter((field) => held[field] !== wanted[field]),
    ...COLORS.filter((field) => normalizeColorHex(held[field]) !== normalizeColorHex(wanted[field])),
  ];
}
