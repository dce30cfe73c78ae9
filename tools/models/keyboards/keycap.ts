import { type Face, type Mesh, type Point, pick, unit } from "../mesh";
import { smoothNormals } from "../normals";
import { cut, cuts, type Outline, rectangle, rounded } from "../outlines";
import { loft } from "../solids";
import type { PlannedKey } from "./plan";

/** Height of a cap's center, and the rise of its top for each millimeter toward the user. The far row comes first. */
const ROWS: readonly (readonly [height: number, slope: number])[] = [
  [10.3, -0.13],
  [10, -0.12],
  [9, -0.075],
  [8.5, -0.01],
  [8.7, 0.065],
  [8.9, 0.085],
];

/** Difference in width and depth between a cap's bottom and its top. */
const TAPER = [4.8, 4.2] as const;
const OVERHANG = 0.3;
/** Distance that the top is behind the center of the bottom, which makes the front steeper. */
const SET_BACK = 0.45;
const EDGE = 0.75;

export interface Cap {
  /** The top face. Its center is at x 0 and at z `center` from the center of the key. */
  readonly width: number;
  readonly depth: number;
  readonly center: number;
  readonly height: (x: number, z: number) => number;
  /** Returns the outline of the top face inside its rounded edge, moved further inward by `inset`. */
  readonly within: (inset: number) => Outline;
  readonly shape: Mesh;
  /** The same shape in two parts: the top with its rounded edge, and the skirt below it. */
  readonly parts: { readonly top: Mesh; readonly skirt: Mesh };
}

export interface CapStyle {
  /** Profile row of the farthest keys: 1 on boards without function keys. */
  readonly firstRow: number;
  readonly corner?: number;
  readonly dish?: number;
}

/** Returns a keycap around the center of its key, with its lower edge at height 0. */
export function keycap(key: PlannedKey, { firstRow, corner = 2.6, dish = 0.8 }: CapStyle): Cap {
  const [middle, slope] = ROWS[Math.min(ROWS.length - 1, key.row + firstRow)] ?? [9, 0];
  const [footWidth, footDepth] = [key.width + 2 * OVERHANG, key.depth + 2 * OVERHANG];
  const [width, depth] = [footWidth - TAPER[0], footDepth - TAPER[1]];
  const bar = key.code === "Space";
  /** The space bar curves upward along its length, and every other key curves downward from left to right. */
  const height = (x: number, z: number) => {
    const across = Math.min(1, Math.abs(x / width) * 2) ** 2;
    const along = Math.min(1, Math.abs((z + SET_BACK) / depth) * 2) ** 2;
    return middle + slope * (z + SET_BACK) + (bar ? dish * (0.2 - along) : dish * (across - 0.6));
  };

  const side = (share: number, radius: number, inset = 0): Outline => {
    const [x, z] = [(footWidth - TAPER[0] * share) / 2, (footDepth - TAPER[1] * share) / 2];
    return rounded(
      { spots: rectangle(-x, -z - SET_BACK * share, x, z - SET_BACK * share), radius, pieces: 4 },
      inset,
    );
  };
  const pieces = cuts(side(1, corner), bar ? 14 : 4.5);
  const within = (inset: number) => cut(side(1, corner, EDGE + inset), pieces);
  const top = within(0);
  /**
   * Returns a ring at a fraction of the height of the top's edge above it. `lower` is subtracted from that height
   * first.
   */
  const ring = (outline: Outline, share: number, lower = 0): Point[] =>
    cut(outline, pieces).map(([x, z], place) => {
      const [topX, topZ] = top[place] ?? [x, z];
      return [x, share * (height(topX, topZ) - lower), z];
    });
  const edge = [0, 30, 60, 90].map((degrees) => {
    const [sine, cosine] = [Math.sin((degrees * Math.PI) / 180), Math.cos((degrees * Math.PI) / 180)];
    return ring(side(1 - 0.05 * cosine, corner, EDGE * (1 - cosine)), 1, EDGE * (1 - sine));
  });
  const face = [0.6, 0.25].map((share) =>
    top.map(([x, z]): Point => {
      const [inX, inZ] = [x * share, (z + SET_BACK) * share - SET_BACK];
      return [inX, height(inX, inZ), inZ];
    }),
  );
  const shape = loft([
    ring(side(0, 1.3, 0.25), 0),
    ring(side(0.02, 1.3), 0.04),
    ring(side(0.45, 1.9), 0.5),
    ...edge,
    ...face,
  ]);
  const whole: Mesh = {
    ...domed(shape, 6 * top.length, height),
    light: shape.points.map(([, y]) => 0.34 + 0.66 * Math.min(1, Math.max(0, y / 7.4)) ** 0.8),
  };
  const skirtPoints = 4 * top.length;
  const isSkirt = (face: Face) =>
    face.every((place) => place < skirtPoints || place === shape.points.length - 2);
  return {
    width,
    depth,
    center: -SET_BACK,
    height,
    within,
    shape: whole,
    parts: { top: pick(whole, (face) => !isSkirt(face)), skirt: pick(whole, isSkirt) },
  };
}

const NEAR = 0.01;

/**
 * Shades a loft smoothly. Points from `face` on are on a cap's top and get its exact slope. An average of the few faces
 * there would show their edges.
 */
export function domed(shape: Mesh, face: number, height: Cap["height"]): Mesh {
  const lowest = shape.points.length - 2; // center of the bottom
  const normals = smoothNormals(shape).map((normal, place) => {
    if (place < face || place === lowest) return normal;
    const [x, , z] = shape.points[place] as Point;
    const slope = (dx: number, dz: number) => (height(x - dx, z - dz) - height(x + dx, z + dz)) / (2 * NEAR);
    return unit([slope(NEAR, 0), 1, slope(0, NEAR)]);
  });
  return { ...shape, normals };
}
