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

/** The macro memory of a board, and what a person can put into it. */
export interface MacroMemory {
  readonly family: MacroFamily;
  readonly bytes: number;
  readonly slots: number;
  /** The number that the first slot is called by. */
  readonly firstNumber: 0 | 1;
  /** Milliseconds that the editor offers after a step. */
  readonly delays: readonly [shortest: number, longest: number];
  /** Types of events that it holds, as in `MacroEvent`. */
  readonly eventTypes: readonly number[];
  /** A key can be pressed in one step and let go in a later one. */
  readonly holdsKeys?: boolean;
  /** Each keyboard says itself how much it holds; `bytes` and `slots` are the usual ones. */
  readonly isSized?: boolean;
  decode(image: Uint8Array): MacroEvent[][];
  /** Fails with what doesn't fit. */
  encode(macros: MacroSlots, bytes?: number): Uint8Array;
  /** Fails when the image isn't understood in full. */
  validate?(image: Uint8Array, bytes?: number): void;
  /** Mends what earlier versions stored wrongly. */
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

/** Returns the memory of the keyboard on screen. `known` is what each board said of its size last. */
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
