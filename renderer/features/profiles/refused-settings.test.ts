/*
 * Each row holds the settings the user wanted, the device's settings before and after an edit, and
 * the merged result. The edit must win where before and after differ, while the wanted settings
 * stay everywhere else. Keys and remaps are matched by their number instead of their place.
 */
import { expect, test } from "vitest";
import { withChanges } from "./refused-settings";

const light = (mode: number, hue: number) => ({ mode, hue });
const key = (index: number, code: number) => ({ index, code });

test.each([
  [
    "a switch",
    { lod: 1, sync: true },
    { lod: 0, sync: false },
    { lod: 0, sync: true },
    { lod: 1, sync: true },
  ],
  ["a member that the profile lacks", { a: 1 }, { a: 2 }, { a: 2, b: 3 }, { a: 1, b: 3 }],
  [
    "a key, which may be in another place",
    [key(4, 1), key(2, 0), key(7, 1)],
    [key(2, 0), key(4, 0), key(7, 0)],
    [key(2, 0), key(4, 0), key(7, 5)],
    [key(2, 0), key(4, 1), key(7, 5)],
  ],
  [
    "a remap, beside a lost remap and a lost reset",
    [[4, "Tab"]],
    [[7, "Esc"]],
    [
      [2, "Space"],
      [7, "Esc"],
    ],
    [
      [2, "Space"],
      [4, "Tab"],
    ],
  ],
  ["one of several macros", [9, 9, 9], [0, 0, 0], [0, 5, 0], [0, 5, 0]],
  [
    "a color's green",
    { mode: 2, color: { r: 16, g: 200 } },
    { mode: 0, color: { r: 255, g: 90 } },
    { mode: 0, color: { r: 255, g: 209 } },
    { mode: 2, color: { r: 255, g: 209 } },
  ],
  [
    "a light's color",
    { lighting: light(3, 90) },
    { lighting: light(1, 11) },
    { lighting: light(1, 40) },
    { lighting: light(1, 40) },
  ],
])("the user's change of %s is added to a refused profile", (_what, wanted, before, after, result) => {
  expect(withChanges(wanted, before, after)).toEqual(result);
  // Without an edit, nothing of the device's settings may leak into the wanted ones. In the first
  // row, lod stays 1 although the device holds 0.
  expect(withChanges(wanted, before, before)).toEqual(wanted);
});
