import type { SuspendOptions } from "../core/controllers";

/** What only serves a visible page pauses while the window is hidden. */
export interface BackgroundMode {
  desktopBackgrounded(): boolean;
  /** Why the window must stay on screen, or nothing. */
  desktopBackgroundBlocker(): string;
  queueDesktopBackgroundState(backgrounded: boolean, options?: SuspendOptions): Promise<void>;
  /** The shell asks before it hides the window in the tray. */
  prepareDesktopBackground(): Promise<{ allowed: boolean; reason: string }>;
}
