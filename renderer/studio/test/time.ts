import { afterEach, beforeEach, vi } from "vitest";
import { nextTask } from "../../devices/hid/next-task";

/** For page tests that replace the clock: what they wait for may also take real time. */

/**
 * Lets time pass until it is so. Without a limit, as much as passes while the browser does what takes real time, like
 * loading a module.
 */
export async function until(isSo: () => unknown, within = Number.POSITIVE_INFINITY): Promise<void> {
  const end = Date.now() + within;
  const patience = vi.getRealSystemTime() + 30_000;
  while (!isSo()) {
    if (Date.now() > end || vi.getRealSystemTime() > patience) throw new Error(`It never was so: ${isSo}`);
    await vi.advanceTimersByTimeAsync(Math.max(20, Number.isFinite(within) ? within / 500 : 0));
    await nextTask();
  }
}

export async function passing<Result>(pending: Promise<Result>): Promise<Result> {
  let settled = false;
  void pending.finally(() => {
    settled = true;
  });
  await until(() => settled);
  return pending;
}

/**
 * For a whole test file: all the time, time passes as quickly as the page can follow. Not for what waits for something
 * outside of the page, like an answer of the account's server: that would always come too late. (The same in
 * `simulator/test/time.ts` is vitest's own way, which is slow in a page.)
 */
export function passTimeAtOnce(): void {
  let passes = false;
  let passage = Promise.resolve();
  beforeEach(() => {
    vi.useFakeTimers();
    passes = true;
    passage = (async () => {
      while (passes) {
        await vi.advanceTimersByTimeAsync(20);
        await nextTask();
      }
    })();
  });
  afterEach(async () => {
    passes = false;
    await passage;
    vi.useRealTimers();
  });
}
