import { cross, dot, type Face, type Mesh, minus, type Point } from "../mesh";

/**
 * Height of a face below which it may turn over when a file rounds its corners. The dark inside would then be visible.
 */
const THIN = 0.03;
const ROUNDS = 16;
/** Normals that differ by less than this (about one degree) belong to a flat surface. */
const FLAT = 0.99985;

/**
 * Removes very thin faces by replacing their long edge with the other diagonal of the two faces that share it. On flat
 * surfaces, where that isn't visible, it also makes faces as compact as possible.
 */
export function withoutSlivers({
  points,
  normals,
  faces,
}: Pick<Mesh, "points" | "normals" | "faces">): Face[] {
  const result = [...faces];
  const owners = new Map<string, number>();
  const own = (face: Face, place: number) => {
    result[place] = face;
    for (let corner = 0; corner < 3; corner++) {
      owners.set(`${face[corner]} ${face[(corner + 1) % 3]}`, place);
    }
  };
  const isFlat = (first: number, ...others: readonly number[]) =>
    normals && others.every((place) => dot(normals[first] as Point, normals[place] as Point) > FLAT);
  faces.forEach(own);
  for (let round = 0; round < ROUNDS; round++) {
    let turned = 0;
    result.forEach((face, place) => {
      const [a, b, c] = longestFirst(points, face);
      const other = owners.get(`${b} ${a}`);
      if (other === undefined) return;
      const d = result[other]?.find((corner) => corner !== a && corner !== b);
      if (d === undefined || owners.has(`${c} ${d}`) || owners.has(`${d} ${c}`)) return;
      const [left, right]: [Face, Face] = [
        [a, d, c],
        [d, b, c],
      ];
      const height = heightOf(points, face);
      const isBetter = isFlat(a, b, c, d)
        ? angle(points, a, c, b) + angle(points, a, d, b) > Math.PI + 0.001
        : height < THIN && Math.min(heightOf(points, left), heightOf(points, right)) > height;
      if (!isBetter) return;
      owners.delete(`${a} ${b}`);
      owners.delete(`${b} ${a}`);
      own(left, place);
      own(right, other);
      turned++;
    });
    if (!turned) break;
  }
  return result;
}

/** Returns the angle at the second of three points. */
function angle(points: readonly Point[], from: number, at: number, to: number): number {
  const [one, other] = [from, to].map((place) => minus(points[place] as Point, points[at] as Point)) as [
    Point,
    Point,
  ];
  return Math.atan2(Math.hypot(...cross(one, other)), dot(one, other));
}

function longestFirst(points: readonly Point[], [a, b, c]: Face): Face {
  const [ab, bc, ca] = [length(points, a, b), length(points, b, c), length(points, c, a)];
  if (ab >= bc && ab >= ca) return [a, b, c];
  return bc >= ca ? [b, c, a] : [c, a, b];
}

function length(points: readonly Point[], from: number, to: number): number {
  return Math.hypot(...minus(points[to] as Point, points[from] as Point));
}

/** Returns the height of a face above its longest edge. */
function heightOf(points: readonly Point[], face: Face): number {
  const [a, b, c] = longestFirst(points, face);
  const [from, to, tip] = [a, b, c].map((place) => points[place]) as [Point, Point, Point];
  return Math.hypot(...cross(minus(to, from), minus(tip, from))) / (length(points, a, b) || 1);
}
