/*
 * Checks how key map pages are decoded, patched and logged. Reports are built by hand as bytes, so
 * the tests can tell a changed action from bytes that must survive a write, and can simulate pages
 * that are absent, short or cut off.
 */
import { expect, test } from "vitest";
import {
  buildCleanupLayerPackets,
  decodeCleanupLayerPackets,
  formatRawTuples,
  parseRawKeymapSlots,
} from "./keymap-pages";

/** Returns a report of one page, 63 bytes long, with these actions and this length byte. */
function report(sub: number, page: number, tuples: number[][], length = tuples.length * 4) {
  // The filler makes bytes after the actions recognizable: 14 actions end at byte 61, and the last
  // two must come back as 0xee.
  const bytes = new Uint8Array(63).fill(0xee, 5);
  bytes.set([0x18, sub, 0, page, length]);
  for (const [place, tuple] of tuples.entries()) bytes.set(tuple, 5 + place * 4);
  return bytes;
}

const full = (first: number[]) => [first, ...Array.from({ length: 13 }, () => [0, 0, 0, 0])];
const key = (code1: number, hidCode: number, code3 = 0) => ({ code1, hidCode, code3, code4: 0 });

test("a mouse action keeps its meaning and its bytes; all others stay as they were read", () => {
  // Both reports are page 1, so the later one replaces the earlier.
  const read = [report(0x80, 1, full([9, 9, 9, 9])), report(0x80, 1, full([18, 5, 2, 0]))];
  expect(decodeCleanupLayerPackets(read, [15, 14])).toEqual(
    new Map([
      [14, key(18, 2, 5)],
      [15, key(0, 0)],
    ]),
  );
  const [page, ...others] = buildCleanupLayerPackets("default", read, [[15, key(18, 1, 7)]]);
  const expected = report(0x00, 1, full([18, 5, 2, 0]));
  // Slot 15 is the second action of page 1, at 5 + 4 = 9. Its second and third bytes are swapped
  // because 18 marks a mouse action.
  expected.set([18, 7, 1, 0], 9);
  expect([page?.page, page?.bytes, others]).toEqual([1, expected, []]);
});

// Slot 30 needs page 2, which was read only for the base layer. Slot 2 would end at byte 17, but
// page 0 ends at 13.
test.each([
  [[], "Refusing to build an empty keyboard mapping."],
  [[30], "Incomplete Fn mapping read; missing page 2."],
  [[0, 2], "Mapping page 0 does not contain key index 2."],
])("slots %j can't be written: %s", (slots, reason) => {
  const read = [report(0x82, 0, [[0], [0]]), report(0x80, 2, full([0]))];
  const entries = slots.map((slot) => [slot, key(0, 4)] as const);
  expect(() => buildCleanupLayerPackets("fn", read, entries)).toThrow(reason);
});

test("only actions whose bytes have arrived count as read", () => {
  // The header claims 56 bytes, but only 6 follow it, enough for one whole action.
  const short = report(0x80, 0, [[0, 4, 0, 0]], 56)
    .subarray(0, 11)
    .slice();
  expect(decodeCleanupLayerPackets([short], [0]).get(0)).toEqual(key(0, 4));
  expect(() => decodeCleanupLayerPackets([short], [7, 1, 0])).toThrow("missing key indexes: 1, 7");
  const other = report(0x82, 0, [[0, 5, 0, 0]]);
  expect(formatRawTuples(parseRawKeymapSlots([short, other], 0, 9))).toBe("0:[00 04 00 00]");
});
