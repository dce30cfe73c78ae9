import { cross, type Face, minus, type Point } from "../mesh";

/** A face so thin may turn over when a file rounds its corners, and then the dark inside shines through. */
const THIN = 0.03;
const ROUNDS = 4;

/** Turns the long edge of every sliver, so that it shares its neighbour's room. */
export function withoutSlivers(points: readonly Point[], faces: readonly Face[]): Face[] {
  const result = [...faces];
  const owners = new Map<string, number>();
  const own = (face: Face, place: number) => {
    result[place] = face;
    for (let corner = 0; corner < 3; corner++) {
      owners.set(`${face[corner]} ${face[(corner + 1) % 3]}`, place);
    }
  };
  faces.forEach(own);
  for (let round = 0; round < ROUNDS; round++) {
    let turned = 0;
    result.forEach((face, place) => {
      const [a, b, c] = longestFirst(points, face);
      const height = heightOf(points, [a, b, c]);
      const other = owners.get(`${b} ${a}`);
      if (height > THIN || other === undefined) return;
      const d = (result[other] as Face).find((corner) => corner !== a && corner !== b) as number;
      if (owners.has(`${c} ${d}`) || owners.has(`${d} ${c}`)) return;
      const [left, right]: [Face, Face] = [
        [a, d, c],
        [d, b, c],
      ];
      if (Math.min(heightOf(points, left), heightOf(points, right)) <= height) return;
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

function longestFirst(points: readonly Point[], [a, b, c]: Face): Face {
  const [ab, bc, ca] = [length(points, a, b), length(points, b, c), length(points, c, a)];
  if (ab >= bc && ab >= ca) return [a, b, c];
  return bc >= ca ? [b, c, a] : [c, a, b];
}

function length(points: readonly Point[], from: number, to: number): number {
  return Math.hypot(...minus(points[to] as Point, points[from] as Point));
}

/** Above the longest edge. */
function heightOf(points: readonly Point[], face: Face): number {
  const [a, b, c] = longestFirst(points, face);
  const [from, to, tip] = [a, b, c].map((place) => points[place]) as [Point, Point, Point];
  return Math.hypot(...cross(minus(to, from), minus(tip, from))) / (length(points, a, b) || 1);
}
