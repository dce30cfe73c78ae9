export type Curve = (at: number) => number;

/**
 * Returns a smooth line through the given points, without sudden changes of curvature. It continues straight at both
 * ends.
 */
export function curve(...spots: readonly (readonly [at: number, value: number])[]): Curve {
  const [starts, values] = [spots.map(([at]) => at), spots.map(([, value]) => value)];
  const bends = secondSlopes(starts, values);
  // Each piece is value + t * (slope + t * (half + t * sixth)), with t measured from its start. There is no curvature
  // at the ends.
  const pieces = spots.slice(0, -1).map((_, place) => {
    const width = (starts[place + 1] as number) - (starts[place] as number);
    const rise = ((values[place + 1] as number) - (values[place] as number)) / width;
    const [from, to] = [bends[place] as number, bends[place + 1] as number];
    return [rise - (width * (2 * from + to)) / 6, from / 2, (to - from) / (6 * width)] as const;
  });
  const last = pieces.length - 1;
  const end = starts[last + 1] as number;
  const [endSlope, endHalf, endSixth] = pieces[last] as readonly [number, number, number];
  const way = end - (starts[last] as number);
  const leaving = endSlope + way * (2 * endHalf + way * 3 * endSixth);
  return (at) => {
    if (at >= end) return (values[last + 1] as number) + (at - end) * leaving;
    let place = 0;
    while (place < last && at > (starts[place + 1] as number)) place++;
    const t = at - (starts[place] as number);
    const [slope, half, sixth] = pieces[place] as readonly [number, number, number];
    return (values[place] as number) + t * (t < 0 ? slope : slope + t * (half + t * sixth));
  };
}

/** Returns the second derivatives of a natural cubic spline. */
function secondSlopes(xs: readonly number[], ys: readonly number[]): number[] {
  const count = xs.length;
  const [bends, share] = [Array<number>(count).fill(0), Array<number>(count).fill(0)];
  for (let place = 1; place < count - 1; place++) {
    const [before, here, after] = [xs[place - 1] as number, xs[place] as number, xs[place + 1] as number];
    const part = (here - before) / (after - before);
    const whole = part * (bends[place - 1] as number) + 2;
    const steeper =
      ((ys[place + 1] as number) - (ys[place] as number)) / (after - here) -
      ((ys[place] as number) - (ys[place - 1] as number)) / (here - before);
    bends[place] = (part - 1) / whole;
    share[place] = ((6 * steeper) / (after - before) - part * (share[place - 1] as number)) / whole;
  }
  bends[count - 1] = 0;
  for (let place = count - 2; place >= 0; place--) {
    bends[place] = (bends[place] as number) * (bends[place + 1] as number) + (share[place] as number);
  }
  return bends;
}

/** Returns 0 up to the first position and 1 from the second one, with a smooth transition. */
export function eased(from: number, to: number, at: number): number {
  const share = Math.min(1, Math.max(0, (at - from) / (to - from)));
  return share * share * share * (share * (share * 6 - 15) + 10);
}
