import type { Part } from "../gltf";
import { lettering, letterShapes } from "../lettering";
import { join, type Point, reshape } from "../mesh";
import { slab } from "../solids";

/** A letter on the cloth in a cup, read from inside; `place` brings a spot of the cup to the headset. */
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
  // Seen from the head, the front is to the right on the left ear and to the left on the right one.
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
