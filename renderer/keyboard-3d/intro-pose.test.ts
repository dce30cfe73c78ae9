/*
 * Checks the timing of the wave and the shape of a single fall, with ranges where noise plays a
 * part.
 */
import { expect, test } from "vitest";
import { introFall, introPose } from "./intro-pose";

const key = (logicalX: number, logicalY: number, isKnob = false) => ({
  index: 7,
  logicalX,
  logicalY,
  isKnob,
});

// The far left key has a wave of 0.72 * 0.05 + 0.28 * 0.1 = 0.064, so 33 ms, plus up to 34 ms of
// noise.
test.each([
  ["far left first", key(0.05, 0.1), 33, 67],
  ["near right last", key(0.95, 0.9), 487, 521],
  ["the knob later than a key in its place", key(0.95, 0.9, true), 577, 611],
])("keycaps fall in a wave: %s", (_, place, from, to) => {
  const { introDelay, introDuration, introHeight } = introFall(place, 0.03, false);
  expect(introDelay).toBeGreaterThanOrEqual(from);
  expect(introDelay).toBeLessThanOrEqual(to);
  expect(introDuration).toBeGreaterThanOrEqual(780);
  expect(introHeight).toBeGreaterThan(0.034 * 0.94);
});

test("reduced motion: short, low and straight", () => {
  const fall = introFall(key(1, 1), 0.03, true);
  expect(fall.introDelay).toBeLessThan(100);
  expect(fall.introDuration).toBeLessThan(505);
  expect(fall.introHeight).toBeLessThan(0.012);
  // A negative number times a sway of 0 gives -0, which toEqual tells apart from 0.
  expect([fall.introDriftZ, fall.introTiltX, fall.introTiltZ].map(Math.abs)).toEqual([0, 0, 0]);
});

// At 0.81 the fall itself is over, and only the dip of 0.0038 * 0.914 * 0.633 = 0.0022 remains.
test.each([
  ["waits above", 0, 0.034, 0],
  ["lands with a flash", 0.74, -0.0013, 0.58],
  ["dips below its place", 0.81, -0.0022, 0.284],
  ["rests exactly", 1, 0, 0],
])("a cap %s", (_, share, height, flash) => {
  const fall = { ...introFall(key(0.5, 0.5), 0.03, false), introHeight: 0.034 };
  const { introOffset, introPulse } = introPose(fall, share);
  expect(introOffset).toBeCloseTo(height, 4);
  expect(introPulse).toBeCloseTo(flash, 2);
});
