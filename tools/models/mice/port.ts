import { common, type Field, plate } from "../sculpt/field";
import type { Piece } from "../sculpt/pieces";

const [HALF_WIDTH, HALF_HEIGHT] = [4.5, 1.65];

/** Returns the opening for the cable in the front, `height` above the ground. */
export function portHole(height: number, front: number): Field {
  const [width, depth] = [HALF_WIDTH + 0.75, HALF_HEIGHT + 0.75];
  return (x, y, z) => Math.max(plate(x, y - height, width, depth, depth - 0.05), z - front - 9);
}

/** Returns the metal sleeve in the opening, with its contact tongue. */
export function portPiece(height: number, front: number): Piece {
  const inner = (x: number, y: number) => plate(x, y, HALF_WIDTH, HALF_HEIGHT, HALF_HEIGHT - 0.05);
  return {
    name: "PORT",
    surface: "Metal",
    solid: (x, y, z) => {
      const sleeve = common(Math.abs(inner(x, y)) - 0.17, Math.abs(z - 3) - 3, 0.1);
      const tongue = Math.max(plate(x, y, 3.3, 0.35, 0.1), Math.abs(z - 4) - 3);
      const end = Math.max(inner(x, y), Math.abs(z - 6.3) - 0.4);
      return Math.min(sleeve, tongue, end);
    },
    step: 0.14,
    at: [0, height, front + 1.6],
  };
}
