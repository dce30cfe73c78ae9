import type { Board } from "../firmware";

/** Highest speed in millimeters per millisecond. Fingers press a little faster than springs return. */
const DOWN = 0.22;
const UP = 0.16;

interface Stroke {
  from: number;
  to: number;
  elapsed: number;
  duration: number;
}

/** Moves the keys like fingers and springs do. It updates once a millisecond while something moves. */
export class Switches {
  /** Depths in millimeters by key code. Keys at rest aren't included. */
  readonly depths = new Map<string, number>();
  readonly #after: Board["after"];
  readonly #scan: () => boolean;
  readonly #strokes = new Map<string, Stroke>();
  #watching = false;

  /** `scan` returns true if it needs another update even if nothing moves. */
  constructor(after: Board["after"], scan: () => boolean) {
    this.#after = after;
    this.#scan = scan;
  }

  move(code: string, to: number): void {
    const from = this.depths.get(code) ?? 0;
    if (from === to && !this.#strokes.has(code)) return;
    // The highest speed, in the middle of a stroke, is one and a half times the average.
    const duration = (1.5 * Math.abs(to - from)) / (to > from ? DOWN : UP);
    this.#strokes.set(code, { from, to, elapsed: 0, duration });
    this.watch();
  }

  watch(): void {
    if (this.#watching) return;
    this.#watching = true;
    this.#after(1, () => this.#look());
  }

  #look(): void {
    this.#watching = false;
    for (const [code, stroke] of this.#strokes) {
      stroke.elapsed += 1;
      const depth = depthOf(stroke);
      if (depth > 0) this.depths.set(code, depth);
      else this.depths.delete(code);
      if (stroke.elapsed >= stroke.duration) this.#strokes.delete(code);
    }
    if (this.#scan() || this.#strokes.size > 0) this.watch();
  }
}

/** Returns the depth. The key first gets faster, then slower. */
function depthOf({ from, to, elapsed, duration }: Stroke): number {
  if (elapsed >= duration) return to;
  const share = elapsed / duration;
  return from + (to - from) * share * share * (3 - 2 * share);
}
