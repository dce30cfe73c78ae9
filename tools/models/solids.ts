import { ShapeUtils, Vector2 } from "three";
import type { Face, Mesh, Point } from "./mesh";
import type { Outline } from "./outlines";

/** An outline at one height, or at a height that follows the place. */
export function ring(outline: Outline, height: number | ((x: number, z: number) => number)): Point[] {
  return outline.map(([x, z]) => [x, typeof height === "number" ? height : height(x, z), z]);
}

/**
 * A skin over rings of the same number of points, counterclockwise seen from above, from the lowest to the highest.
 * `"closed"` fills the first and last ring with a fan, `"loop"` joins the last ring to the first, as a frame's
 * surface runs: up its outside, over, down its inside and back.
 */
export function loft(rings: readonly (readonly Point[])[], end: "closed" | "loop" = "closed"): Mesh {
  const count = rings[0]?.length ?? 0;
  if (rings.some((points) => points.length !== count)) throw new Error("The rings of a loft differ in size.");
  const points = rings.flat();
  const faces: Face[] = [];
  const steps = end === "loop" ? rings.length : rings.length - 1;
  for (let level = 0; level < steps; level++) {
    const [low, high] = [level * count, ((level + 1) % rings.length) * count];
    for (let place = 0; place < count; place++) {
      const next = (place + 1) % count;
      faces.push([low + place, low + next, high + next], [low + place, high + next, high + place]);
    }
  }
  if (end === "closed") {
    const top = (rings.length - 1) * count;
    const [lowest, highest] = [
      points.push(middle(rings[0] ?? [])) - 1,
      points.push(middle(rings.at(-1) ?? [])) - 1,
    ];
    for (let place = 0; place < count; place++) {
      const next = (place + 1) % count;
      faces.push([lowest, next, place], [highest, top + place, top + next]);
    }
  }
  return { points, faces };
}

/** A solid turned around the y axis from its outline, [radius, height] from the lowest to the highest point. */
export function turned(profile: readonly (readonly [radius: number, height: number])[], pieces = 32): Mesh {
  return loft(
    profile.map(([radius, height]) =>
      Array.from({ length: pieces }, (_, step): Point => {
        const angle = (-2 * Math.PI * step) / pieces;
        return [radius * Math.cos(angle), height, radius * Math.sin(angle)];
      }),
    ),
  );
}

/** A slab between two heights with the given outline, which may have holes and need not be convex. */
export function slab(
  outline: Outline,
  holes: readonly Outline[],
  bottom: (x: number, z: number) => number,
  top: (x: number, z: number) => number,
): Mesh {
  const lines = [upward(outline, true), ...holes.map((hole) => upward(hole, false))];
  const flat = lines.flat();
  const filled = ShapeUtils.triangulateShape(
    (lines[0] ?? []).map(([x, z]) => new Vector2(x, -z)),
    lines.slice(1).map((line) => line.map(([x, z]) => new Vector2(x, -z))),
  ) as [number, number, number][];
  const faces: Face[] = filled.flatMap((corners): Face[] => {
    const [a, b, c] = facesUp(corners, flat) ? corners : (corners.toReversed() as typeof corners);
    return [
      [a, b, c],
      [a + flat.length, c + flat.length, b + flat.length],
    ];
  });
  let start = 0;
  for (const line of lines) {
    line.forEach((_, place) => {
      const [here, next] = [start + place, start + ((place + 1) % line.length)];
      faces.push([here, here + flat.length, next + flat.length], [here, next + flat.length, next]);
    });
    start += line.length;
  }
  return {
    points: [
      ...flat.map(([x, z]): Point => [x, top(x, z), z]),
      ...flat.map(([x, z]): Point => [x, bottom(x, z), z]),
    ],
    faces,
  };
}

function facesUp(corners: readonly number[], flat: Outline): boolean {
  return ShapeUtils.area(corners.map((place) => new Vector2(flat[place]?.[0], -(flat[place]?.[1] ?? 0)))) > 0;
}

/** The outline turning counterclockwise seen from above, or the other way round. */
function upward(outline: Outline, counterclockwise: boolean): Outline {
  const area = ShapeUtils.area(outline.map(([x, z]) => new Vector2(x, -z)));
  return area > 0 === counterclockwise ? outline : outline.toReversed();
}

function middle(points: readonly Point[]): Point {
  const sum = points.reduce((total, point) => total.map((value, axis) => value + (point[axis] ?? 0)), [
    0, 0, 0,
  ] as number[]);
  return sum.map((value) => value / points.length) as unknown as Point;
}
