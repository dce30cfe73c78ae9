/*
 * Encodes small macros into the memory image, checks the bytes and decodes them again, then
 * decodes a blank image and a damaged one. The last case overfills the memory, where the encoder
 * drops a macro in silence and the check before writing throws.
 */
import { expect, test } from "vitest";
import type { MacroEvent } from "../mechanical-manager";
import { assertProSeriesMacrosFit, decodeProSeriesMacros, encodeProSeriesMacros } from "./pro-series-macros";

const press = (code: number, delay = 10): MacroEvent => ({ type: 2, action: 1, code, delay });
const release = (code: number, delay = 10): MacroEvent => ({ type: 2, action: 2, code, delay });

test("the image, byte by byte", () => {
  const click: MacroEvent = { type: 1, action: 1, code: 2, delay: 60_000 };
  const image = encodeProSeriesMacros([[press(4, 0), release(4, 30)], [], [click]]);
  // The used length is 44: a 24-byte header, 12 bytes for the first macro and 8 for the third. An
  // empty slot has offset 0. Delays are held to 10 through 50,000, so 0 is stored as 10 and 60,000
  // as 0xC350.
  expect([...image.subarray(0, 48)]).toEqual([
    ...[0xaa, 0x55, 44, 0, 8, 0, 0, 0],
    ...[24, 0, 0, 0, 36, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0],
    ...[2, 0, 0, 0, 10, 0, 4, 129, 30, 0, 4, 1],
    ...[1, 0, 0, 0, 0x50, 0xc3, 2, 131],
    ...[0, 0, 0, 0],
  ]);
  expect(encodeProSeriesMacros(decodeProSeriesMacros(image))).toEqual(image);
});

test("a memory that was never written, and a damaged one", () => {
  const empty = Array.from({ length: 8 }, () => []);
  expect(decodeProSeriesMacros(new Uint8Array(1096).fill(0xff))).toEqual(empty);
  const image = encodeProSeriesMacros([[press(4)], [press(5)], [press(6)]]);
  image.set([0x2c, 0x01], 24); // 300 events
  // Only two bytes remain after 1094, too few for the four that precede a slot's events.
  image.set([0x46, 0x04], 10); // a slot that begins at byte 1094
  image[47] = 0x42; // a flag that the boards don't know
  const [long = [], outside, odd] = decodeProSeriesMacros(image);
  expect(long).toHaveLength(128);
  expect(outside).toEqual([]);
  expect(odd).toEqual([release(6)]);
});

test("macros that don't fit are refused with the reason, and never written in part", () => {
  const taps = (count: number) => Array.from({ length: count }, () => [press(4), release(4)]).flat();
  // The header's 24 bytes plus 484, 484 and 164 make 1156. Without the third macro it is 992,
  // which fits.
  const tooMuch = [taps(60), taps(60), taps(20)];
  expect(() => assertProSeriesMacrosFit(tooMuch)).toThrow(
    "These macros need 1156 bytes; this keyboard has 1096.",
  );
  expect(decodeProSeriesMacros(encodeProSeriesMacros(tooMuch)).map(({ length }) => length)).toEqual([
    ...[120, 120, 0],
    ...[0, 0, 0, 0, 0],
  ]);
  expect(() => assertProSeriesMacrosFit([taps(65)])).toThrow("M1 is too long: this keyboard stores 128");
  expect(() => assertProSeriesMacrosFit([taps(64), taps(64)])).not.toThrow();
});
