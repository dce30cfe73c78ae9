import { afterEach, beforeEach, vi } from "vitest";

/** Lets time pass as soon as everything waits for it, for a whole test file. */
export function passTimeAtOnce(): void {
  beforeEach(() => {
    vi.useFakeTimers();
    vi.setTimerTickMode("nextTimerAsync");
  });
  afterEach(() => void vi.useRealTimers());
}
