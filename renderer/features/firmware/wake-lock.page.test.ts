/*
 * Checks against a replaced `navigator.wakeLock.request` that no more than one lock is held at a
 * time, that a lost lock is renewed, and that a refusal doesn't reach the caller.
 */
import { afterEach, expect, test, vi } from "vitest";
import { createWakeLock } from "./wake-lock";

afterEach(() => {
  vi.restoreAllMocks();
});

/** Makes the browser grant locks, and keeps the page visible. */
function openLocks() {
  const locks: { released: boolean; release(): Promise<void> }[] = [];
  const request = vi.spyOn(navigator.wakeLock, "request").mockImplementation(async () => {
    const lock = {
      released: false,
      // Sets the flag that createWakeLock reads to decide whether its lock still holds.
      release: async () => {
        lock.released = true;
      },
    };
    locks.push(lock);
    return lock as unknown as WakeLockSentinel;
  });
  return { request, locks, held: () => locks.filter(({ released }) => !released).length };
}

test("several requests share one lock, and it is released when the update ends", async () => {
  const { locks, held } = openLocks();
  const wakeLock = createWakeLock();
  await Promise.all([wakeLock.acquire(), wakeLock.acquire()]);
  expect(held()).toBe(1);
  // The page was hidden for a while.
  await locks[0]?.release();
  await wakeLock.acquire();
  expect(held()).toBe(1);
  await wakeLock.release();
  // Not awaited, so that the release arrives while the request is still pending. It has to wait
  // for that lock and then give it back, or the lock would outlive the update.
  const acquired = wakeLock.acquire();
  await wakeLock.release();
  await acquired;
  expect(held()).toBe(0);
});

test("an update continues without a lock", async () => {
  const { request } = openLocks();
  // There is no `expect` here: the test fails if either call passes the rejection on.
  request.mockRejectedValue(new DOMException("Battery low.", "NotAllowedError"));
  const wakeLock = createWakeLock();
  await wakeLock.acquire();
  await wakeLock.release();
});
