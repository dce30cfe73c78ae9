import { afterEach, beforeEach, vi } from "vitest";

/** For a whole test file: time passes as soon as everyone waits for it. */
export function passTimeAtOnce(): void {
  beforeEach(() => {
    vi.useFakeTimers();
    vi.setTimerTickMode("nextTimerAsync");
  });
  afterEach(() => void vi.useRealTimers());
}
