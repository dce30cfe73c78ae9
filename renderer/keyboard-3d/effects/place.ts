import { clamp, fract, ringPulse, seededNoise } from "../curves";
import type { LitPlace } from "../viewer-state";

const TURN = 2 * Math.PI;

/** Returns a key's position relative to the middle of the board. */
export function fromMiddle({ logicalX, logicalY }: LitPlace) {
  const dx = logicalX - 0.5;
  const dy = logicalY - 0.5;
  return { dx, dy, distance: Math.hypot(1.32 * dx, dy), angle: fract(Math.atan2(dy, dx) / TURN + 1) };
}

/** Returns a value that rises to 1 and falls to 0 once per turn. */
export function swell(turns: number): number {
  return 0.5 + 0.5 * Math.sin(TURN * turns);
}

/** Returns the light of a drop that falls down each column at its own speed. */
export function raindrop({ logicalX, logicalY }: LitPlace, run: number, pace: number, width = 0.07) {
  const column = Math.round(14 * logicalX);
  const drop = fract(run * (pace + 0.08 * seededNoise(column)) + seededNoise(7.3 * column));
  return { column, amount: ringPulse(logicalY, drop, width) };
}

/** Returns the brightness at a distance behind a moving light. */
export function trail(behind: number, length: number): number {
  return behind < 0 ? 0 : clamp(1 - behind / length);
}
