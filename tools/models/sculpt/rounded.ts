import type { Field } from "./field";

/** The distance from a face, and the distance at which its edges start to round. */
export type RoundFace = readonly [distance: number, rounding: number];

const NEAR = 0.02;

/**
 * Returns a solid between faces with smooth transitions. A `fullness` of 2 rounds like a circle. Higher values make the
 * faces flatter and the edges tighter, without a visible line where the rounding starts.
 */
export function rounded(
  faces: (x: number, y: number, z: number) => readonly RoundFace[],
  fullness: number,
): Field {
  /** Returns -1 deep inside and 0 on the surface. */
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
    // Deep inside, the nearest face may be one whose edges only start to round near the surface.
    return distance < -3 ? Math.max(distance, nearest(faces(x, y, z))) : distance;
  };
}

function nearest(faces: readonly RoundFace[]): number {
  return Math.max(...faces.map(([distance]) => distance));
}
