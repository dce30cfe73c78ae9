import type { Point } from "../mesh";
import type { Field } from "./field";

/** Rows of the table outside the requested range. They are needed for smooth values at its edges. */
const MARGIN = 2;

/**
 * Stores the distances of a slow solid in a table and returns a fast one that reads it. Values in between are smooth,
 * and details smaller than three steps become softer.
 */
export function tabulated(solid: Field, min: Point, max: Point, step: number): Field {
  const [width, height, depth] = [0, 1, 2].map((axis) => rows(min[axis] ?? 0, max[axis] ?? 0, step)) as [
    number,
    number,
    number,
  ];
  const [left, low, far] = [min[0] - MARGIN * step, min[1] - MARGIN * step, min[2] - MARGIN * step];
  const values = new Float32Array(width * height * depth);
  let place = 0;
  for (let k = 0; k < depth; k++) {
    for (let j = 0; j < height; j++) {
      for (let i = 0; i < width; i++) {
        values[place++] = solid(left + i * step, low + j * step, far + k * step);
      }
    }
  }
  const layer = width * height;
  const [across, up, along] = [new Float64Array(4), new Float64Array(4), new Float64Array(4)];
  return (x, y, z) => {
    const [u, v, w] = [(x - left) / step, (y - low) / step, (z - far) / step];
    const [i, j, k] = [within(u, width), within(v, height), within(w, depth)];
    const beyond = Math.hypot(share(u - i, across), share(v - j, up), share(w - k, along)) * step;
    let sum = 0;
    for (let plane = 0; plane < 4; plane++) {
      for (let line = 0; line < 4; line++) {
        const at = (k - 1 + plane) * layer + (j - 1 + line) * width + i - 1;
        sum += (along[plane] as number) * (up[line] as number) * row(values, at, across);
      }
    }
    // Outside the table, the solid is at least as far away as the edge of the table.
    return beyond > 0 ? Math.max(sum, beyond) : sum;
  };
}

function rows(from: number, to: number, step: number): number {
  return Math.ceil((to - from) / step) + 1 + 2 * MARGIN;
}

function within(at: number, count: number): number {
  return Math.min(count - 3, Math.max(1, Math.floor(at)));
}

function row(values: Float32Array, at: number, shares: Float64Array): number {
  return (
    (shares[0] as number) * (values[at] as number) +
    (shares[1] as number) * (values[at + 1] as number) +
    (shares[2] as number) * (values[at + 2] as number) +
    (shares[3] as number) * (values[at + 3] as number)
  );
}

/**
 * Calculates the weights of four rows for a position between the middle two. Returns how far the position is outside
 * them.
 */
function share(place: number, shares: Float64Array): number {
  const t = Math.min(1, Math.max(0, place));
  const rest = 1 - t;
  shares[0] = (rest * rest * rest) / 6;
  shares[1] = (3 * t * t * t - 6 * t * t + 4) / 6;
  shares[2] = (3 * rest * rest * rest - 6 * rest * rest + 4) / 6;
  shares[3] = (t * t * t) / 6;
  return place - t;
}
