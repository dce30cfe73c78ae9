import { clampWhole } from "../../devices/hid/bytes";
import {
  decodeRSeriesMacros,
  encodeRSeriesMacros,
  normalizeRSeriesMacroData,
  R_SERIES_MACRO_MEMORY_BYTES,
  R_SERIES_MACRO_SLOT_COUNT,
} from "../../devices/mechanical-keyboard/r-series-macros";
import type { MacroEvent } from "../../devices/mechanical-manager";
import {
  assertProSeriesMacrosFit,
  decodeProSeriesMacros,
  encodeProSeriesMacros,
  PRO_SERIES_MACRO_MEMORY_BYTES,
  PRO_SERIES_MACRO_SLOT_COUNT,
} from "../../devices/pro-keyboard/pro-series-macros";
import {
  decodeVo61ViaMacros,
  encodeVo61ViaMacros,
  VO61_VIA_MACRO_MEMORY_BYTES,
  VO61_VIA_MACRO_SLOT_COUNT,
} from "../../devices/pro-keyboard/vo61-via-macros";
import {
  decodeRProMacros,
  encodeRProMacros,
  R_PRO_MACRO_SLOT_COUNT,
  validateRProMacroData,
} from "../../devices/r-pro-keyboard/r-pro-macros";
import type { MechanicalContext } from "./context";
import type { MacroFamily } from "./runtime";

export type MacroSlots = readonly (readonly MacroEvent[])[];

/** A board's macro memory, and what users can store in it. */
export interface MacroMemory {
  readonly family: MacroFamily;
  readonly bytes: number;
  readonly slots: number;
  /** Number shown for the first slot. */
  readonly firstNumber: 0 | 1;
  /** Delays in milliseconds that the editor offers after a step. */
  readonly delays: readonly [shortest: number, longest: number];
  /** Types of events that it can store, as in `MacroEvent`. */
  readonly eventTypes: readonly number[];
  /** True if a key can be pressed in one step and released in a later one. */
  readonly holdsKeys?: boolean;
  /** True if each keyboard reports its own size. `bytes` and `slots` are then the usual ones. */
  readonly isSized?: boolean;
  decode(image: Uint8Array): MacroEvent[][];
  /** Throws an error that says what doesn't fit. */
  encode(macros: MacroSlots, bytes?: number): Uint8Array;
  /** Throws if any part of the image can't be understood. */
  validate?(image: Uint8Array, bytes?: number): void;
  /** Repairs what earlier versions stored incorrectly. */
  repair?(image: Uint8Array): { bytes: Uint8Array; repairedEvents: number };
}

export type MemorySize = Pick<MacroMemory, "bytes" | "slots">;

export const R_SERIES_MACROS: MacroMemory = {
  family: "r-series",
  bytes: R_SERIES_MACRO_MEMORY_BYTES,
  slots: R_SERIES_MACRO_SLOT_COUNT,
  firstNumber: 0,
  delays: [0, 0xffff],
  eventTypes: [1, 2, 3],
  decode: decodeRSeriesMacros,
  encode: encodeRSeriesMacros,
  repair: normalizeRSeriesMacroData,
};

export const PRO_MACROS: MacroMemory = {
  family: "ov-pro",
  bytes: PRO_SERIES_MACRO_MEMORY_BYTES,
  slots: PRO_SERIES_MACRO_SLOT_COUNT,
  firstNumber: 1,
  delays: [10, 50_000],
  eventTypes: [1, 2],
  decode: decodeProSeriesMacros,
  encode(macros) {
    assertProSeriesMacrosFit(macros);
    return encodeProSeriesMacros(macros);
  },
};

export const VIA_MACROS: MacroMemory = {
  family: "vo61-via",
  bytes: VO61_VIA_MACRO_MEMORY_BYTES,
  slots: VO61_VIA_MACRO_SLOT_COUNT,
  firstNumber: 0,
  delays: PRO_MACROS.delays,
  eventTypes: [2],
  decode: decodeVo61ViaMacros,
  encode: encodeVo61ViaMacros,
};

export const R_PRO_MACROS: MacroMemory = {
  ...PRO_MACROS,
  bytes: 3072,
  slots: R_PRO_MACRO_SLOT_COUNT,
  holdsKeys: true,
  isSized: true,
  decode: decodeRProMacros,
  encode: encodeRProMacros,
  validate: validateRProMacroData,
};

/** Returns the memory of the keyboard on screen. `known` has the sizes that each model reported last. */
export function macroMemory(
  { model, runtime }: Pick<MechanicalContext, "model" | "runtime">,
  known: ReadonlyMap<string, MemorySize>,
): MacroMemory {
  const memory = model.firmware().macroMemory;
  if (!memory.isSized) return memory;
  const { bytes, slots } = known.get(model.key()) ?? memory;
  const { macroMemoryBytes = bytes, macroSlotCount = slots } = runtime.manager ?? {};
  return {
    ...memory,
    bytes: macroMemoryBytes,
    slots: macroSlotCount,
    encode: (macros) => memory.encode(macros, macroMemoryBytes),
  };
}

export function macroDelay({ delays: [shortest, longest] }: MacroMemory, milliseconds: unknown): number {
  return clampWhole(milliseconds, shortest, longest);
}
