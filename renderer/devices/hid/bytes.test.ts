/*
 * Checks the byte helpers with small literal inputs, including views into larger buffers, values
 * that aren't numbers, and lengths that don't divide evenly.
 */
import { expect, test } from "vitest";
import {
  bigEndian,
  clampByte,
  copyBytes,
  littleEndian,
  readBigEndian,
  readLittleEndian,
  spans,
} from "./bytes";

test("a copy takes only what the view shows", () => {
  const buffer = Uint8Array.of(9, 1, 2, 3, 9);
  const copy = copyBytes(new DataView(buffer.buffer, 1, 3));
  // Clearing the source shows that the copy has its own memory; a mere view would now read as
  // zeros.
  buffer.fill(0);
  expect([...copy]).toEqual([1, 2, 3]);
});

test.each([
  [2.5, 3],
  [-4, 0],
  [300, 255],
  [Number.POSITIVE_INFINITY, 255],
  ["17", 17],
  ["x", 0],
  [undefined, 0],
])("%s as a byte is %i", (value, byte) => expect(clampByte(value)).toBe(byte));

test("numbers in both byte orders, also beyond 32 bits and past the end", () => {
  expect(littleEndian(0x012345, 3)).toEqual([0x45, 0x23, 0x01]);
  expect(bigEndian(0x1234)).toEqual([0x12, 0x34]);
  // Starts at index 1: 0x01 * 2^32 + 0xffffffff = 0x1ffffffff. Bit operators would cut this to 32
  // bits.
  expect(readLittleEndian([0, 0xff, 0xff, 0xff, 0xff, 0x01], 1, 5)).toBe(0x1ffffffff);
  expect(readBigEndian([0x12, 0x34], 0)).toBe(0x1234);
  expect(readLittleEndian([7], 0)).toBe(7);
});

test("spans cover everything once", () => {
  expect(spans(130, 56)).toEqual([
    { offset: 0, length: 56 },
    { offset: 56, length: 56 },
    { offset: 112, length: 18 },
  ]);
  expect(spans(0, 56)).toEqual([]);
});
