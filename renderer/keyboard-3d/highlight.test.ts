/*
 * Pins down which state wins when several apply to a key, and how strongly it then shines.
 */
import { expect, test } from "vitest";
import { keyHighlight } from "./highlight";

const REST = { selected: false, calibrated: false, press: 0, flash: 0 };

// For example, pressed while it lands glows with 0.52 * 0.5 + 0.38 * 0.5 = 0.45, just below the
// limit of 0.48.
test.each([
  ["at rest", {}, null, 0, 0],
  ["hardly touched", { press: 0.01 }, null, 0, 0.0052],
  ["pressed", { press: 0.5 }, "ff7a2c", 0.61, 0.26],
  ["pressed while it lands", { press: 0.5, flash: 0.5 }, "ff7a2c", 0.61, 0.45],
  ["landing", { flash: 0.5 }, "ff7a2c", 0.25, 0.19],
  ["calibrated and pressed", { calibrated: true, press: 1 }, "ff7a2c", 0.92, 0.48],
  ["selected and calibrated", { selected: true, calibrated: true }, "ff5a1f", 1.05, 0.46],
  ["selected and pressed", { selected: true, press: 1 }, "ff5a1f", 1.5, 0.56],
])("a key %s", (_, state, color, intensity, glow) => {
  const { emissive, emissiveIntensity, glowOpacity } = keyHighlight({ ...REST, ...state });
  expect(emissive?.getHexString() ?? null).toBe(color);
  expect(emissiveIntensity).toBeCloseTo(intensity);
  expect(glowOpacity).toBeCloseTo(glow);
});
