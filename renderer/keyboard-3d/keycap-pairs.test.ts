/*
 * Checks how items form rows around a moving mean, and how keys in layout pixels meet keycaps in
 * meters, both by distance and by reading order.
 */
import { expect, test } from "vitest";
import { pairKeycaps, sortedByRows } from "./keycap-pairs";

// With a tolerance of 18, the value 22 is 17 from the mean 5 of 0 and 10, so it joins their row.
// The value 25 is 20 away and starts a new one.
test.each([
  [
    [0, 10, 22, 40],
    [[0, 10, 22], [40]],
  ],
  [
    [0, 10, 25],
    [[0, 10], [25]],
  ],
])("a row contains all values near its mean: %j", (values, rows) => {
  // Columns fall as the place rises, so a sorted row must come back reversed.
  const items = values.map((row, place) => ({ row, column: -place }));
  const expected = rows.flatMap((row) => row.toReversed());
  const sorted = sortedByRows(
    items,
    ({ row }) => row,
    ({ column }) => column,
    18,
  );
  expect(sorted.map(({ row }) => row)).toEqual(expected);
});

const key = (name: string, x: number, y: number, height = 35) => ({ name, x, y, width: 35, height });
const cap = (name: string, x: number, z: number, middleZ = z) => ({ name, x, z, middleX: x, middleZ });

test("by position, a keycap that is two rows high is paired with its key", () => {
  // The middle of "Plus" is at 36.5, halfway between 17.5 and 55.5, just as its keycap's 0.0095 is
  // half of 0.019.
  const keys = [key("7", 0, 0), key("Plus", 38, 0, 73), key("4", 0, 38)];
  const caps = [cap("4", 0, 0.019), cap("Plus", 0.019, 0.0095), cap("7", 0, 0)];
  const pairs = pairKeycaps(keys, caps, true);
  expect(pairs.map(([found, own]) => [found.name, own.name]).toSorted()).toEqual([
    ["4", "4"],
    ["7", "7"],
    ["Plus", "Plus"],
  ]);
});

test("in reading order, extra keys or keycaps stay unpaired", () => {
  const keys = [key("A", 0, 0), key("B", 38, 0), key("C", 76, 0)];
  const pairs = pairKeycaps(keys, [cap("b", 0.019, 0), cap("a", 0, 0.008)], false);
  expect(pairs.map(([found, own]) => found.name + own.name)).toEqual(["Aa", "Bb"]);
});
