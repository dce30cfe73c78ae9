/*
 * Measures the outline of a tapered, stretched and shifted keycap, to check that it follows the
 * top in world coordinates.
 */
import { Box3, CylinderGeometry, Group, Mesh } from "three";
import { expect, test } from "vitest";
import { createSelectionOutline } from "./selection-outline";

test("a selected key's frame is around its top, not around its wider foot", () => {
  const cap = new Mesh(new CylinderGeometry(0.006, 0.009, 0.01, 32));
  cap.position.set(0.1, 0.02, 0);
  cap.scale.x = 3;
  const keycap = new Group().add(cap);
  keycap.updateMatrixWorld(true);
  const { min, max } = new Box3().setFromObject(createSelectionOutline(keycap));
  // The cylinder is 0.01 high and centered at 0.02, so its top is at 0.025.
  expect([min.y, max.y]).toEqual([expect.closeTo(0.025), expect.closeTo(0.025)]);
  // The top is 2 * 0.006 * 3 = 0.036 wide. The foot would be 0.054, beyond the limit.
  for (const [from, to, width] of [
    [min.x, max.x, 0.036],
    [min.z, max.z, 0.012],
  ] as const) {
    expect(to - from).toBeGreaterThan(width);
    expect(to - from).toBeLessThan(width + 0.004);
  }
});
