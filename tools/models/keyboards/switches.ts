import { join, type Mesh, move } from "../mesh";
import { rectangle, rounded } from "../outlines";
import { loft, ring } from "../solids";
import { PLATE_TOP } from "./case";
import { KNOB_CODES, type Plan } from "./plan";

/**
 * Returns the visible parts between raised caps: a housing on the plate for each key, and the stems that hold the caps.
 */
export function switches({ keys }: Plan): { housings: Mesh; stems: Mesh } {
  const places = keys
    .filter(({ code }) => !KNOB_CODES.includes(code))
    .map(({ left, far, width, depth }) => [left + width / 2, far + depth / 2] as const);
  const square = (size: number) =>
    rounded({ spots: rectangle(-size / 2, -size / 2, size / 2, size / 2), radius: 1, pieces: 1 });
  const housing = loft([ring(square(14.2), 0), ring(square(13.8), 1.2), ring(square(10.6), 3.9)]);
  const stem = loft([ring(square(6.4), 3), ring(square(6), 5.2)]);
  const all = (shape: Mesh, light: number) => {
    const mesh = join(...places.map(([x, z]) => move(shape, x, PLATE_TOP, z)));
    return { ...mesh, light: mesh.points.map(() => light), crease: 30 };
  };
  return { housings: all(housing, 0.45), stems: all(stem, 0.6) };
}
