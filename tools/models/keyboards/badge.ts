import { markShapes } from "../mark";
import { join, type Mesh, move } from "../mesh";
import { slab } from "../solids";
import type { Case } from "./case";

/** Returns the maker's mark, set into the case at a position. */
export function badge({ surface }: Case, [x, z]: readonly [x: number, z: number]): Mesh {
  const level = (rise: number) => (a: number, b: number) => surface(x + a, z + b) + rise;
  const shapes = markShapes(8.4).map(({ outline, holes }) => slab(outline, holes, level(-0.5), level(0.06)));
  return move(join(...shapes), x, 0, z);
}
