import { bindAll } from "../../core/bind";
import type { Studio } from "../../core/page";
import type { GameLockLatch } from "./latch";
import type { GameLockRuleWrites } from "./rules";

export function bindGameLockControls(
  studio: Studio,
  { syncGameLockActivationPolling }: GameLockLatch,
  { queueApplyWinLock }: GameLockRuleWrites,
): void {
  const { gameLockDrawer: drawer, gameLockDrawerSummary: summary } = studio.dom;
  const isHeldShut = () => drawer.classList.contains("is-platform-locked");

  function followDrawer(): void {
    // The browser also opens the drawer itself when the user searches the page.
    if (drawer.open && isHeldShut()) drawer.open = false;
    syncGameLockActivationPolling();
  }

  bindAll(studio, [
    [summary, "click", (event: Event) => isHeldShut() && event.preventDefault()],
    [drawer, "toggle", followDrawer],
    // One of the switches
    [drawer, "change", queueApplyWinLock],
  ]);
}
