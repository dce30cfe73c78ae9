import { join } from "node:path";
import type { BrowserWindow, BrowserWindowConstructorOptions } from "electron";
import type { ElectronApi } from "../electron-api";
import type { Folders } from "../host";

/**
 * Options of the window. The system draws the window buttons over the page's title bar, so height and color match it.
 */
const WINDOW: BrowserWindowConstructorOptions = {
  width: 1460,
  height: 1000,
  minWidth: 1180,
  minHeight: 760,
  backgroundColor: "#050505",
  title: "Orvanta Studio",
  autoHideMenuBar: true,
  titleBarStyle: "hidden",
  titleBarOverlay: { color: "#050505", symbolColor: "#f7f4ef", height: 40 },
  show: false,
};

export interface StudioWindowOptions {
  readonly folders: Folders;
  readonly pageQuery: Readonly<Record<string, string>>;
  /** True if the window shouldn't appear on its own. */
  readonly hidden: boolean;
  /** Called before the page is loaded. */
  wire(window: BrowserWindow): void;
  /** Called each time that the page has loaded. */
  pageLoaded(): void;
  closed(): void;
}

/** The studio's only window. On macOS, users can close it and open a new one while the studio is running. */
export interface StudioWindow {
  /** Returns the window, or null once it is destroyed. Electron throws if a destroyed window is used. */
  current(): BrowserWindow | null;
  /** Returns the window if it is visible. Used for message boxes. */
  visible(): BrowserWindow | null;
  create(): void;
  /** Returns whether the page has loaded. Messages that are sent earlier are lost. */
  pageIsReady(): boolean;
  send(channel: string, payload: unknown): void;
}

export function createStudioWindow(
  { BrowserWindow }: Pick<ElectronApi, "BrowserWindow">,
  options: StudioWindowOptions,
): StudioWindow {
  const { folders, pageQuery, hidden } = options;
  let mainWindow: BrowserWindow | null = null;
  let pageReady = false;

  const current = () => (mainWindow?.isDestroyed() ? null : mainWindow);

  return {
    current,
    visible: () => (current()?.isVisible() ? current() : null),
    pageIsReady: () => current() !== null && pageReady,
    send: (channel, payload) => current()?.webContents.send(channel, payload),

    create() {
      const window = new BrowserWindow({
        ...WINDOW,
        webPreferences: {
          preload: folders.bridgeScript,
          sandbox: true,
          contextIsolation: true,
          nodeIntegration: false,
          webviewTag: false,
        },
      });
      mainWindow = window;
      pageReady = false;

      // During "did-finish-load", `isLoadingMainFrame` is still true, so this keeps track of the page itself.
      window.webContents.on("did-navigate", () => {
        pageReady = false;
      });
      window.webContents.on("did-finish-load", () => {
        pageReady = true;
        options.pageLoaded();
      });
      // Reload a page that has crashed, because the window would stay empty. If it crashed while loading, it would only
      // crash again.
      window.webContents.on("render-process-gone", () => {
        if (!pageReady) return;
        pageReady = false;
        setImmediate(() => !window.isDestroyed() && window.webContents.reload());
      });
      window.once("ready-to-show", () => {
        if (!hidden) window.show();
      });
      window.on("closed", () => {
        if (mainWindow === window) mainWindow = null;
        options.closed();
      });
      options.wire(window);

      const query = Object.keys(pageQuery).length > 0 ? { query: { ...pageQuery } } : undefined;
      window.loadFile(join(folders.page, "index.html"), query).catch((error) => {
        console.error("The studio's page could not be loaded:", error);
      });
    },
  };
}
