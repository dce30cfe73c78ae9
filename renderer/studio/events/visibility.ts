import { bindAll } from "../../core/bind";
import type { Studio } from "../../core/page";
import { cloudProfilesAreFresh } from "../workspaces/cloud-refresh";

/** Reacts when the page is hidden or shown again, whether as a tab, a window or the whole screen. */
export function bindVisibility(studio: Studio): void {
  const { state, page } = studio;

  const askAccount = () => {
    // The account server didn't answer when Studio started.
    if (state.auth.presumedUserId) return page.profiles?.initializeProfileAuth();
    return page.profiles?.synchronizeCloudProfiles();
  };
  const catchUp = () => {
    if (document.hidden) return;
    const { session, phase } = state.firmwareUpdate;
    // The browser released the lock when it hid the page.
    if (session && phase && page.firmware?.firmwareSessionIsActive()) page.firmware.acquireFirmwareWakeLock();
    return askAccount();
  };
  bindAll(studio, [
    [document, "visibilitychange", () => page.workspaces.retrySleepingMouse()],
    [document, "visibilitychange", () => page.background.queueDesktopBackgroundState(document.hidden)],
    [document, "visibilitychange", catchUp],
    [window, "focus", () => page.workspaces.retrySleepingMouse()],
    // Another computer may have changed something while this page was visible.
    [window, "focus", () => cloudProfilesAreFresh(state.auth) || page.profiles?.synchronizeCloudProfiles()],
    [window, "online", askAccount],
  ]);
  bindAll(studio, [[window, "pointermove", () => page.workspaces.retrySleepingMouse()]], { passive: true });
}
