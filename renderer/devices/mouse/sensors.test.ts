/*
 * Checks that requested DPI values are rounded and limited for each sensor, and that codes survive
 * a round trip.
 */
import { expect, test } from "vitest";
import { decodeTormakDpi, encodeTormakDpi, normalizeTormakDpi, tormakSensorSpec } from "./sensors";

// 30040 lies in the 3950's gap between 30000 and 30100 and goes to the range whose start is
// nearer. For the 3327, 850 is halfway between steps and rounds up.
test.each([
  ["3950", 0, 50],
  ["3950", "", 50],
  ["3950", "fast", 50],
  ["3950", 20, 50],
  ["3950", 1620, 1600],
  ["3950", 30040, 30100],
  ["3950", 99999, 60000],
  ["3955", 1601, 1601],
  ["3327", 850, 900],
  ["selka", 16020, 16000],
])("sensor %s stores %s as %i DPI", (sensor, requested, dpi) =>
  expect(normalizeTormakDpi(sensor, requested)).toBe(dpi),
);

test.each([
  ["3950", 0x3ff],
  ["3955", 0x3ffff],
  ["3327", 0xff],
  ["selka", 0x3ff],
])("sensor %s: every DPI can be decoded from its code, which fits into the memory", (sensor, highestCode) => {
  const { ranges } = tormakSensorSpec(sensor);
  for (const { min, max, step } of ranges) {
    // Both ranges of the 3950 end at code 599, so only the extension separates 30000 from 60000.
    for (let dpi = min; dpi <= max; dpi += step) {
      const { value, encoded, extension } = encodeTormakDpi(sensor, dpi);
      if (value !== dpi || encoded > highestCode || decodeTormakDpi(sensor, encoded, extension) !== dpi) {
        throw new Error(`${dpi} DPI became ${value}, code ${encoded}`);
      }
    }
  }
});
