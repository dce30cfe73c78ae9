import type { Part } from "../gltf";
import { lettering, letterShapes } from "../lettering";
import { join, type Point, reshape } from "../mesh";
import { slab } from "../solids";

/**
 * Returns a letter on the cloth in a cup, readable from the inside. `place` converts positions on the cup to positions
 * on the headset.
 */
export function sideLetter(letter: "L" | "R", place: (spot: Point) => Point): Part {
  const signs = lettering(letter, 15);
  const shapes = letterShapes(signs).map(({ outline, holes }) =>
    slab(
      outline,
      holes,
      () => 0,
      () => 0.4,
    ),
  );
  // As seen from the head, the front is on the right of the left cup and on the left of the right one.
  const right = letter === "L" ? 1 : -1;
  const mesh = reshape(
    join(...shapes),
    ([u, rise, v]) => {
      const [y, z] = [-v - 7.5, right * (u - signs.width / 2)];
      return place([-3.6 - rise, y, z]);
    },
    false,
  );
  return { name: `SIDE_${letter}`, meshes: [["Print", mesh]] };
}
