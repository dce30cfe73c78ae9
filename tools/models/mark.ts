import { circle, type Outline, rectangle, rounded } from "./outlines";

/** Returns the maker's mark, a ring above a bar, as filled shapes on the ground around its center. */
export function markShapes(height: number): { outline: Outline; holes: Outline[] }[] {
  const unit = height / 20.45;
  const around = (radius: number): Outline =>
    circle(radius * unit, 48).map(([x, z]) => [x, z - 2.775 * unit] as const);
  const bar = rectangle(-7.6 * unit, 7.125 * unit, 7.6 * unit, 10.225 * unit);
  return [
    { outline: around(7.45), holes: [around(4.35)] },
    { outline: rounded({ spots: bar, radius: 0.3 * unit, pieces: 2 }), holes: [] },
  ];
}
