import { plate } from "./field";

/** The maker's mark, a ring above a bar, as a distance on a plane: u to the right, v down, both in millimetres. */
export function mark(u: number, v: number, height: number): number {
  const unit = height / 20.45;
  const ring = Math.abs(Math.hypot(u, v + 2.775 * unit) - 5.9 * unit) - 1.55 * unit;
  return Math.min(ring, plate(u, v - 8.675 * unit, 7.6 * unit, 1.55 * unit, 0.15 * unit));
}
