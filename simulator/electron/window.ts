/*
 * Simulates Electron's windows and their web contents on top of a `ShownPage`, which does the real
 * loading and showing. Calls from the app go through the window or its contents to the page, and
 * what happens in the page comes back through a `PageHost`, which passes messages to the IPC and
 * lets the app refuse navigation. Both objects are wrapped by `untouchableOnceDestroyed` before
 * the app gets them, while the code here keeps the bare ones where it needs them.
 */
import { pathToFileURL } from "node:url";
import type { SimulatedApp } from "./app";
import { EventEmitter, refused, untouchableOnceDestroyed } from "./events";
import type { SimulatedIpc } from "./ipc";
import type { SimulatedSession } from "./session";

/** The content of a window: a real page in a browser, or one that only records what it gets. */
export interface ShownPage {
  load(address: string): Promise<void>;
  push(channel: string, args: unknown[]): void;
  setVisible(visible: boolean): void;
  close(): void;
}

/** The connection from a page to the app, through its window. */
export interface PageHost {
  readonly session: SimulatedSession;
  invoke(frameUrl: string, channel: string, args: unknown[]): Promise<unknown>;
  send(frameUrl: string, channel: string, args: unknown[]): void;
  /** Called when the page wants to open another address, or the user drops a file on it. */
  navigate(address: string, isMainFrame?: boolean): Promise<void>;
  openWindow(address: string): void;
}

export interface WindowWorld {
  app: SimulatedApp;
  ipc: SimulatedIpc;
  session: SimulatedSession;
  openPage(host: PageHost, options: Record<string, unknown>, app: SimulatedApp): ShownPage;
}

class SimulatedWebContents extends EventEmitter {
  readonly session: SimulatedSession;
  /**
   * Set by the window right after construction, because `openPage` needs the host, which in turn
   * needs these contents. Nothing may load or send before that.
   */
  page!: ShownPage;
  #url = "";
  #loading = false;
  #openHandler: ((details: { url: string }) => { action: string }) | null = null;
  readonly #world: WindowWorld;
  destroyed = false;

  constructor(world: WindowWorld) {
    super();
    this.#world = world;
    this.session = world.session;
  }

  isDestroyed = () => this.destroyed;
  getURL = () => this.#url;
  isLoadingMainFrame = () => this.#loading;
  /**
   * The page gets a copy, so later changes to the arguments by the app don't reach it.
   */
  send = (channel: string, ...args: unknown[]) => this.page.push(channel, structuredClone(args));
  setWindowOpenHandler = (handler: (details: { url: string }) => { action: string }) => {
    this.#openHandler = handler;
  };

  reload = () => void this.load(this.#url);

  /**
   * Loads an address. As in Electron, "did-finish-load" is fired while the window still counts as loading.
   */
  async load(address: string): Promise<void> {
    this.#loading = true;
    // The address changes before the page loads, so listeners of "did-navigate" already get the
    // new one from `getURL`.
    this.#url = address;
    this.emit("did-navigate", {}, address);
    await this.page.load(address);
    // The window can be closed while the page loads. No event may follow then.
    if (this.destroyed) return;
    this.emit("did-finish-load");
    this.#loading = false;
  }

  /**
   * `self` is the wrapped form of this object. Handlers get it as `sender`, so it is the same
   * object that the app knows as `window.webContents`.
   */
  host(self: SimulatedWebContents): PageHost {
    const from = (url: string) => ({ sender: self, senderFrame: { url } });
    return {
      session: this.session,
      invoke: (frameUrl, channel, args) => this.#world.ipc.invoke(from(frameUrl), channel, args),
      send: (frameUrl, channel, args) => this.#world.ipc.receive(from(frameUrl), channel, args),
      // Asks in two steps: "will-frame-navigate" for any frame, then "will-navigate" for the main
      // frame only. A subframe's navigation ends after the first event, and `load` isn't called
      // for it.
      navigate: async (url, isMainFrame = true) => {
        const details = { url, isMainFrame };
        if (refused(this, "will-frame-navigate", details)) return;
        if (isMainFrame && refused(this, "will-navigate", details, url)) return;
        if (isMainFrame) await this.load(url);
      },
      openWindow: (url) => {
        // Only an explicit "deny" is accepted. Without a handler, the optional call gives
        // undefined, which also throws.
        if (this.#openHandler?.({ url }).action !== "deny") throw new Error(`A window opened for ${url}.`);
      },
    };
  }
}

/** Returns a class that replaces `electron.BrowserWindow`. */
export function browserWindowClass(world: WindowWorld, opened: (window: SimulatedWindow) => void) {
  return class {
    constructor(options: Record<string, unknown> = {}) {
      const window = new SimulatedWindow(world, options);
      // The callback gets the bare window, which stays usable after closing. The app gets the
      // wrapped one.
      opened(window);
      // biome-ignore lint/correctness/noConstructorReturn: a destroyed window has to refuse every call
      return untouchableOnceDestroyed(window);
    }
  };
}

export class SimulatedWindow extends EventEmitter {
  readonly options: Record<string, unknown>;
  readonly webContents: SimulatedWebContents;
  /** For the browser and the user: reports what happens in the page. */
  readonly host: PageHost;
  #visible: boolean;
  #minimized = false;
  #destroyed = false;
  readonly #world: WindowWorld;

  constructor(world: WindowWorld, options: Record<string, unknown>) {
    super();
    this.#world = world;
    this.options = options;
    // Only an explicit `show: false` starts hidden; a missing option means visible.
    this.#visible = options.show !== false;
    const contents = new SimulatedWebContents(world);
    this.webContents = untouchableOnceDestroyed(contents);
    // The order matters from here: the host needs the wrapped contents, the page needs the host,
    // and the app hears of the contents only once they have a page.
    this.host = contents.host(this.webContents);
    contents.page = world.openPage(this.host, options, world.app);
    world.app.windows.add(this);
    world.app.emit("web-contents-created", {}, this.webContents);
  }

  isDestroyed = () => this.#destroyed;
  isVisible = () => this.#visible;
  isMinimized = () => this.#minimized;
  focus = () => {};

  async loadFile(path: string, { query = {} }: { query?: Record<string, string> } = {}): Promise<void> {
    const address = pathToFileURL(path);
    address.search = new URLSearchParams(query).toString();
    const loaded = this.webContents.load(address.href);
    // Fired from a later turn of the event loop without waiting for the load, so a caller can
    // still add a listener right after calling `loadFile`. A window closed by then stays silent.
    setImmediate(() => !this.#destroyed && this.emit("ready-to-show"));
    await loaded;
  }

  show = () =>
    this.#change(
      () => {
        this.#visible = true;
      },
      this.#visible,
      "show",
    );
  hide = () =>
    this.#change(
      () => {
        this.#visible = false;
      },
      !this.#visible,
      "hide",
    );
  minimize = () =>
    this.#change(
      () => {
        this.#minimized = true;
      },
      this.#minimized,
      "minimize",
    );
  restore = () =>
    this.#change(
      () => {
        this.#minimized = false;
      },
      !this.#minimized,
      "restore",
    );

  /** Makes a change and fires its event, but only if something really changes. */
  #change(apply: () => void, already: boolean, event: string): void {
    if (already) return;
    apply();
    // The page is visible only if the window is shown and not minimized. Calling `show` on a
    // minimized window therefore fires "show", but the page is still told false.
    this.webContents.page.setVisible(this.#visible && !this.#minimized);
    this.emit(event);
  }

  close(): void {
    // A second call does nothing, and the app can keep the window open by refusing "close".
    if (this.#destroyed || refused(this, "close")) return;
    this.#destroyed = true;
    // The page closes before the contents are marked as destroyed, since it is reached through
    // their wrapper. "closed" is fired on the bare window, when `isDestroyed` already returns
    // true.
    this.webContents.page.close();
    this.webContents.destroyed = true;
    this.emit("closed");
    this.#world.app.windowClosed(this);
  }
}
