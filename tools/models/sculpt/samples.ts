import type { Point } from "../mesh";
import type { Field } from "./field";

/** A fine, even mesh on the surface of a solid, with three numbers for each point, normal and face. */
export interface Samples {
  readonly points: readonly number[];
  readonly normals: readonly number[];
  readonly corners: readonly number[];
}

/** Number of cells along the side of a block. Only blocks that contain a part of the surface are sampled. */
const SIDE = 4;
const CORNERS = SIDE + 1;

interface Block {
  /** Position in cells. */
  readonly start: Point;
  readonly values: Float32Array;
  /** Number of the point in each cell. */
  readonly numbers: Int32Array;
}

/**
 * Samples the surface of a solid in a space every `step` millimeters. Each cell that the surface crosses has one point.
 */
export function sampled(solid: Field, room: readonly [min: Point, max: Point], step: number): Samples {
  const blocks = new Map<number, Block>();
  const open: Block[] = [];
  const enter = (i: number, j: number, k: number) => {
    const name = nameOf(i, j, k);
    if (blocks.has(name)) return;
    const values = new Float32Array(CORNERS ** 3);
    let place = 0;
    for (let c = 0; c < CORNERS; c++) {
      for (let b = 0; b < CORNERS; b++) {
        for (let a = 0; a < CORNERS; a++) {
          // Avoids round numbers, where solids often have their center and their cuts.
          values[place++] =
            solid((i + a + SHIFT) * step, (j + b + SHIFT) * step, (k + c + SHIFT) * step) || Number.EPSILON;
        }
      }
    }
    const block: Block = { start: [i, j, k], values, numbers: new Int32Array(SIDE ** 3).fill(-1) };
    blocks.set(name, block);
    open.push(block);
  };
  for (const spot of spotsOn(solid, room)) {
    const [i, j, k] = spot.map((at) => Math.floor((at / step - SHIFT) / SIDE) * SIDE) as unknown as Point;
    enter(i, j, k);
  }
  for (let place = 0; place < open.length; place++) {
    const { start, values } = open[place] as Block;
    for (let axis = 0; axis < 3; axis++) {
      for (const side of [0, SIDE]) {
        if (!crosses(values, axis, side)) continue;
        const next = [...start] as [number, number, number];
        next[axis] = (next[axis] as number) + (side ? SIDE : -SIDE);
        enter(...next);
      }
    }
  }
  return joined(solid, blocks, step);
}

const SHIFT = 0.37;

function nameOf(i: number, j: number, k: number): number {
  return ((i + 4096) * 8192 + j + 4096) * 8192 + k + 4096;
}

const STRIDES = [1, CORNERS, CORNERS * CORNERS] as const;

/** Returns whether the surface crosses one face of a block. */
function crosses(values: Float32Array, axis: number, side: number): boolean {
  const [one, other] = [STRIDES[(axis + 1) % 3] as number, STRIDES[(axis + 2) % 3] as number];
  const start = side * (STRIDES[axis] as number);
  const inside = (values[start] as number) < 0;
  for (let a = 0; a < CORNERS; a++) {
    for (let b = 0; b < CORNERS; b++) {
      if ((values[start + a * one + b * other] as number) < 0 !== inside) return true;
    }
  }
  return false;
}

/** Distance between the points where the search for surfaces starts, and how far each may move to find one. */
const LOOKOUT = 4;

/** Returns a few points on each closed surface in the space. */
function spotsOn(solid: Field, [min, max]: readonly [Point, Point]): Point[] {
  const found: Point[] = [];
  for (let x = min[0]; x <= max[0]; x += LOOKOUT) {
    for (let y = min[1]; y <= max[1]; y += LOOKOUT) {
      for (let z = min[2]; z <= max[2]; z += LOOKOUT) {
        if (Math.abs(solid(x, y, z)) > 1.5 * LOOKOUT) continue;
        const [spot] = settled(solid, [x, y, z], LOOKOUT, 8);
        if (Math.abs(solid(...spot)) < 0.02) found.push(spot);
      }
    }
  }
  return found;
}

function joined(solid: Field, blocks: ReadonlyMap<number, Block>, step: number): Samples {
  const [points, normals, corners]: [number[], number[], number[]] = [[], [], []];
  for (const { start, values, numbers } of blocks.values()) {
    for (let cell = 0; cell < SIDE ** 3; cell++) {
      const [a, b, c] = [cell % SIDE, Math.floor(cell / SIDE) % SIDE, Math.floor(cell / SIDE ** 2)];
      const middle = crossing(values, a + b * CORNERS + c * CORNERS ** 2);
      if (!middle) continue;
      numbers[cell] = points.length / 3;
      const spot: Point = [
        (start[0] + a + middle[0] + SHIFT) * step,
        (start[1] + b + middle[1] + SHIFT) * step,
        (start[2] + c + middle[2] + SHIFT) * step,
      ];
      const [point, normal] = settled(solid, spot, step, 1);
      // A point outside its cell would fold the surface.
      const away = Math.hypot(point[0] - spot[0], point[1] - spot[1], point[2] - spot[2]);
      points.push(...(away < 0.9 * step ? point : spot));
      normals.push(...normal);
    }
  }
  const numberAt = (i: number, j: number, k: number): number => {
    const [a, b, c] = [i & (SIDE - 1), j & (SIDE - 1), k & (SIDE - 1)];
    return blocks.get(nameOf(i - a, j - b, k - c))?.numbers[a + b * SIDE + c * SIDE ** 2] ?? -1;
  };
  for (const { start, values } of blocks.values()) {
    for (let cell = 0; cell < SIDE ** 3; cell++) {
      const own = [cell % SIDE, Math.floor(cell / SIDE) % SIDE, Math.floor(cell / SIDE ** 2)] as const;
      const place = own[0] + own[1] * CORNERS + own[2] * CORNERS ** 2;
      const inside = (values[place] as number) < 0;
      for (let axis = 0; axis < 3; axis++) {
        if ((values[place + (STRIDES[axis] as number)] as number) < 0 === inside) continue;
        const [i, j, k] = [start[0] + own[0], start[1] + own[1], start[2] + own[2]];
        const quad = (AROUND[axis] as readonly Point[]).map(([x, y, z]) => numberAt(i - x, j - y, k - z));
        const [a, b, c, d] = (inside ? quad : quad.toReversed()) as [number, number, number, number];
        if (apart(points, a, c) < apart(points, b, d)) corners.push(a, b, c, a, c, d);
        else corners.push(a, b, d, b, c, d);
      }
    }
  }
  return { points, normals, corners };
}

/** The four cells around an edge that starts at a cell's corner, by the edge's axis, clockwise in its direction. */
const AROUND: readonly (readonly Point[])[] = [0, 1, 2].map((axis) =>
  [
    [0, 0],
    [1, 0],
    [1, 1],
    [0, 1],
  ].map(([one, other]) => {
    const cell = [0, 0, 0];
    cell[(axis + 1) % 3] = one as number;
    cell[(axis + 2) % 3] = other as number;
    return cell as unknown as Point;
  }),
);

function apart(points: readonly number[], a: number, b: number): number {
  let sum = 0;
  for (let axis = 0; axis < 3; axis++) {
    sum += ((points[a * 3 + axis] as number) - (points[b * 3 + axis] as number)) ** 2;
  }
  return sum;
}

const EDGES = [0, 1, 2].flatMap((axis) =>
  [0, 1].flatMap((one) => [0, 1].map((other) => ({ axis, one, other }))),
);

/** Returns the average of all positions where the surface crosses a cell's edges, as fractions of the cell. */
function crossing(values: Float32Array, cell: number): Point | undefined {
  let count = 0;
  const sum: [number, number, number] = [0, 0, 0];
  for (const { axis, one, other } of EDGES) {
    const [next, last] = [(axis + 1) % 3, (axis + 2) % 3];
    const start = cell + one * (STRIDES[next] as number) + other * (STRIDES[last] as number);
    const [from, to] = [values[start] as number, values[start + (STRIDES[axis] as number)] as number];
    if (from < 0 === to < 0) continue;
    count++;
    sum[axis] = (sum[axis] as number) + from / (from - to);
    sum[next] = (sum[next] as number) + one;
    sum[last] = (sum[last] as number) + other;
  }
  return count ? [sum[0] / count, sum[1] / count, sum[2] / count] : undefined;
}

const NEAR = 0.004;

/** Returns the nearest point on the surface, and the surface's direction there. */
function settled(
  solid: Field,
  start: Point,
  farthest: number,
  rounds: number,
): [point: Point, normal: Point] {
  let [x, y, z] = start;
  for (let round = 0; ; round++) {
    const a = solid(x + NEAR, y - NEAR, z - NEAR);
    const b = solid(x - NEAR, y - NEAR, z + NEAR);
    const c = solid(x - NEAR, y + NEAR, z - NEAR);
    const d = solid(x + NEAR, y + NEAR, z + NEAR);
    const [nx, ny, nz] = [a - b - c + d, -a - b + c + d, -a + b - c + d];
    const length = Math.hypot(nx, ny, nz) || 1;
    const normal: Point = [nx / length, ny / length, nz / length];
    if (round === rounds) return [[x, y, z], normal];
    const away = (a + b + c + d) / 4 / Math.max(0.3, length / (4 * NEAR));
    const move = Math.max(-farthest, Math.min(farthest, away));
    [x, y, z] = [x - normal[0] * move, y - normal[1] * move, z - normal[2] * move];
  }
}
