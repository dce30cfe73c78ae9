/*
 * Computes the directions that light a mesh. `smoothNormals` gives each point one normal, while
 * `shaded` may split a point. `shaded` works in two passes: it first collects the faces that meet
 * at each position, then blends a normal for each corner of each face. The first pass must be
 * complete before the second, since a blend needs all neighbors.
 */
import { cross, dot, type Face, type Mesh, minus, type Place, type Point, plus, unit } from "./mesh";

/** A mesh in the form that graphics cards need: points on a sharp edge are repeated for each side. */
export interface ShadedMesh {
  /**
   * `normals`, `places` and `light` have one entry for each point, in the same order. `faces`
   * refers to these points and not to those of the original mesh.
   */
  readonly points: readonly Point[];
  readonly normals: readonly Point[];
  readonly faces: readonly Face[];
  readonly places?: readonly Place[];
  readonly light?: readonly number[];
}

/** Returns one normal for each point, smooth across every edge. Large faces have more weight. */
export function smoothNormals({ points, faces }: Pick<Mesh, "points" | "faces">): Point[] {
  const sums = points.map((): Point => [0, 0, 0]);
  for (const face of faces) {
    const [a, b, c] = face.map((place) => points[place]) as unknown as [Point, Point, Point];
    // The cross product is twice as long as the face's area, so adding it without `unit` gives
    // large faces their weight.
    const span = cross(minus(b, a), minus(c, a));
    for (const place of face) sums[place] = plus(sums[place] as Point, span);
  }
  return sums.map(unit);
}

interface Corner {
  readonly face: Point;
  readonly weight: number;
}

/** Adds normals that are smooth across blunt edges and separate at sharp ones. */
export function shaded(mesh: Mesh): ShadedMesh {
  if (mesh.normals) return { ...mesh, normals: mesh.normals };
  // Compared with dot products, which shrink as the angle grows. The default of 40 degrees gives
  // about 0.77: faces 30 degrees apart (0.87) are blended, those at a right angle (0) aren't.
  const limit = Math.cos(((mesh.crease ?? 40) * Math.PI) / 180);
  // Points with the same rounded position count as one spot even if their numbers differ, so no
  // seam shows between them: 1.00001 and 1.00003 both become 10000.
  const spots = mesh.points.map((point) => point.map((value) => Math.round(value * 1e4)).join());
  // A face with two corners on one spot has no area and no usable direction.
  const faces = mesh.faces.filter(([a, b, c]) => new Set([spots[a], spots[b], spots[c]]).size === 3);
  const around = new Map<string, Corner[]>();
  const facing = faces.map((face) => {
    const [a, b, c] = face.map((place) => mesh.points[place] as Point) as [Point, Point, Point];
    const span = cross(minus(b, a), minus(c, a));
    const normal = unit(span);
    // Large faces have more weight, so that a plane stays flat up to its rounded edge.
    const size = Math.hypot(...span);
    for (const [place, at, next, last] of [
      [0, a, b, c],
      [1, b, c, a],
      [2, c, a, b],
    ] as const) {
      const spot = spots[face[place]] ?? "";
      const cosine = dot(unit(minus(next, at)), unit(minus(last, at)));
      // Rounding errors can push the cosine slightly past 1, where `acos` returns NaN and would
      // spoil the whole sum.
      const corner = { face: normal, weight: size * Math.acos(Math.min(1, Math.max(-1, cosine))) };
      around.set(spot, [...(around.get(spot) ?? []), corner]);
    }
    return normal;
  });

  const points: Point[] = [];
  const normals: Point[] = [];
  const origins: number[] = [];
  const known = new Map<string, number>();
  const shadedFaces = faces.map(
    (face, number) =>
      face.map((place) => {
        const own = facing[number] as Point;
        const normal = blend(own, around.get(spots[place] ?? "") ?? [], limit);
        // Corners share a point only if both the original point and the rounded normal match.
        // Points at one spot with different texture places therefore stay separate.
        const name = `${place}:${normal.map((value) => Math.round(value * 2000)).join()}`;
        let found = known.get(name);
        if (found === undefined) {
          found = points.push(mesh.points[place] as Point) - 1;
          normals.push(normal);
          origins.push(place);
          known.set(name, found);
        }
        return found;
      }) as unknown as Face,
  );
  return {
    points,
    normals,
    faces: shadedFaces,
    ...(mesh.places && { places: origins.map((place) => mesh.places?.[place] ?? [0, 0]) }),
    ...(mesh.light && { light: origins.map((place) => mesh.light?.[place] ?? 1) }),
  };
}

function blend(own: Point, corners: readonly Corner[], limit: number): Point {
  let sum: Point = [0, 0, 0];
  for (const { face, weight } of corners) {
    // Neighbors are compared with the corner's own face, so two faces at one spot can blend
    // different sets.
    if (dot(face, own) < limit) continue;
    sum = [sum[0] + face[0] * weight, sum[1] + face[1] * weight, sum[2] + face[2] * weight];
  }
  return unit(sum);
}
