/*
 * Checks how macro memory is decoded, validated and encoded, using small hand-made images padded
 * to 3072 bytes.
 */
import { expect, test } from "vitest";
import type { MacroEvent } from "../mechanical-manager";
import { decodeRProMacros, encodeRProMacros, validateRProMacroData } from "./r-pro-macros";

const SIZE = 3072;

/** Returns an image that begins with these bytes. */
function image(head: readonly number[], rest = 0, size = SIZE): Uint8Array {
  const bytes = new Uint8Array(size).fill(rest);
  bytes.set(head);
  return bytes;
}

test.each([
  ["zeros", image([])],
  ["0xFF", image([], 0xff)],
  ["256 zeros, then 0xFF", image(Array(256).fill(0), 0xff)],
  ["16 bytes 0xFF, then zeros", image(Array(16).fill(0xff))],
])("a blank memory of %s has 16 empty slots", (_, blank) => {
  expect(decodeRProMacros(blank)).toEqual(Array(16).fill([]));
});

/**
 * The table entry at byte 8 points to byte 10, where a macro with one event begins. Its event
 * starts at byte 14, and the flags byte that each test appends becomes byte 17, just inside the
 * end of 18.
 */
const ONE_SLOT = [0xaa, 0x55, 18, 0, 1, 0, 0, 0, 10, 0, 1, 0, 0, 0, 10, 0, 4];

test.each([
  ["Unrecognized R PRO macro header", image(Array(17).fill(0xff))],
  ["Invalid R PRO macro bounds", image([0xaa, 0x55, 80, 0, 33])],
  ["Invalid R PRO macro bounds", image([0xaa, 0x55, 0, 13, 16])],
  ["Invalid R PRO macro event bounds", image([0xaa, 0x55, 40, 0, 16, 0, 0, 0, 9])],
  ["Invalid R PRO macro event bounds", image([0xaa, 0x55, 17, 0, 1, 0, 0, 0, 10, 0, 1])],
  ["unsupported event", image([...ONE_SLOT, 0x02])],
])("%s", (message, damaged) => expect(() => decodeRProMacros(damaged)).toThrow(message));

test("known events, up to 32 slots", () => {
  expect(decodeRProMacros(image([...ONE_SLOT, 0x83]))).toEqual([
    [{ type: 1, action: 1, code: 4, delay: 10 }],
  ]);
  expect(decodeRProMacros(image([0xaa, 0x55, 72, 0, 32]))).toHaveLength(32);
  // Even a blank image is refused if its size is wrong, since the size is checked first.
  expect(() => validateRProMacroData(image([], 0, 2048), SIZE)).toThrow("size does not match");
});

test("macros may fill the memory to the last byte, and are refused beyond that", () => {
  const event: MacroEvent = { type: 2, action: 1, code: 0x1e0, delay: 5 };
  const slots = (events: number) => [Array<MacroEvent>(events).fill(event), ...Array(15).fill([])];
  // The 16-slot table ends at 40, the macro head takes 4 bytes and 757 events take 3028, which
  // makes exactly 3072. Empty slots need no more than their table entry.
  const full = encodeRProMacros(slots(757));
  // The code keeps its low byte, and the delay of 5 comes back as 10.
  expect(decodeRProMacros(full)[0]?.at(-1)).toEqual({ ...event, code: 0xe0, delay: 10 });
  expect(full.at(-1)).toBe(129);
  expect(() => encodeRProMacros(slots(758))).toThrow("These macros need 3076 bytes; this keyboard has 3072.");
  expect([...encodeRProMacros(slots(0)).subarray(0, 8)]).toEqual([0xaa, 0x55, 40, 0, 16, 0, 0, 0]);
});
