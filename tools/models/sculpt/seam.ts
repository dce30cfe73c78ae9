import { common, type Field } from "./field";

/** Distance from both the surface and the cut up to which the exact, slower calculation is used. */
const CLOSE = 2;
const EXACT = 0.8;
const NEAR = 0.03;

export interface PanelStyle {
  readonly depth: number;
  /** Radius of the edges. */
  readonly edge: number;
  /** Half the width of the gap between two panels. */
  readonly gap: number;
}

/**
 * Returns a sheet of the body's outer material where `cut` is negative. Its walls are perpendicular to the surface, and
 * gaps have the same width everywhere.
 */
export function panel(form: Field, cut: Field, { depth, edge, gap }: PanelStyle): Field {
  return (x, y, z) => {
    const outside = form(x, y, z);
    const sheet = Math.max(outside, -outside - depth);
    const rough = cut(x, y, z);
    if (Math.abs(outside) > CLOSE || Math.abs(rough) > CLOSE) return common(sheet, rough + gap, edge);
    const exact = along(form, cut, outside, x, y, z);
    // If the cut runs flat through the sheet, the distance along the surface is much longer than the distance through
    // it.
    const near = Math.max(EXACT, Math.abs(rough));
    return common(sheet, Math.max(-near, Math.min(near, exact)) + gap, edge);
  };
}

/** Returns the distance from a cut along the surface, measured at the nearest point on the surface. */
function along(form: Field, cut: Field, outside: number, x: number, y: number, z: number): number {
  let [nx, ny, nz] = [
    form(x + NEAR, y, z) - outside,
    form(x, y + NEAR, z) - outside,
    form(x, y, z + NEAR) - outside,
  ];
  const length = Math.hypot(nx, ny, nz) || 1;
  [nx, ny, nz] = [nx / length, ny / length, nz / length];
  const [a, b, c] = [x - nx * outside, y - ny * outside, z - nz * outside];
  const here = cut(a, b, c);
  const [gx, gy, gz] = [
    (cut(a + NEAR, b, c) - here) / NEAR,
    (cut(a, b + NEAR, c) - here) / NEAR,
    (cut(a, b, c + NEAR) - here) / NEAR,
  ];
  const up = gx * nx + gy * ny + gz * nz;
  return here / Math.max(0.35, Math.hypot(gx - up * nx, gy - up * ny, gz - up * nz));
}
