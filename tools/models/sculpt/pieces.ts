import type { Part } from "../gltf";
import type { Point } from "../mesh";
import { contoured, type Sampling } from "./contour";
import type { Field } from "./field";

/** A part of a model as a solid. */
export interface Piece extends Sampling {
  readonly name: string;
  readonly surface: string;
  readonly solid: Field;
  /** Position of the solid's origin. */
  readonly at?: Point;
}

const ORIGIN: Point = [0, 0, 0];

/** Returns the parts in a space as meshes. */
export async function carved(
  pieces: readonly Piece[],
  [min, max]: readonly [min: Point, max: Point],
): Promise<Part[]> {
  const parts: Part[] = [];
  for (const { name, surface, at = ORIGIN, solid, ...sampling } of pieces) {
    const own = (corner: Point): Point => [corner[0] - at[0], corner[1] - at[1], corner[2] - at[2]];
    const mesh = await contoured(solid, [own(min), own(max)], sampling);
    parts.push({ name, at, meshes: [[surface, mesh]] });
  }
  return parts;
}
