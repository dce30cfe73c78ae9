import { afterEach, beforeEach, vi } from "vitest";

/** Skips the waiting time of timers in all tests of a file. */
export function passTimeAtOnce(): void {
  beforeEach(() => {
    vi.useFakeTimers();
    vi.setTimerTickMode("nextTimerAsync");
  });
  afterEach(() => void vi.useRealTimers());
}
