/**
 * A solid, defined by the distance to its surface in millimeters, which is negative inside. Near the surface the
 * distance must be correct within a few percent. Farther away it may be too small, but never too large.
 */
export type Field = (x: number, y: number, z: number) => number;

/** Returns the distance for the common part of two solids, with a rounded edge. */
export function common(one: number, other: number, radius: number): number {
  const [a, b] = [one + radius, other + radius];
  if (radius <= 0 || a <= 0 || b <= 0) return Math.max(one, other);
  return Math.hypot(a, b) - radius;
}

export function moved(solid: Field, dx: number, dy: number, dz: number): Field {
  return (x, y, z) => solid(x - dx, y - dy, z - dz);
}

/** Returns the distance from a rounded rectangle on a plane. */
export function plate(u: number, v: number, halfWidth: number, halfHeight: number, radius: number): number {
  const a = Math.abs(u) - halfWidth + radius;
  const b = Math.abs(v) - halfHeight + radius;
  return Math.hypot(Math.max(a, 0), Math.max(b, 0)) + Math.min(Math.max(a, b), 0) - radius;
}

/**
 * Returns the distance from an ellipse on a plane. A squareness of 2 is a plain ellipse, and higher values have fuller
 * corners.
 */
export function ellipse(
  u: number,
  v: number,
  halfWidth: number,
  halfHeight: number,
  squareness: number,
): number {
  const [a, b] = [Math.abs(u) / halfWidth, Math.abs(v) / halfHeight];
  const [steepA, steepB] = [a ** (squareness - 1), b ** (squareness - 1)];
  const sum = steepA * a + steepB * b;
  const size = sum ** (1 / squareness);
  if (size < 0.05) return -Math.min(halfWidth, halfHeight);
  return ((size - 1) * sum) / size / Math.hypot(steepA / halfWidth, steepB / halfHeight);
}

/** Returns a cylinder around an axis through the origin. */
export function drum(axis: "x" | "y" | "z", radius: number, halfLength: number, edge = 0): Field {
  return (x, y, z) => {
    const along = axis === "x" ? x : axis === "y" ? y : z;
    const across = axis === "x" ? Math.hypot(y, z) : axis === "y" ? Math.hypot(x, z) : Math.hypot(x, y);
    return common(across - radius, Math.abs(along) - halfLength, edge);
  };
}
