import type { Field } from "./field";

/** The distance from one face, and how far from it its edges begin to round. */
export type RoundFace = readonly [distance: number, rounding: number];

const NEAR = 0.02;

/**
 * A body between faces that flow into each other. `fullness` 2 rounds like a circle; more keeps the faces flatter and
 * turns the edges tighter, without a line where the rounding begins.
 */
export function rounded(
  faces: (x: number, y: number, z: number) => readonly RoundFace[],
  fullness: number,
): Field {
  /** -1 deep inside, 0 on the surface. */
  const gauge: Field = (x, y, z) => {
    let sum = 0;
    for (const [distance, rounding] of faces(x, y, z)) {
      const share = 1 + distance / rounding;
      if (share > 0) sum += share ** fullness;
    }
    return sum ** (1 / fullness) - 1;
  };
  return (x, y, z) => {
    const here = gauge(x, y, z);
    if (here < -0.97) return nearest(faces(x, y, z));
    const slope = Math.hypot(
      gauge(x + NEAR, y, z) - here,
      gauge(x, y + NEAR, z) - here,
      gauge(x, y, z + NEAR) - here,
    );
    const distance = (here * NEAR) / slope;
    // Deep inside, the nearest face may be one whose edges round late.
    return distance < -3 ? Math.max(distance, nearest(faces(x, y, z))) : distance;
  };
}

function nearest(faces: readonly RoundFace[]): number {
  return Math.max(...faces.map(([distance]) => distance));
}
