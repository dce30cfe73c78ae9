import { clampWhole } from "../../devices/hid/bytes";
import {
  decodeRSeriesMacros,
  encodeRSeriesMacros,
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
  decode(image: Uint8Array): MacroEvent[][];
  /** Fails with what doesn't fit. */
  encode(macros: MacroSlots): Uint8Array;
}

export type MemorySize = Pick<MacroMemory, "bytes" | "slots">;

const R_SERIES: MacroMemory = {
  family: "r-series",
  bytes: R_SERIES_MACRO_MEMORY_BYTES,
  slots: R_SERIES_MACRO_SLOT_COUNT,
  firstNumber: 0,
  delays: [0, 0xffff],
  decode: decodeRSeriesMacros,
  encode: encodeRSeriesMacros,
};

const PRO: MacroMemory = {
  family: "ov-pro",
  bytes: PRO_SERIES_MACRO_MEMORY_BYTES,
  slots: PRO_SERIES_MACRO_SLOT_COUNT,
  firstNumber: 1,
  delays: [10, 50_000],
  decode: decodeProSeriesMacros,
  encode(macros) {
    assertProSeriesMacrosFit(macros);
    return encodeProSeriesMacros(macros);
  },
};

const VIA: MacroMemory = {
  family: "vo61-via",
  bytes: VO61_VIA_MACRO_MEMORY_BYTES,
  slots: VO61_VIA_MACRO_SLOT_COUNT,
  firstNumber: 0,
  delays: PRO.delays,
  decode: decodeVo61ViaMacros,
  encode: encodeVo61ViaMacros,
};

const R_PRO_SIZE: MemorySize = { bytes: 3072, slots: R_PRO_MACRO_SLOT_COUNT };

/** Of the keyboard on screen. Each R-Pro says itself how much it holds; `known` is what it said last. */
export function macroMemory(
  { model, runtime }: Pick<MechanicalContext, "model" | "runtime">,
  known: ReadonlyMap<string, MemorySize>,
): MacroMemory {
  if (!model.isRPro()) return model.isVia() ? VIA : model.isPro() ? PRO : R_SERIES;
  const { bytes, slots } = known.get(model.key()) ?? R_PRO_SIZE;
  const { macroMemoryBytes = bytes, macroSlotCount = slots } = runtime.manager ?? {};
  return {
    ...PRO,
    bytes: macroMemoryBytes,
    slots: macroSlotCount,
    decode: decodeRProMacros,
    encode: (macros) => encodeRProMacros(macros, macroMemoryBytes),
  };
}

export function macroDelay({ delays: [shortest, longest] }: MacroMemory, milliseconds: unknown): number {
  return clampWhole(milliseconds, shortest, longest);
}
