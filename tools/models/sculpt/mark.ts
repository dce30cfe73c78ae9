import { plate } from "./field";

/**
 * Returns the distance from the maker's mark, a ring above a bar, on a plane. u points to the right and v down, both in
 * millimeters.
 */
export function mark(u: number, v: number, height: number): number {
  const unit = height / 20.45;
  const ring = Math.abs(Math.hypot(u, v + 2.775 * unit) - 5.9 * unit) - 1.55 * unit;
  return Math.min(ring, plate(u, v - 8.675 * unit, 7.6 * unit, 1.55 * unit, 0.15 * unit));
}
