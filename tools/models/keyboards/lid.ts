/*
 * Builds a thin cover that follows the top of a cap, and a mesh of legends if the key has any.
 */
import type { Mesh, Point } from "../mesh";
import { loft } from "../solids";
import type { BoardKey } from "./caps";
import { glyphs } from "./glyphs";
import { type Cap, domed } from "./keycap";
import { prints } from "./legends";

const INSET = 0.15;
const RAISED = 0.05;
const THICK = 0.35;

/** Returns the opaque cover of a cap that lets light through, with its legends. The cap glows around it and below. */
export function lidMeshes(key: BoardKey, surface: string, legend: string): [surface: string, mesh: Mesh][] {
  const signs = prints(key.key, key.cap);
  return [[surface, lid(key.cap)], ...(signs.length ? [[legend, glyphs(key, signs)] as [string, Mesh]] : [])];
}

function lid({ within, height, center }: Cap): Mesh {
  // `share` shrinks a ring toward the cap's center: at 0.25, a point 6 mm from it moves to 1.5 mm.
  // The height is taken at the moved point, so inner rings follow the curved top too.
  const ring = (inset: number, raised: number, share = 1) =>
    within(inset).map(([x, z]): Point => {
      const [inX, inZ] = [x * share, (z - center) * share + center];
      return [inX, height(inX, inZ) + raised, inZ];
    });
  // The order matters: outward along the underside, up the edge, then inward over the top.
  const shape = loft([
    ring(INSET, -THICK, 0.25),
    ring(INSET, -THICK, 0.6),
    ring(INSET, -THICK),
    ring(INSET, 0),
    ring(INSET + 0.1, RAISED),
    ring(INSET + 0.1, RAISED, 0.6),
    ring(INSET + 0.1, RAISED, 0.25),
  ]);
  // The first four rings are the underside and the edge, so their points are skipped here.
  return domed(shape, 4 * within(0).length, height);
}
