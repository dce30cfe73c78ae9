import { bindAll } from "../core/bind";
import type { Studio } from "../core/page";

export function bindGameLock(studio: Studio): void {
  const { dom, page } = studio;
  const { gameLockDrawer: drawer } = dom;
  const isHeldShut = () => drawer.classList.contains("is-platform-locked");

  function followDrawer(): void {
    // The browser opens it by itself too, for a search on the page.
    if (drawer.open && isHeldShut()) drawer.open = false;
    page.gameLock.syncGameLockActivationPolling();
  }

  bindAll(studio, [
    [dom.gameLockDrawerSummary, "click", (event: Event) => isHeldShut() && event.preventDefault()],
    [drawer, "toggle", followDrawer],
    // One of the switches
    [drawer, "change", page.gameLock.queueApplyWinLock],
  ]);
}
