/*
 * Checks which mode sensorModeView returns for combinations of cable, polling rate, sensor and
 * frame rate, and whether that mode is forced.
 */
import { expect, test } from "vitest";
import { defaultSettings } from "../default-settings";
import { MOUSE_PRODUCTS } from "../products";
import { sensorModeView } from "./sensor-mode";

const SETTINGS = defaultSettings(MOUSE_PRODUCTS.PB318);

test.each([
  ["on the cable", true, 1000, "3950", false, { mode: 256, isForced: true }],
  ["at 8000 Hz", false, 8000, "3950", false, { mode: 256, isForced: true }],
  ["at 2000 Hz", false, 2000, "3950", false, { mode: 0, isForced: true }],
  ["at 2000 Hz with a 3955", false, 2000, "3955", false, { mode: 1, isForced: true }],
  ["at 20K frames", false, 1000, "3955", true, { mode: 0, isForced: true }],
  ["else", false, 1000, "3955", false, { mode: 0, isForced: false }],
])("the sensor's mode %s", (_name, wired, reportRate, id, fps20k, view) => {
  const identity = { ...SETTINGS.identity, wired };
  // The stored mode is 0, so an expected 1 or 256 has to come from the rules. In the rows that
  // expect 0, the stored mode passes through, even where isForced is true.
  const sensor = { ...SETTINGS.sensor, id, fps20k, mode: 0 };
  expect(sensorModeView({ identity, reportRate, sensor })).toEqual(view);
});
