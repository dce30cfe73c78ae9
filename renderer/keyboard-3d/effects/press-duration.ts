/*
 * Limits how long a press stays visible, with faster effects ending sooner.
 */
import { clamp } from "../curves";

type Duration = readonly [seconds: number, rest: number, min: number, max: number];

const USUAL: Duration = [1.75, 0.35, 0.8, 2.35];
const DURATIONS: ReadonlyMap<number, Duration> = new Map([
  [5, [1.65, 0.35, 0.75, 2.2]],
  [7, [1.2, 0.22, 0.55, 1.7]],
  [11, [1.35, 0.25, 0.62, 1.8]],
  [16, [1.85, 0.32, 0.85, 2.4]],
]);

/** Returns for how many seconds an effect shows a key press. */
export function pressDuration(mode: number, rate: number): number {
  const [seconds, rest, min, max] = DURATIONS.get(mode) ?? USUAL;
  // In mode 7, rate 0.9 gives 1.2 / 0.9 + 0.22 = 1.55 seconds. Rate 0.3 counts as 0.55 and is cut
  // to 1.7.
  return clamp(seconds / Math.max(0.55, rate) + rest, min, max);
}
