import type { Part } from "../gltf";
import { markShapes } from "../mark";
import { join, type Point, reshape } from "../mesh";
import { slab } from "../solids";
import { lidHeight } from "./cup";

const SUNK = 0.6;
const RAISED = 0.16;

/**
 * Returns the maker's mark on the left cup's lid. `place` converts positions on the cup to positions on the headset.
 */
export function emblem(place: (spot: Point) => Point): Part {
  const shapes = markShapes(21).map(({ outline, holes }) =>
    slab(
      outline,
      holes,
      (u, v) => lidHeight(-v, -u) - SUNK,
      (u, v) => lidHeight(-v, -u) + RAISED,
    ),
  );
  // From the outside, the front is on the left.
  const mesh = reshape(join(...shapes), ([u, rise, v]) => place([rise, -v, -u]));
  return { name: "EMBLEM_LEFT", meshes: [["Print", mesh]] };
}
