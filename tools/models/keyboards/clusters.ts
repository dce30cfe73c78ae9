/*
 * Merges keys that lie close together into groups and traces the border of each group. The grown
 * key boxes cut the plane into a grid of cells, and a cell is filled if a box covers its middle.
 * Borders between filled and empty cells become directed edges, which are then chained into closed
 * loops and stripped of points on straight lines.
 */
import type { Outline } from "../outlines";
import type { PlannedKey } from "./plan";

type Spot = readonly [x: number, z: number];

/** Returns the outlines of key groups, `space` away from their keys. */
export function clusters(keys: readonly PlannedKey[], space: number): Outline[] {
  // Keys merge when the gap between them is at most twice `space`: with a `space` of 1, a gap of
  // 1.5 closes and a gap of 3 stays open.
  const boxes = keys.map(({ left, far, width, depth }) => ({
    left: left - space,
    right: left + width + space,
    far: far - space,
    near: far + depth + space,
  }));
  const xs = steps(boxes.flatMap(({ left, right }) => [left, right]));
  const zs = steps(boxes.flatMap(({ far, near }) => [far, near]));
  // Outside the grid the middle is NaN, so every comparison fails and the cell counts as empty.
  // That gives the outermost cells their edges.
  const filled = (column: number, row: number) => {
    const [x, z] = [between(xs, column), between(zs, row)];
    return boxes.some((box) => x > box.left && x < box.right && z > box.far && z < box.near);
  };

  /** The edges between keys and case by their first point, with the keys on the left. */
  const edges = new Map<string, Spot>();
  for (let column = 0; column < xs.length - 1; column++) {
    for (let row = 0; row < zs.length - 1; row++) {
      if (!filled(column, row)) continue;
      const [left = 0, right = 0] = [xs[column], xs[column + 1]];
      const [far = 0, near = 0] = [zs[row], zs[row + 1]];
      if (!filled(column + 1, row)) edges.set(`${right} ${near}`, [right, far]);
      if (!filled(column, row - 1)) edges.set(`${right} ${far}`, [left, far]);
      if (!filled(column - 1, row)) edges.set(`${left} ${far}`, [left, near]);
      if (!filled(column, row + 1)) edges.set(`${left} ${near}`, [right, near]);
    }
  }
  const outlines: Outline[] = [];
  // Walking a loop deletes its edges, so the walk stops back at its first point, and the first
  // remaining key starts another loop. A gap enclosed by keys gives a loop of its own.
  for (let [start] = edges.keys(); start; [start] = edges.keys()) {
    const outline: Spot[] = [];
    for (let next = edges.get(start); next; next = edges.get(start)) {
      edges.delete(start);
      outline.push(next);
      start = `${next[0]} ${next[1]}`;
    }
    outlines.push(outline.filter((spot, place) => isCorner(outline, spot, place)));
  }
  return outlines;
}

function steps(values: readonly number[]): number[] {
  // Rounding merges sums that differ only by floating-point error, such as 0.1 + 0.2 and 0.3,
  // which would otherwise make sliver cells.
  return [...new Set(values.map((value) => Math.round(value * 1000) / 1000))].toSorted((a, b) => a - b);
}

function between(values: readonly number[], place: number): number {
  return ((values[place] ?? Number.NaN) + (values[place + 1] ?? Number.NaN)) / 2;
}

function isCorner(outline: readonly Spot[], [x, z]: Spot, place: number): boolean {
  // Both neighbors wrap around, because the outline is closed.
  const [beforeX, beforeZ] = outline.at(place - 1) ?? [x, z];
  const [afterX, afterZ] = outline[(place + 1) % outline.length] ?? [x, z];
  return !(beforeX === x && afterX === x) && !(beforeZ === z && afterZ === z);
}
