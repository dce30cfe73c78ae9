import type { Mesh as ModelMesh } from "@gltf-transform/core";
import { POSITION_BITS } from "./gltf";
import { cross, dot, type Face, minus, type Point } from "./mesh";

/**
 * Returns faults of a mesh's surface. Only front faces are drawn, so a hole or a surface that is inside out looks like
 * a gap.
 */
export function solidFaults(mesh: ModelMesh | null): string[] {
  const { points, faces } = welded(mesh);
  const edges = new Map<string, number>();
  for (const [a, b, c] of faces) {
    for (const [from, to] of [
      [a, b],
      [b, c],
      [c, a],
    ] as const) {
      if (from === to) continue; // compression has moved both ends to the same position
      const name = from < to ? `${from} ${to}` : `${to} ${from}`;
      edges.set(name, (edges.get(name) ?? 0) + (from < to ? 1 : -1));
    }
  }
  const open = [...edges.values()].filter((balance) => balance !== 0).length;
  const turned = volumes(points, faces).filter((volume) => volume < 0).length;
  return [
    ...(open ? [`isn't closed: ${open} edges have one side`] : []),
    ...(turned ? [`is inside out in ${turned} places`] : []),
  ];
}

/**
 * Returns all surfaces of a mesh as one. Compression rounds each surface separately, so points that were the same may
 * now be two steps apart.
 */
function welded(mesh: ModelMesh | null): { points: Point[]; faces: Face[] } {
  const surfaces = (mesh?.listPrimitives() ?? []).map((primitive) => {
    const positions = primitive.getAttribute("POSITION");
    return {
      spots: Array.from({ length: positions?.getCount() ?? 0 }, (_, place) =>
        positions?.getElement(place, []),
      ),
      corners: [...(primitive.getIndices()?.getArray() ?? [])],
    };
  });
  const extent = Math.max(
    ...surfaces.flatMap(({ spots }) => spots.flat()).map((value) => Math.abs(value ?? 0)),
  );
  const step = (4 * extent) / 2 ** POSITION_BITS;
  const points: Point[] = [];
  const cells = new Map<string, number>();
  const numbers = new Map<string, number>();
  const numberOf = (point: Point): number => {
    const name = point.join(" ");
    const number = numbers.get(name) ?? nearest(point);
    numbers.set(name, number);
    return number;
  };
  const nearest = (point: Point): number => {
    const cell = point.map((value) => Math.round(value / step)) as unknown as Point;
    for (const [x, y, z] of AROUND) {
      const known = cells.get(`${cell[0] + x} ${cell[1] + y} ${cell[2] + z}`);
      if (known !== undefined && Math.hypot(...minus(points[known] ?? point, point)) < step) return known;
    }
    const number = points.push(point) - 1;
    cells.set(cell.join(" "), number);
    return number;
  };
  const faces = surfaces.flatMap(({ spots, corners }) => {
    const own = spots.map((spot) => numberOf(spot as unknown as Point));
    return Array.from(
      { length: corners.length / 3 },
      (_, face) => [0, 1, 2].map((corner) => own[corners[face * 3 + corner] ?? 0]) as unknown as Face,
    );
  });
  return { points, faces };
}

const AROUND: readonly Point[] = [0, -1, 1].flatMap((x) =>
  [0, -1, 1].flatMap((y) => [0, -1, 1].map((z): Point => [x, y, z])),
);

/** Returns the signed volume of every connected part. It is negative if the faces point inward. */
function volumes(points: readonly Point[], faces: readonly Face[]): number[] {
  const parents = points.map((_, place) => place);
  const first = (place: number): number => {
    let at = place;
    while (parents[at] !== at) at = parents[at] = parents[parents[at] ?? at] ?? at;
    return at;
  };
  for (const [a, b, c] of faces) {
    parents[first(b)] = first(a);
    parents[first(c)] = first(a);
  }
  const sums = new Map<number, number>();
  for (const face of faces) {
    const [a, b, c] = face.map((place) => points[place]) as unknown as [Point, Point, Point];
    sums.set(first(face[0]), (sums.get(first(face[0])) ?? 0) + dot(a, cross(b, c)) / 6);
  }
  return [...sums.values()];
}
