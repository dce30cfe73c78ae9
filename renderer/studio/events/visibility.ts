import { bindAll } from "../core/bind";
import type { Studio } from "../core/page";

/** The page is hidden and shown again, by a tab, a window or the whole screen. */
export function bindVisibility(studio: Studio): void {
  const { state, page } = studio;

  const catchUp = () => {
    if (document.hidden) return;
    const { session, phase } = state.firmwareUpdate;
    // The browser gave the lock back when it hid the page.
    if (session && phase && page.firmware?.firmwareSessionIsActive()) page.firmware.acquireFirmwareWakeLock();
    // Its server was silent when the studio started.
    if (state.auth.presumedUserId) return page.profiles?.initializeProfileAuth();
    return page.profiles?.synchronizeCloudProfiles();
  };
  bindAll(studio, [
    [document, "visibilitychange", () => page.workspaces.retrySleepingMouse()],
    [document, "visibilitychange", () => page.background.queueDesktopBackgroundState(document.hidden)],
    [document, "visibilitychange", catchUp],
    [window, "focus", () => page.workspaces.retrySleepingMouse()],
  ]);
  bindAll(studio, [[window, "pointermove", () => page.workspaces.retrySleepingMouse()]], { passive: true });
}
