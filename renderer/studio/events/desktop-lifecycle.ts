import type { Studio } from "../core/page";
import { errorMessage } from "../core/texts";

/** The shell hides the window, in the tray too, and brings it back. */
export function bindDesktopLifecycle({ page }: Studio): void {
  const lifecycle = window.ovDesktop?.lifecycle;
  lifecycle?.onPrepareBackground?.(page.background.prepareDesktopBackground);
  lifecycle?.onBackgroundState?.(({ backgrounded, reason }) => {
    page.background
      .queueDesktopBackgroundState(backgrounded, { releaseResources: reason === "tray" })
      .catch((error) => page.core.log("Live depth failed", errorMessage(error)));
  });
}
