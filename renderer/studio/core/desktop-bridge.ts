/** What the desktop shell gives the page. A browser has none of it. */
export interface DesktopBridge {
  getAppVersion?(): Promise<string>;
  /** Its presence tells the desktop app from a browser. */
  getPublicAuthConfig?(): Promise<unknown>;
  readonly lifecycle?: DesktopLifecycle;
}

export interface DesktopLifecycle {
  /** The shell asks this before it hides the window in the tray, and waits four seconds for the answer. */
  onPrepareBackground?(handler: () => Promise<BackgroundPermission>): void;
  onBackgroundState?(
    listener: (state: { backgrounded: boolean; reason: "window" | "minimize" | "tray" }) => void,
  ): void;
}

export interface BackgroundPermission {
  allowed: boolean;
  /** For the person; empty when allowed. */
  reason: string;
}

declare global {
  interface Window {
    readonly ovDesktop?: DesktopBridge;
  }
}
