/** Keeps the computer awake while an update runs. The update also continues without a lock. */
export interface WakeLock {
  acquire(): Promise<void>;
  release(): Promise<void>;
}

export function createWakeLock(): WakeLock {
  let held: Promise<WakeLockSentinel | null> = Promise.resolve(null);

  /** Requests the lock again, because the browser releases it when the page is hidden. */
  async function renew(former: typeof held): typeof held {
    const lock = await former;
    if (lock?.released === false) return lock;
    return navigator.wakeLock.request("screen").catch(() => null);
  }

  return {
    async acquire() {
      held = renew(held);
      await held;
    },
    async release() {
      const former = held;
      held = Promise.resolve(null);
      await (await former)?.release();
    },
  };
}
