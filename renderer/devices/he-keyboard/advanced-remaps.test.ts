/*
 * Checks which features a keyboard supports, how a mode finds its feature, and which keys can form
 * a combo, including the exact messages.
 */
import { expect, test } from "vitest";
import {
  advancedRemapForMode,
  advancedRemapSupported,
  advancedRemapUnavailableMessage,
  comboKeysInvalidReason,
} from "./advanced-remaps";

// Only an explicit `false` rules a feature out; a missing flag or missing info doesn't. An unknown
// id is unsupported whatever the info says.
test.each([
  ["rs", { isRS: false }, false],
  ["rs", { isRS: true }, true],
  ["rs", {}, true],
  ["rs", null, true],
  ["dks", { isRS: false }, true],
  ["rkrt", {}, false],
])("%s on a keyboard that says %o: %s", (id, info, supported) => {
  expect(advancedRemapSupported(id, info)).toBe(supported);
});

// Both have the mode "", so a plain comparison would return combo for an empty mode.
test("combo and macro have no type in the pool", () => {
  expect([advancedRemapForMode("MT")?.id, advancedRemapForMode("")]).toEqual(["mt", null]);
  expect(advancedRemapUnavailableMessage("")).toBe("This keyboard doesn't support this feature.");
});

const ctrl = { name: "L-Ctrl", code1: "0", hidCode: "E0" };
const shift = { name: "L-Shift", hidCode: 0xe1 };
const c = { name: "C", code1: "0", hidCode: "6" };
/**
 * Has the same usage as `ctrl`, but its `code1` of 13 keeps it from counting as a modifier.
 */
const copy = { name: "Copy", code1: "13", hidCode: "E0" };
const late = (name: string) =>
  `${name} cannot come first; every key before the last must be Ctrl, Shift, Alt or Win.`;

// Empty places are dropped before counting, so `ctrl` with two of them is one key. The last key
// may be a modifier too.
test.each([
  [[ctrl, c], ""],
  [[ctrl, shift, c], ""],
  [[ctrl, shift], ""],
  [[ctrl, null, undefined], "Choose at least two keys."],
  [[ctrl, shift, ctrl, c], "A combo holds at most 3 keys."],
  [[c, ctrl], late("C")],
  [[ctrl, copy, c], late("Copy")],
  [[{ code: "KeyX", hidCode: "1B" }, c], late("KeyX")],
])("combo of %o", (keys, reason) => {
  expect(comboKeysInvalidReason(keys)).toBe(reason);
});
