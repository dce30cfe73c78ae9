import type { Point } from "../mesh";
import type { Field } from "./field";

/**
 * A solid that is costly to work out, read from a table of its distances. Between them it runs smoothly, bends
 * included, and details smaller than three steps soften.
 */
export function tabulated(solid: Field, min: Point, max: Point, step: number): Field {
  const margin = 2;
  const [width, height, depth] = [0, 1, 2].map(
    (axis) => Math.ceil(((max[axis] ?? 0) - (min[axis] ?? 0)) / step) + 1 + 2 * margin,
  ) as [number, number, number];
  const [left, low, far] = [min[0] - margin * step, min[1] - margin * step, min[2] - margin * step];
  const values = new Float32Array(width * height * depth);
  let place = 0;
  for (let k = 0; k < depth; k++) {
    for (let j = 0; j < height; j++) {
      for (let i = 0; i < width; i++) {
        values[place++] = solid(left + i * step, low + j * step, far + k * step);
      }
    }
  }
  const [row, layer] = [width, width * height];
  const [last, top, near] = [width - 3, height - 3, depth - 3];
  return (x, y, z) => {
    const [u, v, w] = [(x - left) / step, (y - low) / step, (z - far) / step];
    const [i, j, k] = [within(u, last), within(v, top), within(w, near)];
    const [a, b, c] = [
      Math.min(1, Math.max(0, u - i)),
      Math.min(1, Math.max(0, v - j)),
      Math.min(1, Math.max(0, w - k)),
    ];
    const [a0, a3] = [((1 - a) * (1 - a) * (1 - a)) / 6, (a * a * a) / 6];
    const a1 = (3 * a * a * a - 6 * a * a + 4) / 6;
    const a2 = 1 - a0 - a1 - a3;
    const [b0, b3] = [((1 - b) * (1 - b) * (1 - b)) / 6, (b * b * b) / 6];
    const b1 = (3 * b * b * b - 6 * b * b + 4) / 6;
    const b2 = 1 - b0 - b1 - b3;
    const [c0, c3] = [((1 - c) * (1 - c) * (1 - c)) / 6, (c * c * c) / 6];
    const c1 = (3 * c * c * c - 6 * c * c + 4) / 6;
    const c2 = 1 - c0 - c1 - c3;
    const [bs, cs] = [
      [b0, b1, b2, b3],
      [c0, c1, c2, c3],
    ] as const;
    let sum = 0;
    for (let plane = 0; plane < 4; plane++) {
      for (let line = 0; line < 4; line++) {
        const at = (k - 1 + plane) * layer + (j - 1 + line) * row + i - 1;
        sum +=
          (cs[plane] as number) *
          (bs[line] as number) *
          (a0 * (values[at] as number) +
            a1 * (values[at + 1] as number) +
            a2 * (values[at + 2] as number) +
            a3 * (values[at + 3] as number));
      }
    }
    // Beyond the table the solid is at least as far away as the table's edge.
    const beyond = Math.hypot(u - i - a, v - j - b, w - k - c) * step;
    return beyond > 0 ? Math.max(sum, beyond) : sum;
  };
}

function within(at: number, last: number): number {
  return Math.min(last, Math.max(1, Math.floor(at)));
}
