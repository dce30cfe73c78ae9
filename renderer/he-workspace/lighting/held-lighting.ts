import type { SdkLighting } from "../../devices/he-keyboard/sdk-types";
import type { LightingState } from "../../studio/core/state/he-settings";
import { normalizeColorHex } from "../keys/colors";

const NUMBERS = ["power", "mode", "brightness", "speed", "direction"] as const;
const COLORS = ["foregroundColor", "backgroundColor"] as const;

export const NOT_TAKEN = "The keyboard didn't take it. Try again.";

/** What the keyboard didn't take, in words; "" when it has the effect. */
export function lightingRefusal(wanted: LightingState, held: SdkLighting): string {
  return lightingDifferences(wanted, held).length > 0 ? NOT_TAKEN : "";
}

/**
 * The fields in which a keyboard's lighting isn't the wanted one. What keyboards tell about full colour hangs on their
 * effect, not on what was written, so it counts only where that is asked for.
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
