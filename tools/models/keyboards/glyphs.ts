import { lettering, letterShapes } from "../lettering";
import { join, lit, type Mesh } from "../mesh";
import { slab } from "../solids";
import type { BoardKey } from "./caps";
import type { Print } from "./legends";

/** Height of legends above the cap, and their depth inside it. */
const RAISED = 0.12;
const SUNK = 0.2;

/**
 * Returns legends as solids on a cap's top face, around the center of the key, so that they can glow on their own. A
 * `light` below 1 darkens them, but not their glow.
 */
export function glyphs({ cap }: BoardKey, prints: readonly Print[], light = 1): Mesh {
  const [left, far] = [-cap.width / 2, cap.center - cap.depth / 2];
  const signs = prints.flatMap(({ text, size, x, y }) =>
    letterShapes(lettering(text, size)).map(({ outline, holes }) => {
      const laid = (line: typeof outline) => line.map(([a, b]) => [left + x + a, far + y + b] as const);
      return slab(
        laid(outline),
        holes.map(laid),
        (a, b) => cap.height(a, b) - SUNK,
        (a, b) => cap.height(a, b) + RAISED,
      );
    }),
  );
  return light < 1 ? lit(join(...signs), () => light) : join(...signs);
}
