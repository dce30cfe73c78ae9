/** Keeps the computer awake while an update runs. Without a lock it goes on all the same. */
export interface WakeLock {
  acquire(): Promise<void>;
  release(): Promise<void>;
}

export function createWakeLock(): WakeLock {
  let held: Promise<WakeLockSentinel | null> = Promise.resolve(null);

  /** The browser takes a lock back when the page is hidden. */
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
