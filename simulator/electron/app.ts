/*
 * Plays the `electron.app` object for one start of the app, from becoming ready to ending. The
 * constructor schedules readiness, which creates the user data folder, emits "ready" and then
 * resolves `whenReady`. Ending goes through `quit`, which asks listeners and windows first, then
 * releases the lock held at the computer and resolves `ended`. Readiness, quitting and window
 * closing share one flag, so an app that quits before it is ready never becomes ready.
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import type { Computer } from "./computer";
import { EventEmitter, refused } from "./events";

interface Closable {
  close(): void;
  isDestroyed(): boolean;
}

export interface AppOptions {
  computer: Computer;
  /** Command line, beginning with the executable. */
  argv: readonly string[];
  packaged: boolean;
  appFolder: string;
  version: string;
}

/** Replaces `electron.app` for one run of the app. */
export class SimulatedApp extends EventEmitter {
  readonly argv: readonly string[];
  readonly isPackaged: boolean;
  name = "orvanta-studio";
  readonly switches: string[] = [];
  readonly protocolClients: unknown[][] = [];
  readonly windows = new Set<Closable>();
  readonly commandLine = { appendSwitch: (name: string) => void this.switches.push(name) };
  /** Resolves when the process has ended. */
  readonly ended: Promise<void>;
  #end = () => {};
  #ready = false;
  #quitting = false;
  readonly #options: AppOptions;
  readonly #paths: Record<string, string>;
  readonly #whenReady: Promise<void>;

  constructor(options: AppOptions) {
    super();
    this.#options = options;
    this.argv = options.argv;
    this.isPackaged = options.packaged;
    const { folder } = options.computer;
    this.#paths = {
      appData: folder,
      userData: join(folder, "Orvanta Studio"),
      temp: join(folder, "temp"),
    };
    this.ended = new Promise((end) => {
      this.#end = end;
    });
    this.#whenReady = new Promise((ready) => {
      // Waits until the synchronous code after construction has run, so that it can still change
      // paths and add listeners for "ready".
      setImmediate(() => {
        if (this.#quitting) return;
        mkdirSync(this.getPath("userData"), { recursive: true });
        this.#ready = true;
        this.emit("ready");
        ready();
      });
    });
  }

  getVersion = () => this.#options.version;
  getName = () => this.name;
  setName = (name: string) => {
    this.name = name;
  };
  setAppUserModelId = () => {};
  getAppPath = () => this.#options.appFolder;
  whenReady = () => this.#whenReady;
  isReady = () => this.#ready;
  /**
   * The lock belongs to the "userData" path at the moment of this call, so `setPath` has to come
   * first.
   */
  requestSingleInstanceLock = () => this.#options.computer.takeLock(this);

  getPath(name: string): string {
    const path = this.#paths[name];
    if (!path) throw new Error(`Failed to get '${name}' path`);
    return path;
  }

  setPath(name: string, path: string): void {
    this.#paths[name] = path;
  }

  setAsDefaultProtocolClient(...client: unknown[]): boolean {
    this.protocolClients.push(client);
    return true;
  }

  /** Closes all windows. If one refuses, the app keeps running. */
  quit(): void {
    if (this.#quitting) return;
    this.#quitting = true;
    if (this.#ready) {
      if (refused(this, "before-quit") || !this.#closeWindows()) {
        // Allows a later attempt. Windows that closed before the refusal stay closed.
        this.#quitting = false;
        return;
      }
      this.emit("will-quit", {});
    }
    this.emit("quit", {}, 0);
    this.#options.computer.ended(this);
    this.#end();
  }

  #closeWindows(): boolean {
    for (const window of [...this.windows]) {
      window.close();
      if (!window.isDestroyed()) return false;
    }
    return true;
  }

  windowClosed(window: Closable): void {
    this.windows.delete(window);
    if (this.windows.size > 0 || this.#quitting) return;
    // `emit` returns false when nobody listens. Only then does closing the last window quit the
    // app; a listener has to decide for itself.
    if (!this.emit("window-all-closed")) this.quit();
  }

  /** Starts the app a second time. Chromium adds its own switches and changes the order of the arguments. */
  startedAgain([executable = "", ...args]: readonly string[]): void {
    // `["studio", "--a", "x"]` arrives as `["studio", "--allow-file-access-from-files", "x",
    // "--a"]`, so the app can't rely on positions after the first.
    const argv = [executable, "--allow-file-access-from-files", ...args.toReversed()];
    void this.#whenReady.then(() => this.emit("second-instance", {}, argv, this.#options.computer.folder));
  }
}
