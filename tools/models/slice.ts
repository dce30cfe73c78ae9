import { type Face, type Point, unit } from "./mesh";
import type { ShadedMesh } from "./normals";

/** A plane at a fixed x (axis 0) or at a fixed z (axis 2). */
export type Plane = readonly [axis: 0 | 2, at: number];

/**
 * Adds points where faces cross planes, so that the light can change there. The surface looks the same as before, but
 * must not have a texture.
 */
export function sliced(mesh: ShadedMesh, planes: readonly Plane[]): ShadedMesh {
  const points = [...mesh.points];
  const normals = [...mesh.normals];
  const light = mesh.points.map((_, place) => mesh.light?.[place] ?? 1);
  /** Faces stay whole until the end, because the edges between their triangles would be cut as well. */
  let shapes: readonly (readonly number[])[] = mesh.faces;
  for (const [axis, at] of planes) {
    const away = (place: number) => (points[place] as Point)[axis] - at;
    const crossings = new Map<string, number>();
    const crossing = (one: number, other: number): number => {
      const [a, b] = [Math.min(one, other), Math.max(one, other)];
      const known = crossings.get(`${a} ${b}`);
      if (known !== undefined) return known;
      const share = away(a) / (away(a) - away(b));
      light.push((light[a] as number) * (1 - share) + (light[b] as number) * share);
      normals.push(unit(between(normals[a] as Point, normals[b] as Point, share)));
      const made = points.push(between(points[a] as Point, points[b] as Point, share)) - 1;
      crossings.set(`${a} ${b}`, made);
      return made;
    };
    shapes = shapes.flatMap((shape) => {
      const sides = [-1, 1].map((side) =>
        shape.flatMap((place, corner) => {
          const next = shape[(corner + 1) % shape.length] as number;
          const own = away(place) * side >= 0 ? [place] : [];
          return away(place) * away(next) < 0 ? [...own, crossing(place, next)] : own;
        }),
      );
      return sides.every(({ length }) => length > 2) ? sides : [shape];
    });
  }
  const faces = shapes.flatMap(([first = 0, ...rest]) =>
    rest.slice(1).map((place, at): Face => [first, rest[at] as number, place]),
  );
  return { points, normals, faces, light };
}

function between(from: Point, to: Point, share: number): Point {
  return from.map((value, axis) => value + ((to[axis] as number) - value) * share) as unknown as Point;
}
