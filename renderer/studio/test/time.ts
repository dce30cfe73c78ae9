import { afterEach, beforeEach, vi } from "vitest";
import { nextTask } from "../../devices/hid/next-task";

/** Helpers for page tests that replace the clock but also wait for things that take real time. */

/** Real time that may pass without any change on the page, for work like loading a module. */
const PATIENCE_MS = 30_000;
/** Time on the replaced clock. On a busy computer, it passes more slowly than real time. */
const LONGEST_WAIT_MS = 60_000;

/**
 * Advances the time until the condition is true. Without a limit, it also waits for work that takes real
 * time, like loading a module.
 */
export async function until(condition: () => unknown, within = Number.POSITIVE_INFINITY): Promise<void> {
  const begun = Date.now();
  let lastChange = vi.getRealSystemTime();
  const changes = new MutationObserver(() => {
    lastChange = vi.getRealSystemTime();
  });
  changes.observe(document, { subtree: true, childList: true, characterData: true, attributes: true });
  const isOver = () =>
    vi.getRealSystemTime() - lastChange > PATIENCE_MS && Date.now() - begun > LONGEST_WAIT_MS;
  try {
    while (!condition()) {
      if (Date.now() - begun > within || isOver())
        throw new Error(`The condition never became true: ${condition}`);
      await vi.advanceTimersByTimeAsync(Math.max(20, Number.isFinite(within) ? within / 500 : 0));
      await nextTask();
    }
  } finally {
    changes.disconnect();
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
 * Lets time pass as quickly as the page can follow, for a whole test file. Don't use it to wait for anything
 * outside of the page, like the account server: the answer would always be too late.
 * (`simulator/test/time.ts` does the same with vitest's own timers, which are slow in a page.)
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
