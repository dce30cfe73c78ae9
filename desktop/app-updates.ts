/*
 * Runs the studio's updates in one of two ways. Where `usesMicrosoftStoreUpdates` applies, a check
 * only looks up availability and leaves the installation to the Store; elsewhere a client is
 * loaded on the first check, downloads by itself and installs on a restart. Statuses that change
 * the state go through `logUpdateStatus`, which numbers, keeps and sends them. The client's events
 * report the progress, not the return value of a check. Nothing can be installed before
 * `update-downloaded`, since only that event sets `ready`.
 */
import type { MessageBoxOptions } from "electron";
import type { AppUpdater } from "electron-updater";
import type { UpdateStatus } from "../renderer/core/desktop-bridge";
import type { Host } from "./host";
import { checkMicrosoftStoreUpdates, usesMicrosoftStoreUpdates } from "./store-updates";

/** The functions that the studio uses of the auto-update client. */
export type UpdateClient = Pick<
  AppUpdater,
  | "autoDownload"
  | "autoInstallOnAppQuit"
  | "allowPrerelease"
  | "forceDevUpdateConfig"
  | "logger"
  | "on"
  | "checkForUpdatesAndNotify"
  | "quitAndInstall"
>;

export interface UpdatePorts {
  /** Loads the update client. This takes time and memory, so it is only called if necessary. */
  loadClient(): Promise<UpdateClient>;
  send(status: UpdateStatus): void;
  openStore(): Promise<void>;
  /** Shows the result of a check that the user asked for. */
  tell(box: MessageBoxOptions): void;
  /** Returns the number of the button, or null if there is no visible window to ask in. */
  ask(box: MessageBoxOptions): Promise<number | null>;
  downloaded(): void;
  /** Reports that the client is about to end the studio, or that it couldn't. */
  quitting(now: boolean): void;
}

export interface AppUpdates {
  checkForUpdates(manual?: boolean): Promise<UpdateStatus>;
  latestUpdateStatus(): UpdateStatus;
  updateDownloaded(): boolean;
  /** Starts the installation. Returns false if there is nothing to install. */
  installDownloadedUpdate(): boolean;
  /** Handles a click on the page's update badge. */
  installUpdate(): Promise<UpdateStatus>;
}

const STORE = { source: "microsoft-store" } as const;

export function createAppUpdates(host: Host, ports: UpdatePorts): AppUpdates {
  let latest: UpdateStatus = Object.freeze({ type: "idle", message: "", sequence: 0 });
  // Holds the promise rather than the loaded client, so checks that overlap while it loads share
  // one load, and the listeners are registered once.
  let client: Promise<UpdateClient> | null = null;
  /** Set once an update is ready to install. Later checks don't change it. */
  let ready: UpdateClient | null = null;
  let asking = false;
  // True from the start of an installation until the client reports an error. It tells a failed
  // installation apart from a failed check or download, for which no quitting was announced.
  let installing = false;

  function logUpdateStatus(status: UpdateStatus): UpdateStatus {
    // The sequence comes after the spread, so one in the given status can't replace it. It starts
    // at 0, so the first logged status gets 1. Freezing lets the same object go to the port and to
    // later callers without either changing it.
    latest = Object.freeze({ ...status, sequence: (latest.sequence ?? 0) + 1 });
    const line = `[updates] ${status.type}${status.message ? `: ${status.message}` : ""}`;
    if (status.type === "error") console.warn(line);
    else console.info(line);
    ports.send(latest);
    return latest;
  }

  async function checkStore(manual: boolean): Promise<UpdateStatus> {
    try {
      const { available, version } = await checkMicrosoftStoreUpdates(host);
      if (!available) {
        return logUpdateStatus({ ...STORE, type: "idle", message: "Microsoft Store is up to date" });
      }
      const message = version ? `Version ${version} is available` : "An update is available";
      const status = logUpdateStatus({ ...STORE, type: "store-available", version, message });
      // A check in the background stops at the status; only one that the user asked for opens the
      // Store.
      if (manual) await ports.openStore();
      return status;
    } catch (error) {
      const message = "Microsoft Store will manage app updates automatically";
      const status = logUpdateStatus({ ...STORE, type: "disabled", message });
      console.warn("[updates] Microsoft Store availability check failed:", messageOf(error));
      if (manual) tell("info", "Updates managed by Microsoft Store", message);
      return status;
    }
  }

  // Failures of loading or checking become an `error` status instead of a rejection. The Store
  // comes first, so the test for packaged builds doesn't apply to it. `OV_FORCE_UPDATER` must be
  // exactly "1"; "true" still gives `disabled`.
  async function checkForUpdates(manual = false): Promise<UpdateStatus> {
    if (usesMicrosoftStoreUpdates(host)) return checkStore(manual);
    if (!host.packaged && host.env.OV_FORCE_UPDATER !== "1") {
      const status = { type: "disabled", message: "Updater only runs in packaged builds" } as const;
      logUpdateStatus(status);
      if (manual) tell("info", "Updates disabled in development", status.message);
      return status;
    }
    try {
      await (await getAutoUpdater()).checkForUpdatesAndNotify();
      // Not logged, because the client's events may have set a newer status by now, such as
      // `idle`, which this one would overwrite.
      return { type: "checking" };
    } catch (error) {
      const status = { type: "error", message: messageOf(error) } as const;
      logUpdateStatus(status);
      if (manual) tell("error", "Update check failed", status.message);
      return status;
    }
  }

  function getAutoUpdater(): Promise<UpdateClient> {
    client ??= ports.loadClient().then(
      (loaded) => {
        // The listeners must be in place before the caller gets the client and starts a check, or
        // its first events would be lost.
        configureUpdates(loaded);
        return loaded;
      },
      (error) => {
        client = null; // the next check tries again
        // Without this the waiting check would go on with an undefined client. `checkForUpdates`
        // turns the error into a status.
        throw error;
      },
    );
    return client;
  }

  function configureUpdates(updater: UpdateClient): void {
    updater.autoDownload = true;
    // After "Later" the update is therefore still installed when the studio quits normally.
    updater.autoInstallOnAppQuit = true;
    updater.allowPrerelease = host.env.OV_ALLOW_PRERELEASE_UPDATES === "1";
    updater.forceDevUpdateConfig = !host.packaged; // `dev-app-update.yml` next to package.json then names the server
    updater.logger = clientLog;

    updater.on("checking-for-update", () => {
      logUpdateStatus({ type: "checking", message: "Checking for updates" });
    });
    updater.on("update-available", ({ version }) => {
      logUpdateStatus({ type: "available", version, message: `Downloading ${version}` });
    });
    updater.on("update-not-available", ({ version }) => {
      logUpdateStatus({ type: "idle", version, message: "No update available" });
    });
    updater.on("download-progress", (progress) => {
      // A missing or NaN percentage counts as 0, and 41.6 becomes "42%".
      const percent = Math.round(progress.percent || 0);
      logUpdateStatus({ type: "downloading", percent, message: `${percent}%` });
    });
    updater.on("update-downloaded", ({ version }) => {
      // Comes before the question, so that the answer "Restart and install" finds something to
      // install.
      ready = updater;
      ports.downloaded();
      logUpdateStatus({ type: "downloaded", version, message: `Version ${version} is ready` });
      void offerInstallation(version);
    });
    updater.on("error", (error) => {
      // An error here means that the studio stays open, so the announced quitting is taken back.
      // `ready` is kept, so another attempt is possible.
      if (installing) ports.quitting(false);
      installing = false;
      logUpdateStatus({ type: "error", message: messageOf(error) });
    });
  }

  async function offerInstallation(version: string): Promise<void> {
    if (asking) return; // a second check found the same update
    asking = true;
    const answer = await ports.ask({
      type: "info",
      title: "Update ready",
      message: `Orvanta Studio ${version} has been downloaded.`,
      detail: "Restart the app to install the update.",
      buttons: ["Restart and install", "Later"],
      defaultId: 0,
      cancelId: 1,
    });
    asking = false;
    // Null (no visible window) and 1 ("Later", or the box was dismissed) both leave the update
    // ready for a later click on the badge.
    if (answer === 0) installDownloadedUpdate();
  }

  function installDownloadedUpdate(): boolean {
    if (!ready) return false;
    installing = true;
    // Announced first, since the client may begin to close the studio during the next call.
    ports.quitting(true);
    // The arguments ask for an installer that isn't silent and for a start of the studio
    // afterwards.
    ready.quitAndInstall(false, true);
    return true;
  }

  function tell(type: "info" | "error", title: string, message: string): void {
    ports.tell({ type, title, message, buttons: ["OK"] });
  }

  return {
    checkForUpdates,
    latestUpdateStatus: () => latest,
    updateDownloaded: () => ready !== null,
    installDownloadedUpdate,

    async installUpdate() {
      // The returned `store-opening` isn't logged, so `latest` stays `store-available` and a
      // second click opens the Store again.
      if (latest.type === "store-available") {
        await ports.openStore();
        return { ...STORE, type: "store-opening" };
      }
      return installDownloadedUpdate()
        ? { type: "installing" }
        : { type: "idle", message: "No downloaded update is ready" };
    },
  };
}

const clientLog = {
  info: (line?: unknown) => console.info("[updater]", line),
  warn: (line?: unknown) => console.warn("[updater]", line),
  error: (line?: unknown) => console.error("[updater]", line),
  debug: (line: string) => console.debug("[updater]", line),
};

function messageOf(error: unknown): string {
  // An error with an empty message falls back to its string form, so `new Error("")` gives
  // "Error". A thrown string is used as it is.
  return (error instanceof Error && error.message) || String(error);
}
