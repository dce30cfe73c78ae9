import { join } from "node:path";
import type { BrowserWindow, BrowserWindowConstructorOptions } from "electron";
import type { ElectronApi } from "../electron-api";
import type { Folders } from "../host";

/** The page's title bar is as high and as dark as the window buttons that the system draws over it. */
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
  /** Never shown by itself. */
  readonly hidden: boolean;
  /** Before the page is loaded. */
  wire(window: BrowserWindow): void;
  /** The page has loaded, for the first time or again. */
  pageLoaded(): void;
  closed(): void;
}

/** The one window of the studio. On macOS it may be closed and made anew while the studio runs. */
export interface StudioWindow {
  /** Null as soon as it is destroyed: Electron throws at every touch of a destroyed window. */
  current(): BrowserWindow | null;
  /** The window while it is on screen, for boxes. */
  visible(): BrowserWindow | null;
  create(): void;
  /** The page runs and listens. While it loads, whatever it is sent is lost. */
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

      // `isLoadingMainFrame` is still true while "did-finish-load" is told, so the page's state is followed here.
      window.webContents.on("did-navigate", () => {
        pageReady = false;
      });
      window.webContents.on("did-finish-load", () => {
        pageReady = true;
        options.pageLoaded();
      });
      // Nothing else would fill the empty window again. A page that crashes while it loads would only do so once more.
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
