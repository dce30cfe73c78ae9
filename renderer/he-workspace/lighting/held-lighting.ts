import type { LightingState } from "../../core/state/he-settings";
import type { SdkLighting } from "../../devices/he-keyboard/sdk-types";
import { normalizeColorHex } from "../keys/colors";

const NUMBERS = ["power", "mode", "brightness", "speed", "direction"] as const;
const COLORS = ["foregroundColor", "backgroundColor"] as const;

export const NOT_TAKEN = "The keyboard didn't change its lighting. Try again.";

/** Returns a message if the keyboard didn't take the effect, or "" if it did. */
export function lightingRefusal(wanted: LightingState, held: SdkLighting): string {
  return lightingDifferences(wanted, held).length > 0 ? NOT_TAKEN : "";
}

/**
 * Returns the fields in which a keyboard's lighting differs from the wanted one. The full color value that keyboards
 * report depends on their effect, not on what was written, so it is only compared if `fullColor` is set.
 */
export function lightingDifferences(
  wanted: LightingState,
  held: SdkLighting,
  { fullColor = false } = {},
): (keyof LightingState)[] {
  const numbers = fullColor ? [...NUMBERS, "fullColor" as const] : NUMBERS;
  return [
    ...numbers.filter((field) => Number(held[field]) !== wanted[field]),
    ...COLORS.filter((field) => normalizeColorHex(held[field]) !== normalizeColorHex(wanted[field])),
  ];
}
