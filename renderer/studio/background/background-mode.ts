import type { SuspendOptions } from "../../core/controllers";
import type { BackgroundPermission } from "../../core/desktop-bridge";
import type { Studio } from "../../core/page";
import { errorMessage } from "../../core/texts";
import { desktopBackgroundBlocker } from "./background-blocker";

/** Pauses what only a visible page needs while the window is hidden. */
export interface BackgroundMode {
  desktopBackgrounded(): boolean;
  /** Applies the changes one after the other, in the order of the calls. Throws if this one fails. */
  queueDesktopBackgroundState(backgrounded: boolean, options?: SuspendOptions): Promise<void>;
}

export function createBackgroundMode(studio: Studio): BackgroundMode {
  const { page } = studio;
  let backgrounded = document.hidden;
  let latest: Promise<void> = Promise.resolve();

  const reportFailure = (error: unknown) => page.core.log("Live depth failed", errorMessage(error));

  async function apply(hidden: boolean, { releaseResources = false }: SuspendOptions): Promise<void> {
    backgrounded = hidden;
    page.mechanical?.setBackgrounded(hidden);
    page.headset?.setBackgrounded(hidden, { releaseResources });
    page.mouse?.setBackgrounded(hidden, { releaseResources });
    page.navigation.syncKeyboardViewerSuspension({ releaseResources });
    page.gameLock.syncGameLockActivationPolling();
    if (hidden) {
      await page.live.stopLiveTriggerTest();
      page.live.clearLiveDepths();
    } else if (!document.hidden) {
      await page.live.syncLiveTriggerTest();
    }
  }

  function queue(hidden: boolean, options: SuspendOptions = {}): Promise<void> {
    const change = () => apply(hidden, options);
    latest = latest.then(change, change);
    return latest;
  }

  /** Answers the desktop app, which asks before it hides the window in the tray. */
  async function prepareDesktopBackground(): Promise<BackgroundPermission> {
    const reason = desktopBackgroundBlocker(studio);
    if (reason) return { allowed: false, reason };
    try {
      await queue(true, { releaseResources: true });
    } catch (error) {
      // The window stays on screen, so resume what was paused.
      queue(document.hidden).catch(reportFailure);
      throw error;
    }
    return { allowed: true, reason: "" };
  }

  const lifecycle = window.ovDesktop?.lifecycle;
  lifecycle?.onPrepareBackground?.(prepareDesktopBackground);
  lifecycle?.onBackgroundState?.(({ backgrounded, reason }) => {
    queue(backgrounded, { releaseResources: reason === "tray" }).catch(reportFailure);
  });

  return { desktopBackgrounded: () => backgrounded, queueDesktopBackgroundState: queue };
}
