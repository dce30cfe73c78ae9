import { gameLockPlatformSupported } from "../../devices/he-keyboard/game-lock";
import type { DeviceInfo } from "../../devices/he-keyboard/sdk-types";
import { isHeSdkManager } from "../../devices/he-keyboard/sdk-types";
import type { Studio } from "../../studio/core/page";

const INTERVAL_MS = 750;

/** Game Lock is switched on and off at the keyboard alone, with Fn + Win. The studio only follows. */
export interface GameLockLatch {
  /** What the keyboard has said about itself since it was read. */
  updateGameLockActivationFromInfo(info: DeviceInfo): void;
  /** Asks the keyboard regularly as long as someone looks at the drawer. Called whenever that may have changed. */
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
      // Which takes any report for the keyboard's answer.
      !page.firmware?.firmwareUpdateBusy() &&
      gameLockPlatformSupported(page.gameLock.hostPlatform())
    );
  }

  function updateGameLockActivationFromInfo(info: DeviceInfo): void {
    const { deviceInfo } = state;
    // Only a full answer makes a keyboard one that was read.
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
      // It may be busy with something else, and is asked again in a moment.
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
