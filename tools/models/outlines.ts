/** A closed line on the ground as [x, z], counterclockwise as seen from above (x to the right, z toward the viewer). */
export type Outline = readonly Spot[];
type Spot = readonly [x: number, z: number];

interface Corners {
  readonly spots: Outline;
  /** One radius for all corners, or one for each. */
  readonly radius: number | readonly number[];
  /** Number of pieces in the arc of each corner. */
  readonly pieces?: number;
}

export function rectangle(left: number, far: number, right: number, near: number): Outline {
  return [
    [right, near],
    [right, far],
    [left, far],
    [left, near],
  ];
}

/** Returns a polygon with rounded corners, moved inward by `inset`. It always has the same number of points. */
export function rounded({ spots, radius, pieces = 5 }: Corners, inset = 0): Outline {
  return spots.flatMap((spot, place) => {
    const before = direction(spots.at(place - 1) ?? spot, spot);
    const after = direction(spot, spots[(place + 1) % spots.length] ?? spot);
    const turn = before[0] * after[1] - before[1] * after[0]; // negative if the outline bends outward
    const own = typeof radius === "number" ? radius : (radius[place] ?? 0);
    const size = Math.max(0.01, turn < 0 ? own - inset : own + inset);
    const moved = offset(spot, before, after, turn, inset);
    // The arc's center is inside the outline at an outward corner, and outside at an inward one.
    const reach = size * Math.tan(Math.acos(Math.min(1, before[0] * after[0] + before[1] * after[1])) / 2);
    const start: Spot = [moved[0] - before[0] * reach, moved[1] - before[1] * reach];
    const side = Math.sign(turn);
    const middle: Spot = [start[0] - before[1] * size * side, start[1] + before[0] * size * side];
    const sweep = Math.asin(Math.max(-1, Math.min(1, turn)));
    return Array.from({ length: pieces + 1 }, (_, step): Spot => {
      const [x, z] = [start[0] - middle[0], start[1] - middle[1]];
      const angle = (sweep * step) / pieces;
      return [
        middle[0] + x * Math.cos(angle) - z * Math.sin(angle),
        middle[1] + x * Math.sin(angle) + z * Math.cos(angle),
      ];
    });
  });
}

/** Returns the number of pieces for each side of a line, so that none is longer than `longest`. */
export function cuts(outline: Outline, longest: number): number[] {
  return outline.map(([x, z], place) => {
    const [nextX, nextZ] = outline[(place + 1) % outline.length] ?? [x, z];
    return Math.max(1, Math.ceil(Math.hypot(nextX - x, nextZ - z) / longest));
  });
}

/** Adds points to the straight sides, so that the line can be bent. */
export function cut(outline: Outline, pieces: readonly number[]): Outline {
  return outline.flatMap(([x, z], place) => {
    const [nextX, nextZ] = outline[(place + 1) % outline.length] ?? [x, z];
    const count = pieces[place] ?? 1;
    return Array.from({ length: count }, (_, step): Spot => {
      const share = step / count;
      return [x + (nextX - x) * share, z + (nextZ - z) * share];
    });
  });
}

/** Returns the line in the direction that all outlines have. */
export function counterclockwise(outline: Outline): Outline {
  const area = outline.reduce((sum, [x, z], place) => {
    const [nextX, nextZ] = outline[(place + 1) % outline.length] ?? [x, z];
    return sum + x * nextZ - nextX * z;
  }, 0);
  return area < 0 ? outline : outline.toReversed();
}

export function circle(radius: number, pieces = 32): Outline {
  return Array.from({ length: pieces }, (_, step) => {
    const angle = (-2 * Math.PI * step) / pieces;
    return [radius * Math.cos(angle), radius * Math.sin(angle)] as const;
  });
}

function direction([fromX, fromZ]: Spot, [toX, toZ]: Spot): Spot {
  const length = Math.hypot(toX - fromX, toZ - fromZ) || 1;
  return [(toX - fromX) / length, (toZ - fromZ) / length];
}

/** Returns a corner after both of its sides have moved inward. */
function offset([x, z]: Spot, before: Spot, after: Spot, turn: number, inset: number): Spot {
  if (Math.abs(turn) < 1e-6) return [x + before[1] * inset, z - before[0] * inset];
  // The inside is on the left of the line's direction. That is [z, -x], because z points toward the viewer.
  const share = inset / turn;
  return [x + (before[0] - after[0]) * share, z + (before[1] - after[1]) * share];
}
