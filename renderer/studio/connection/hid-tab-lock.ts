import type { Studio } from "../../core/page";
import { errorMessage } from "../../core/texts";

/** The parts of the page that have a device open or wait for one. */
export type HidUser = "keyboard" | "mouse" | "headset" | "firmware";

/** Makes sure that only one Studio page at a time talks to devices. */
export interface HidTabLock {
  /** Returns false if another Studio page is using the devices. */
  acquireHidTabLock(user: HidUser): Promise<boolean>;
  /**
   * Ends this user's need for the lock. Returns true if it was the last one, so that the lock is released.
   */
  releaseHidTabLock(user: HidUser): boolean;
  anyStudioDeviceConnected(): boolean;
  /** Resolves when no page has the lock. */
  hidTabLockIsFree(): Promise<unknown>;
}

const HID_TAB_LOCK_NAME = "ov-he-studio-hid-session-v1";
/**
 * Name of a second lock, which the page with the devices holds too. Pages that wait for the devices ask for this one. If
 * they got the first one for a moment, the other page couldn't switch to another device then.
 */
const IN_USE_LOCK_NAME = `${HID_TAB_LOCK_NAME}-in-use`;

/** The browser's lock while this page holds it. */
interface HeldLock {
  release(): void;
}

export function createHidTabLock(
  { state, page }: Studio,
  locks: Pick<LockManager, "request"> | null = navigator.locks ?? null,
): HidTabLock {
  const users = new Set<HidUser>();
  let held: HeldLock | null = null;
  let attempt: Promise<boolean> | null = null;
  /** Resolves when the browser has taken back the last lock. Until then it would refuse this page too. */
  let handedBack: Promise<unknown> = Promise.resolve();

  function request(manager: Pick<LockManager, "request">): Promise<boolean> {
    const failed = (error: unknown) => page.core.log("Device lock failed", errorMessage(error));
    return new Promise((decided) => {
      handedBack = manager
        .request(HID_TAB_LOCK_NAME, { mode: "exclusive", ifAvailable: true }, (lock) => {
          if (!lock) return;
          const released = new Promise<void>((release) => {
            held = { release };
            decided(true);
          });
          manager.request(IN_USE_LOCK_NAME, { mode: "exclusive" }, () => released).catch(failed);
          return released;
        })
        // The lock was refused, or this browser can't lock at all.
        .catch(failed)
        .finally(() => decided(false));
    });
  }

  async function acquire(): Promise<boolean> {
    if (!locks) return true;
    if (held) return true;
    attempt ??= handedBack
      .then(() => request(locks))
      .finally(() => {
        attempt = null;
      });
    return attempt;
  }

  return {
    async acquireHidTabLock(user) {
      // Register first, so that another device's disconnect can't release the lock during this connection.
      users.add(user);
      const acquired = await acquire();
      if (!acquired) users.delete(user);
      return acquired;
    },

    releaseHidTabLock(user) {
      users.delete(user);
      // A change of the USB mode and a firmware update wait for their keyboard to come back.
      const awaited =
        page.gamepad?.activeGamepadTransition() || page.firmware?.firmwareSessionIsActive() || false;
      if (users.size > 0 || awaited || !held) return false;
      held.release();
      held = null;
      return true;
    },

    hidTabLockIsFree: async () => locks?.request(IN_USE_LOCK_NAME, { mode: "shared" }, () => {}),

    anyStudioDeviceConnected: () =>
      state.connected || Boolean(page.mouse?.connected() || page.headset?.connected()),
  };
}
