/*
 * Checks the macro codec through its R Series names: the exact byte layout, the capacity limit,
 * the repair of wrongly stored events and the mapping of keys to macro codes. Expected bytes are
 * written out by hand, so encoder and decoder can't agree on a shared mistake.
 */
import { expect, test } from "vitest";
import type { MacroEvent } from "../mechanical-manager";
import {
  decodeRSeriesMacros,
  encodeRSeriesMacros,
  normalizeRSeriesMacroData,
  rSeriesMacroCodeFromMapping,
} from "./r-series-macros";

test("the block, byte by byte", () => {
  // An event takes 4 bytes: a little-endian delay, a flag byte and the code. Here 65536 is capped
  // at 0xffff, and 0xc2 combines the last-event bit 0x80, the press bit 0x40 and type 2.
  const key: MacroEvent = { type: 2, action: 1, code: 0x1e, delay: 65_536 };
  const wheel: MacroEvent = { type: 3, action: 2, code: 255, delay: 5 };
  const block = encodeRSeriesMacros([[key], [], [{ ...key, type: 1, code: 4, delay: 1 }, wheel]]);
  expect([...block.subarray(0, 8)]).toEqual([0x40, 0, 0xff, 0xff, 0x44, 0, 0xff, 0xff]);
  expect([...block.subarray(62, 78)]).toEqual([
    ...[0xff, 0xff, 0xff, 0xff, 0xc2, 0x1e],
    ...[1, 0, 0x43, 4, 5, 0, 0x84, 255, 0, 0],
  ]);
  expect(encodeRSeriesMacros(decodeRSeriesMacros(block))).toEqual(block);
});

test("1008 events fill the memory", () => {
  // The 64-byte slot table plus 1008 events of 4 bytes makes exactly 4096; one more event needs
  // 4100.
  const events = (count: number) => Array<MacroEvent>(count).fill({ type: 2, action: 1, code: 4, delay: 0 });
  expect(decodeRSeriesMacros(encodeRSeriesMacros([events(8), events(1000)]))[1]).toHaveLength(1000);
  expect(() => encodeRSeriesMacros([events(9), events(1000)])).toThrow("OVR61 macro memory is full.");
});

test("keys that were stored as mouse events are repaired, mouse buttons stay", () => {
  const block = new Uint8Array(4096).fill(0xff, 0, 64);
  block.set([0x40, 0]);
  // Code 4 keeps its stored type 3, while code 5 changes to type 2. The third event follows the
  // end bit of the second and must come back untouched.
  block.set([0, 0, 0x43, 0x04, 0, 0, 0x83, 0x05, 0, 0, 0x43, 0x06], 64);
  const { bytes, repairedEvents } = normalizeRSeriesMacroData(block);
  expect(repairedEvents).toBe(1);
  expect([...bytes.subarray(64, 76)]).toEqual([0, 0, 0x43, 0x04, 0, 0, 0x82, 0x05, 0, 0, 0x43, 0x06]);
});

// The first number holds modifier bits: 2 is bit 1, hence 0xe0 + 1. Two bits at once, as in 3,
// have no single code and give 0.
test.each([
  [2, 0, 0xe1],
  [0, 4, 4],
  [3, 0, 0],
])("the mapping %i, %i presses %i", (code1, code2, code) => {
  expect(rSeriesMacroCodeFromMapping(code1, code2)).toBe(code);
});
