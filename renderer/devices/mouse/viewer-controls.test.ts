/*
 * Checks how the 3D view finds the button for a point on a shared mesh, and for meshes that are
 * whole buttons. It uses the real configurations of three mice, so changing their boxes or
 * prefixes can break these cases.
 */
import { expect, test } from "vitest";
import { PB318_VIEWER_CONFIG } from "./pb318-viewer-config";
import { SELKA_VIEWER_CONFIG } from "./selka-viewer-config";
import { TORMAK_V2_VIEWER_CONFIG } from "./tormak-v2-viewer-config";
import type { Vector } from "./viewer-config";
import { regionAt, wholeMeshes } from "./viewer-controls";

const up: Vector = [0, 1, 0];
const left: Vector = [-1, 0, 0];

// At z = 0.0045 both side boxes contain the point. The back one is 0.0255 deep and the forward one
// 0.0345, so back wins. With equal boxes the control listed first stays. The wall lies inside the
// left button's box, but its normal is at right angles to up: cosine 0, below 0.42.
test.each([
  ["left button", TORMAK_V2_VIEWER_CONFIG, [-0.02, 0.03, -0.03], up, "left"],
  ["line between the main buttons", TORMAK_V2_VIEWER_CONFIG, [0, 0.03, -0.05], up, undefined],
  ["between Selka's main buttons", SELKA_VIEWER_CONFIG, [0.0027, 0.03, -0.04], up, undefined],
  ["wall under a main button", TORMAK_V2_VIEWER_CONFIG, [-0.03, 0.01, -0.03], left, undefined],
  [
    "face shared by two boxes, the back one smaller",
    TORMAK_V2_VIEWER_CONFIG,
    [-0.03, 0.03, 0.0045],
    left,
    "back",
  ],
  ["face shared by two equal boxes", PB318_VIEWER_CONFIG, [-0.03, 0.02, -0.01], left, "forward"],
] as const)("a point on a shared mesh belongs to one button: %s", (_case, config, point, normal, control) => {
  expect(regionAt(config, Object.keys(config.controls), point, normal)).toBe(control);
});

test.each([
  ["both side buttons", ["side_key002", "SIDE-KEY"], { 0: "back", 1: "forward" }],
  ["only one", ["Side-Key"], { 0: "forward" }],
])("meshes with one prefix go to the front and the back button: %s", (_case, names, found) => {
  // The front is -Z, so the second mesh, at z = -0.99, lies ahead of the first, at 0.01.
  const meshes = names.map((name, place) => ({ name, z: 0.01 - place }));
  expect(Object.fromEntries(wholeMeshes(SELKA_VIEWER_CONFIG, meshes))).toEqual(found);
});
