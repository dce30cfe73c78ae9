/*
 * Runs `rangeText` over a table of formats and readings and compares the exact text, including
 * zero, negative and unknown-format cases.
 */
import { expect, test } from "vitest";
import { rangeText } from "./range-text";

// Percent counts from the minimum: 1 in a range of 1 to 4 reads 0%.
test.each([
  ["percent", 2, 0, 4, "50%"],
  ["percent", 1, 1, 4, "0%"],
  ["ms", 8, 0, 30, "8 ms"],
  ["degrees", 5, -30, 30, "+5°"],
  ["degrees", 0, -30, 30, "0°"],
  ["degrees", -3, -30, 30, "-3°"],
  ["sleep", 0, 0, 255, "Never"],
  ["sleep", 6, 0, 255, "60 s"],
  ["halfMinutes", 1, 1, 60, "30 s"],
  ["halfMinutes", 2, 1, 60, "1 min"],
  ["halfMinutes", 3, 1, 60, "1.5 min"],
  ["minutes", 10, 1, 60, "10 min"],
  [undefined, 120, 0, 255, "120"],
])("%s: %d of %d to %d reads %s", (format, value, min, max, text) => {
  expect(rangeText(format, { value, min, max })).toBe(text);
});
