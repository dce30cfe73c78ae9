/*
 * Checks that raw travel steps turn into the right text, with the decimals of their unit.
 */
import { expect, test } from "vitest";
import { formatTriggerMm } from "./trigger-units";

// A unit of 0.5 is above the limit, so 0.1 applies: 1.5.
test.each([
  { raw: 15, unit: undefined, text: "1.5" },
  { raw: 3, unit: 0.1, text: "0.3" },
  { raw: 340, unit: 0.01, text: "3.40" },
  { raw: 0, unit: 0.01, text: "0.00" },
  { raw: 25, unit: 0.05, text: "1.25" },
  { raw: 1250, unit: 0.001, text: "1.250" },
  { raw: 15, unit: 0.5, text: "1.5" },
  { raw: Number.NaN, unit: 0.1, text: "0.0" },
])("$raw steps of $unit mm read $text", ({ raw, unit, text }) => {
  expect(formatTriggerMm(raw, unit)).toBe(text);
});
