import { BufferAttribute, BufferGeometry, DoubleSide, Ray, Vector3 } from "three";
import { MeshBVH, SAH } from "three-mesh-bvh";
import type { Part } from "../gltf";
import type { Face, Mesh, Place, Point } from "../mesh";
import { shaded } from "../normals";
import { withoutSlivers } from "./slivers";

/** Distance in millimeters up to which a part darkens others. */
const REACH = 14;
const RAYS = 40;
/** Number of rays to try first. They are enough for most points, which either see only the sky or are hidden inside. */
const FIRST_RAYS = 12;
/**
 * Number of blocked rays up to which a point counts as fully lit. Otherwise rays along the surface would cause specks.
 */
const FULL = 1.1;
const CLEARANCE = 0.08;
const DARKEST = 0.03;
/** Difference in light between an edge's center and the average of its ends above which the edge is divided. */
const BEND = 0.06;
const SHORTEST = 0.35;
/** Longest edge between a visible and a hidden point. */
const HIDDEN = 1.5;
const ROUNDS = 9;
/** Longer edges are divided first, because light on long, thin faces looks like streaks. */
const LONGEST = 7;

type Light = (point: Point, normal: Point) => number;

/**
 * Calculates how much daylight reaches every point between the parts, because the viewers don't draw shadows. Parts in
 * `flat` are too thin to cast one.
 */
export function baked(parts: readonly Part[], flat: readonly string[] = []): Part[] {
  const solid = new MeshBVH(geometry(parts.filter(({ name }) => !flat.includes(name))), { strategy: SAH });
  const dim = (part: Part, at: Point): Part => {
    const place = moved(part, at);
    const light: Light = ([x, y, z], normal) =>
      daylight(solid, [x + place[0], y + place[1], z + place[2]], normal);
    return {
      ...part,
      ...(part.meshes && { meshes: part.meshes.map(([surface, mesh]) => [surface, dimmed(mesh, light)]) }),
      ...(part.parts && { parts: part.parts.map((inner) => dim(inner, place)) }),
    };
  };
  return parts.map((part) => dim(part, [0, 0, 0]));
}

const ray = new Ray();
const [straight, side, up] = [new Vector3(), new Vector3(), new Vector3()];

function daylight(solid: MeshBVH, [x, y, z]: Point, normal: Point): number {
  straight.set(...normal);
  side.set(1, 0, 0);
  if (Math.abs(straight.x) > 0.7) side.set(0, 1, 0);
  side.cross(straight).normalize();
  up.crossVectors(straight, side);
  ray.origin.set(x, y, z).addScaledVector(straight, CLEARANCE);
  let dark = 0;
  for (let count = 0; count < RAYS; count++) {
    if (count === FIRST_RAYS && dark === 0) return 1;
    if (count === FIRST_RAYS && dark > FIRST_RAYS - 0.2) return DARKEST;
    const [a, b, c] = DIRECTIONS[count] as Point;
    ray.direction.set(0, 0, 0).addScaledVector(side, a).addScaledVector(up, b).addScaledVector(straight, c);
    const hit = solid.raycastFirst(ray, DoubleSide, 0, REACH);
    if (hit) dark += 1 - (hit.distance / REACH) ** 2;
  }
  return Math.min(1, Math.max(DARKEST, (1 - dark / RAYS) * FULL));
}

/** Directions in the half of the sky that a surface faces. Most are steep, because light from there has more effect. */
const DIRECTIONS = Array.from({ length: RAYS }, (_, count): Point => {
  const place = (count * 7) % RAYS; // spreads the first few over the whole half too
  const away = Math.sqrt((place + 0.5) / RAYS);
  const around = place * Math.PI * (3 - Math.sqrt(5));
  return [away * Math.cos(around), away * Math.sin(around), Math.sqrt(1 - away * away)];
});

function dimmed(shape: Mesh, light: Light): Mesh {
  const { points, normals, faces, places } = shaded(shape);
  const mesh = { points, normals, faces, ...(places && { places }) };
  const first = points.map((point, place) => light(point, normals[place] as Point));
  // Other meshes have several points at one position, so dividing an edge between them would open a gap.
  return shape.normals ? refined({ ...mesh, light: first }, light) : { ...mesh, light: first };
}

type LitMesh = Mesh & Required<Pick<Mesh, "light" | "normals">>;

/** Adds points where the light doesn't change evenly from one end of an edge to the other. */
function refined(mesh: LitMesh, light: Light): LitMesh {
  const points = [...mesh.points];
  const normals = [...mesh.normals];
  const shades = [...mesh.light];
  const places = mesh.places && [...mesh.places];
  let faces: readonly Face[] = withoutSlivers(mesh);
  const even = new Set<string>();
  for (let round = 0; round < ROUNDS; round++) {
    const middles = new Map<string, number>();
    for (const face of faces) {
      for (let corner = 0; corner < 3; corner++) {
        const [a, b] = [face[corner] as number, face[(corner + 1) % 3] as number];
        const name = a < b ? `${a} ${b}` : `${b} ${a}`;
        if (even.has(name) || middles.has(name)) continue;
        const [from, to] = [points[a] as Point, points[b] as Point];
        const length = Math.hypot(from[0] - to[0], from[1] - to[1], from[2] - to[2]);
        const mean = ((shades[a] as number) + (shades[b] as number)) / 2;
        // Shadows come from parts nearby, so there can't be any between two fully lit points that are close together.
        if (mean <= DARKEST || (mean === 1 && length < LONGEST)) continue;
        const [point, normal] = [half(from, to), turn(normals[a] as Point, normals[b] as Point)];
        const hidden = Math.min(shades[a] as number, shades[b] as number) <= DARKEST;
        const shade = length < (hidden ? HIDDEN : 2 * SHORTEST) ? mean : light(point, normal);
        if (length < LONGEST && Math.abs(shade - mean) < BEND) {
          even.add(name);
          continue;
        }
        middles.set(name, points.push(point) - 1);
        normals.push(normal);
        shades.push(shade);
        places?.push(between(places[a] as Place, places[b] as Place));
      }
    }
    if (!middles.size) break;
    faces = faces.flatMap((face) => divided(face, middles));
  }
  return {
    ...mesh,
    points,
    normals,
    faces: withoutSlivers({ points, normals, faces }),
    light: shades,
    ...(places && { places }),
  };
}

function divided(face: Face, middles: ReadonlyMap<string, number>): Face[] {
  const [ab, bc, ca] = [0, 1, 2].map((corner) => {
    const [a, b] = [face[corner] as number, face[(corner + 1) % 3] as number];
    return middles.get(a < b ? `${a} ${b}` : `${b} ${a}`);
  });
  const [a, b, c] = face;
  if (ab !== undefined && bc !== undefined && ca !== undefined) {
    return [
      [a, ab, ca],
      [ab, b, bc],
      [ca, bc, c],
      [ab, bc, ca],
    ];
  }
  // Turns the face so that its first edge is divided and, if there are two, its last one isn't.
  if (ab === undefined) return bc === undefined && ca === undefined ? [face] : divided([b, c, a], middles);
  if (ca !== undefined) return divided([c, a, b], middles);
  return bc === undefined
    ? [
        [a, ab, c],
        [ab, b, c],
      ]
    : [
        [a, ab, c],
        [ab, b, bc],
        [ab, bc, c],
      ];
}

function half(a: Point, b: Point): Point {
  return [(a[0] + b[0]) / 2, (a[1] + b[1]) / 2, (a[2] + b[2]) / 2];
}

function between(a: Place, b: Place): Place {
  return [(a[0] + b[0]) / 2, (a[1] + b[1]) / 2];
}

function turn(a: Point, b: Point): Point {
  const sum = half(a, b);
  const length = Math.hypot(...sum) || 1;
  return [sum[0] / length, sum[1] / length, sum[2] / length];
}

function geometry(parts: readonly Part[]): BufferGeometry {
  const [points, corners]: [number[], number[]] = [[], []];
  const add = (part: Part, at: Point) => {
    const place = moved(part, at);
    for (const [, mesh] of part.meshes ?? []) {
      const start = points.length / 3;
      for (const [x, y, z] of mesh.points) points.push(x + place[0], y + place[1], z + place[2]);
      for (const [a, b, c] of mesh.faces) corners.push(a + start, b + start, c + start);
    }
    for (const inner of part.parts ?? []) add(inner, place);
  };
  for (const part of parts) add(part, [0, 0, 0]);
  return new BufferGeometry()
    .setAttribute("position", new BufferAttribute(new Float32Array(points), 3))
    .setIndex(new BufferAttribute(new Uint32Array(corners), 1));
}

function moved({ at = [0, 0, 0] }: Part, [x, y, z]: Point): Point {
  return [x + at[0], y + at[1], z + at[2]];
}
