/*
 * Checks the conversions between raw trigger steps and millimeters, and the choice of the step
 * from a travel configuration.
 */
import { expect, test } from "vitest";
import { formatTriggerMm, triggerRawFromMm, triggerUnitMmFromConfig } from "./trigger-units";

// The unit of 0.5 is above the 0.1 limit, so the legacy 0.1 applies and 15 steps read 1.5. A raw
// NaN counts as 0.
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

// 0.15 / 0.1 gives slightly less than 1.5 in floating point. Only the added epsilon makes it round
// to 2.
test.each([
  { millimeters: 1.5, unit: 0.01, raw: 150 },
  { millimeters: 0.15, unit: 0.1, raw: 2 },
  { millimeters: 0.3, unit: 0.1, raw: 3 },
  { millimeters: Number.NaN, unit: 0.1, raw: 0 },
])("$millimeters mm are $raw steps of $unit mm", ({ millimeters, unit, raw }) => {
  expect(triggerRawFromMm(millimeters, unit)).toBe(raw);
});

// A triggerUnit counts hundredths of a millimeter: 5 means 0.05, 0 stands for 10, and 11 exceeds
// the limit.
test.each([
  [{ minUnit: 0.01 }, 0.01],
  [{ minUnit: 0.0005, triggerUnit: 5 }, 0.05],
  [{ triggerUnit: 0 }, 0.1],
  [{ triggerUnit: 11 }, null],
  [{}, null],
  [null, null],
  // The full travel corrects an impossible step, unless no step fits it.
  [{ minUnit: 0.1, maxTriggerTravel: 340 }, 0.01],
  [{ minUnit: 0.01, maxTriggerTravel: 40 }, 0.1],
  [{ minUnit: 0.1, maxTriggerTravel: 2000 }, 0.001],
  [{ minUnit: 0.1, maxTriggerTravel: 5 }, 0.1],
  [{ minUnit: 0.01, maxTriggerTravel: 340 }, 0.01],
])("the travel configuration %o means steps of %s mm", (config, unit) => {
  expect(triggerUnitMmFromConfig(config)).toBe(unit);
});
