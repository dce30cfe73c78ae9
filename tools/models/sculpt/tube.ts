/*
 * Turns a list of points into a distance function for a rod, negative inside it. A curve per axis,
 * over the distance covered so far, is sampled once into short straight pieces. Each query then
 * finds the nearest piece and subtracts the radius there.
 */
import type { Point } from "../mesh";
import { curve } from "./curve";
import type { Field } from "./field";

const PIECES = 48;

/** Returns a flexible rod through the given points. Its radius may depend on the distance along it, in millimeters. */
export function tube(points: readonly Point[], radius: (way: number) => number): Field {
  const stops = [0];
  points.slice(1).forEach((point, place) => {
    const before = points[place] as Point;
    stops.push(
      (stops[place] as number) + Math.hypot(point[0] - before[0], point[1] - before[1], point[2] - before[2]),
    );
  });
  // Sum of the straight distances between the given points, so `way` runs from 0 to this value,
  // not along the curve's own length.
  const length = stops.at(-1) as number;
  const axes = [0, 1, 2].map((axis) =>
    curve(...points.map((point, place) => [stops[place] as number, point[axis] as number] as const)),
  );
  const path = Array.from({ length: PIECES + 1 }, (_, place) =>
    axes.map((line) => line((length * place) / PIECES)),
  ) as unknown as Point[];
  const thickest = Math.max(...path.map((_, place) => radius((length * place) / PIECES)));
  const [min, max] = [Math.min, Math.max].map((most) =>
    [0, 1, 2].map((axis) => most(...path.map((point) => point[axis] as number))),
  ) as [number[], number[]];
  return (x, y, z) => {
    const outside = Math.hypot(
      ...[x, y, z].map((at, axis) => Math.max((min[axis] as number) - at, 0, at - (max[axis] as number))),
    );
    // The box holds the center line only, so the thickest radius is subtracted. Far away, this
    // estimate replaces the loop over the pieces.
    if (outside > thickest + 5) return outside - thickest;
    let [least, way] = [Number.POSITIVE_INFINITY, 0];
    for (let place = 0; place < PIECES; place++) {
      const [ax, ay, az] = path[place] as Point;
      const [bx, by, bz] = path[place + 1] as Point;
      const [dx, dy, dz] = [bx - ax, by - ay, bz - az];
      const size = dx * dx + dy * dy + dz * dz;
      const along = Math.min(1, Math.max(0, ((x - ax) * dx + (y - ay) * dy + (z - az) * dz) / size));
      const away = Math.hypot(x - ax - dx * along, y - ay - dy * along, z - az - dz * along);
      // With a length of 96, halfway along piece 12 gives 12.5 / 48 * 96 = 25.
      if (away < least) [least, way] = [away, ((place + along) / PIECES) * length];
    }
    return least - radius(way);
  };
}
