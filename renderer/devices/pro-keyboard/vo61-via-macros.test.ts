/*
 * Decodes hand-written macro bytes, compares the events and encodes them again. Where the input is
 * damaged, the fourth element of a case gives the repaired bytes that are expected back. The last
 * test fills the memory exactly to its end.
 */
import { expect, test } from "vitest";
import type { MacroEvent } from "../mechanical-manager";
import { decodeVo61ViaMacros, encodeVo61ViaMacros } from "./vo61-via-macros";

const step = (action: number, code: number, delay = 0): MacroEvent => ({ type: 2, action, code, delay });
const [press, release] = [1, 2];

test.each<[string, number[], MacroEvent[], number[]?]>([
  [
    "a tap with its delay",
    [1, 1, 0, 4, 1, 4, 0x31, 0x30, 0x30, 0x7c],
    [step(press, 4), step(release, 4, 100)],
  ],
  ["keycodes with a zero inside", [1, 2, 5, 0, 1, 3, 0, 6], [step(press, 0x500), step(release, 6)]],
  [
    "what isn't understood is skipped, as is a delay before any step",
    [0x41, 0x42, 1, 4, 0x39, 0x7c, 1, 9, 1, 2, 0, 7],
    [step(press, 7)],
    [1, 2, 0, 7],
  ],
  [
    "a delay without its end",
    [1, 2, 0, 7, 1, 4, ...[..."12000"].map((digit) => digit.charCodeAt(0))],
    [step(press, 7, 9999)],
    [1, 2, 0, 7, 1, 4, 0x39, 0x39, 0x39, 0x39, 0x7c],
  ],
])("%s", (_, bytes, events, written = bytes) => {
  // A second macro follows each case, to show that reading finds the right end of the first one.
  const second = [1, 1, 0, 9];
  const slots = decodeVo61ViaMacros(Uint8Array.from([...bytes, 0, ...second, 0]));
  expect(slots.slice(0, 3)).toEqual([events, [step(press, 9), step(release, 9)], []]);
  const buffer = encodeVo61ViaMacros(slots);
  expect([...buffer.subarray(0, written.length + 5)]).toEqual([...written, 0, ...second]);
});

test("338 bytes, and not one more", () => {
  // The 76 presses without a delay take 304 bytes and the two with a delay of 10 take 9 each. With
  // 16 end bytes that makes 338. A delay of 100 has one more digit and makes 339.
  const steps = (...delays: number[]) =>
    [...Array<number>(76).fill(0), ...delays].map((delay, code) => step(press, code, delay));
  expect(encodeVo61ViaMacros([steps(10, 10)]).subarray(-17, -15)).toEqual(Uint8Array.of(0x7c, 0));
  expect(() => encodeVo61ViaMacros([steps(10, 100)])).toThrow("VO61 Pro macro data exceeds 338 bytes.");
});
