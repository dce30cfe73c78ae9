/*
 * Fits macros to the eight slots and 1096 bytes of this keyboard and leaves the byte format to the
 * shared image functions. Encoding shortens or drops what is too large without an error, so the
 * assertion has to run first on the same macros.
 */
import type { MacroEvent } from "../mechanical-manager";
import { assertMacrosFit, decodeMacroImage, encodeMacroImage, hasMacroSignature } from "./macro-image";

export const PRO_SERIES_MACRO_MEMORY_BYTES = 1096;
export const PRO_SERIES_MACRO_SLOT_COUNT = 8;
const EVENTS_PER_MACRO = 128;

/** Returns eight macros. If the memory was never written, all are empty. */
export function decodeProSeriesMacros(bytes: Uint8Array): MacroEvent[][] {
  const image = bytes.subarray(0, PRO_SERIES_MACRO_MEMORY_BYTES);
  return hasMacroSignature(image)
    ? decodeMacroImage(image, PRO_SERIES_MACRO_SLOT_COUNT, EVENTS_PER_MACRO)
    : slotsOf([]);
}

/**
 * Encodes macros and leaves out what doesn't fit. Call `assertProSeriesMacrosFit` before you write the user's
 * macros.
 */
export function encodeProSeriesMacros(macros: readonly (readonly MacroEvent[])[]): Uint8Array {
  // The cut comes before encoding, so a macro of 130 events takes the room of 128.
  const slots = slotsOf(macros).map((events) => events.slice(0, EVENTS_PER_MACRO));
  return encodeMacroImage(slots, PRO_SERIES_MACRO_MEMORY_BYTES);
}

export function assertProSeriesMacrosFit(macros: readonly (readonly MacroEvent[])[]): void {
  const slots = slotsOf(macros);
  // This looks at the uncut macros, because after the cut no slot could be too long.
  const long = slots.findIndex(({ length }) => length > EVENTS_PER_MACRO);
  if (long >= 0) {
    throw new Error(
      `M${long + 1} is too long: this keyboard stores ${EVENTS_PER_MACRO} presses and releases.`,
    );
  }
  assertMacrosFit(slots, PRO_SERIES_MACRO_MEMORY_BYTES);
}

/**
 * Fills missing slots with empty macros and ignores entries after the eighth. The arrays are new,
 * but the events in them are shared with the caller.
 */
function slotsOf(macros: readonly (readonly MacroEvent[])[]): MacroEvent[][] {
  return Array.from({ length: PRO_SERIES_MACRO_SLOT_COUNT }, (_, slot) => [...(macros[slot] ?? [])]);
}
