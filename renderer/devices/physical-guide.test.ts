/*
 * Checks that the guides of two keyboard families accept their own model names, whatever the case
 * or outer spaces, and return null for others.
 */
import { expect, test } from "vitest";
import { rSeriesPhysicalGuide } from "./mechanical-keyboard/r-series-physical-guide";
import { vo61PhysicalGuide } from "./pro-keyboard/vo61-physical-guide";

test("each guide is only shown for its own models", () => {
  expect(vo61PhysicalGuide(" vo61pro ")?.groups.map(({ items }) => items.length)).toEqual([9, 9, 2]);
  // Compares identity: both models must get the very same object, not an equal copy.
  expect(vo61PhysicalGuide("VO61PROFACTORY")).toBe(vo61PhysicalGuide("VO61PRO"));
  expect(rSeriesPhysicalGuide("ovr100")?.groups.map(({ items }) => items.length)).toEqual([10, 9, 3]);
  expect([vo61PhysicalGuide("OV75PROV2"), vo61PhysicalGuide(null), rSeriesPhysicalGuide("OVR87")]).toEqual([
    ...[null, null, null],
  ]);
});
