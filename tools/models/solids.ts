import { ShapeUtils, Vector2 } from "three";
import type { Face, Mesh, Point } from "./mesh";
import { counterclockwise, type Outline } from "./outlines";

type Height = number | ((x: number, z: number) => number);
type Rings = readonly (readonly Point[])[];

/** Returns an outline at a fixed height, or at a height that depends on the position. */
export function ring(outline: Outline, height: Height): Point[] {
  return outline.map(([x, z]) => [x, typeof height === "number" ? height : height(x, z), z]);
}

/**
 * Returns a surface over rings with the same number of points, counterclockwise as seen from above, from the lowest to
 * the highest. `"closed"` fills the first and the last ring. `"loop"` joins the last ring to the first, as for a frame:
 * up its outside, over the top, down its inside and back. `"open"` leaves both ends open.
 */
export function loft(rings: Rings, end: "closed" | "loop" | "open" = "closed"): Mesh {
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

/**
 * Returns a solid that is made by turning an outline around the y axis. The outline is [radius, height] from the lowest
 * to the highest point.
 */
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

/** Returns a slab between two heights with the given outline, which may have holes and needn't be convex. */
export function slab(outline: Outline, holes: readonly Outline[], bottom: Height, top: Height): Mesh {
  const [outside, ...inside] = [outline, ...holes]
    .map(counterclockwise)
    .map((line) => [ring(line, bottom), ring(line, top)]);
  return pierced(outside ?? [], inside);
}

/**
 * Returns a solid between a lower and an upper face, with holes through it. Its outside and the inside of each hole are
 * rings from the lowest to the highest, counterclockwise as seen from above.
 */
export function pierced(outside: Rings, holes: readonly Rings[]): Mesh {
  const points: Point[] = [];
  const faces: Face[] = [];
  const ends = [outside, ...holes].map((rings, number) => {
    const wall = loft(rings, "open");
    const start = points.length;
    points.push(...wall.points);
    const turned = wall.faces.map(([a, b, c]): Face => [a + start, b + start, c + start]);
    faces.push(...(number ? turned.map(([a, b, c]): Face => [a, c, b]) : turned));
    const count = rings[0]?.length ?? 0;
    const level = (first: number) => Array.from({ length: count }, (_, place) => first + place);
    return { lowest: level(start), highest: level(points.length - count) };
  });
  const filled = (lines: readonly (readonly number[])[], up: boolean) => {
    for (const face of flatFaces(points, lines)) faces.push(up ? face : [face[0], face[2], face[1]]);
  };
  filled(
    ends.map(({ highest }) => highest),
    true,
  );
  filled(
    ends.map(({ lowest }) => lowest),
    false,
  );
  return { points, faces };
}

const BEND = 1e-6;

/** Fills an outline and its holes, given by the numbers of their points, with faces that point up. */
function flatFaces(points: readonly Point[], lines: readonly (readonly number[])[]): Face[] {
  const spots = lines.map((line) =>
    line.map((place) => {
      const [x = 0, , z = 0] = points[place] ?? [];
      // Bends the plane slightly. The triangulation leaves out points that are exactly on a line, which would open a
      // gap.
      return new Vector2(x + BEND * z * z, BEND * x * x - z);
    }),
  );
  const places = lines.flat();
  const flat = spots.flat();
  return ShapeUtils.triangulateShape(spots[0] ?? [], spots.slice(1)).map((corners) => {
    const up = ShapeUtils.area(corners.map((corner) => flat[corner] as Vector2)) > 0;
    return (up ? corners : corners.toReversed()).map((corner) => places[corner] ?? 0) as unknown as Face;
  });
}

function middle(points: readonly Point[]): Point {
  const sum = points.reduce((total, point) => total.map((value, axis) => value + (point[axis] ?? 0)), [
    0, 0, 0,
  ] as number[]);
  return sum.map((value) => value / points.length) as unknown as Point;
}

/**
 * Returns a band or rod along a path. Its cross-section is [across, z]. If the path goes up, `across` points to the
 * right. The path must stay in a plane with constant z.
 */
export function swept(path: readonly Point[], section: Outline): Mesh {
  return loft(
    path.map(([x, y, z], place) => {
      const [beforeX, beforeY] = path[Math.max(0, place - 1)] ?? [x, y];
      const [afterX, afterY] = path[Math.min(path.length - 1, place + 1)] ?? [x, y];
      const length = Math.hypot(afterX - beforeX, afterY - beforeY) || 1;
      const [rightX, rightY] = [(afterY - beforeY) / length, (beforeX - afterX) / length];
      return section.map(([across, along]): Point => [x + across * rightX, y + across * rightY, z + along]);
    }),
  );
}
