import type { Studio } from "../../core/page";
import { gameLockPlatformSupported } from "../../devices/he-keyboard/game-lock";
import type { DeviceInfo } from "../../devices/he-keyboard/sdk-types";
import { isHeSdkManager } from "../../devices/he-keyboard/sdk-types";

const INTERVAL_MS = 750;

/** Shows whether Game Lock is on. Only Fn + Win on the keyboard switches it. */
export interface GameLockLatch {
  /** Updates the state from newer information. */
  updateGameLockActivationFromInfo(info: DeviceInfo): void;
  /** Asks the keyboard regularly while the drawer is on screen. Call this when that may have changed. */
  syncGameLockActivationPolling(): void;
}

export function createGameLockLatch({ state, dom, page }: Studio): GameLockLatch {
  let timer: ReturnType<typeof setInterval> | undefined;
  let asking = false;

  function isWatched(): boolean {
    return (
      !page.background.desktopBackgrounded() &&
      !document.hidden &&
      dom.gameLockDrawer.open &&
      page.core.hasDevice() &&
      // An update would mistake the reply to this request for its own.
      !page.firmware?.firmwareUpdateBusy() &&
      gameLockPlatformSupported(page.gameLock.hostPlatform())
    );
  }

  function updateGameLockActivationFromInfo(info: DeviceInfo): void {
    const { deviceInfo } = state;
    // Ignore this until the keyboard has been read in full.
    if (!deviceInfo || !("lockKeyEnable" in info)) return;
    state.deviceInfo = { ...deviceInfo, ...info };
    const changed = (["lockKeyEnable", "isAllAnd6KeySwitch"] as const).some(
      (field) => state.deviceInfo?.[field] !== deviceInfo[field],
    );
    if (changed) page.gameLock.renderWinLockControls({ preserveStatus: true });
  }

  async function ask(): Promise<void> {
    const { manager } = state;
    if (asking || !isWatched() || !isHeSdkManager(manager)) return;
    const device = manager.hidDevice;
    asking = true;
    try {
      const info = await manager.initInfo();
      if (state.manager === manager && manager.hidDevice === device) updateGameLockActivationFromInfo(info);
    } catch (error) {
      // The keyboard may be busy. The next request follows soon.
      console.debug("Game Lock wasn't read", error);
    } finally {
      asking = false;
    }
  }

  return {
    updateGameLockActivationFromInfo,

    syncGameLockActivationPolling() {
      clearInterval(timer);
      if (!isWatched()) return;
      void ask();
      timer = setInterval(ask, INTERVAL_MS);
    },
  };
}
