// Runs before the page and separately from its scripts. It may only require `electron`, so it is built into one file.
import { contextBridge, ipcRenderer } from "electron";
import type {
  BackgroundPermission,
  BackgroundState,
  DesktopBridge,
  DesktopLifecycle,
  UpdateStatus,
} from "../../renderer/core/desktop-bridge";
import { AUTH_CALLBACK_URL } from "../auth-contract";
import { BACKGROUND_RESPONSE, PUSHES, REQUESTS } from "../channel-names";

const { platform, versions } = process;
const ask = (channel: string, ...args: unknown[]) => ipcRenderer.invoke(channel, ...args);
/**
 * Returned for a listener that isn't a function, so the page can call the result of a subscription
 * without checking it.
 */
const nothing = () => {};

/**
 * The page gets these functions and never `ipcRenderer` itself, so it can only reach the channels
 * named here. `lifecycle()` and `authCallbacks()` run while this object is built, so they already
 * listen to the shell before the page can subscribe.
 */
const bridge: DesktopBridge = {
  platform,
  authRedirectUrl: AUTH_CALLBACK_URL,
  versions: { chrome: versions.chrome ?? "", electron: versions.electron ?? "" },
  getAppVersion: () => ask(REQUESTS.appVersion),
  getPublicAuthConfig: () => ask(REQUESTS.publicAuthConfig),
  lifecycle: lifecycle(),
  headsetAudio: {
    getState: () => ask(REQUESTS.audioState),
    applyState: (targets) => ask(REQUESTS.applyAudioState, targets),
    setVolume: (flow, value) => ask(REQUESTS.setVolume, flow, value),
    setMute: (flow, muted) => ask(REQUESTS.setMute, flow, Boolean(muted)),
  },
  headsetEqualizer: {
    getState: () => ask(REQUESTS.equalizerState),
    setEnabled: (enabled) => ask(REQUESTS.setEqualizerEnabled, Boolean(enabled)),
    setBand: (band, value) => ask(REQUESTS.setEqualizerBand, band, value),
    // Typed arrays become plain lists and missing bands an empty one, so the shell gets the same
    // form in each case.
    setState: (enabled, bands) => ask(REQUESTS.setEqualizerState, Boolean(enabled), Array.from(bands ?? [])),
  },
  headsetDriver: { install: () => ask(REQUESTS.installDriver) },
  headsetHid:
    platform === "win32"
      ? {
          query: (command) => ask(REQUESTS.queryHeadset, command),
          setFeature: (payload) => ask(REQUESTS.setHeadsetFeature, Array.from(payload ?? [])),
        }
      : null,
  mouseHid:
    platform === "win32"
      ? { tormakV2ReadShort: (commands) => ask(REQUESTS.readMouseShort, Array.from(commands ?? [])) }
      : null,
  openExternalAuth: (url) => ask(REQUESTS.openExternalAuth, url),
  onAuthCallback: authCallbacks(),
  checkForUpdates: () => ask(REQUESTS.checkForUpdates),
  getUpdateStatus: () => ask(REQUESTS.updateStatus),
  installUpdate: () => ask(REQUESTS.installUpdate),
  onUpdateStatus(listener) {
    if (typeof listener !== "function") return nothing;
    // Leaves out the event, which carries Electron's objects. Each subscription has its own
    // wrapper, and removing it later needs this same function.
    const deliver = (_event: unknown, status: UpdateStatus) => listener(status);
    ipcRenderer.on(PUSHES.updateStatus, deliver);
    return () => {
      ipcRenderer.removeListener(PUSHES.updateStatus, deliver); // it returns `ipcRenderer`, which the page must not get
    };
  },
};

contextBridge.exposeInMainWorld("ovDesktop", bridge);
markDocument();

/**
 * Keeps one handler that decides whether the window may be hidden, but a set of listeners for the
 * state. Two handlers could contradict each other, so a later one replaces the earlier.
 */
function lifecycle(): DesktopLifecycle {
  const stateListeners = new Set<(state: BackgroundState) => void>();
  let prepare: (() => Promise<BackgroundPermission>) | null = null;

  ipcRenderer.on(PUSHES.prepareBackground, async (_event, request) => {
    // The request's id goes back with the answer, so that the two can be matched. `permission`
    // turns a failing handler into a refusal, so the shell gets an answer in that case too.
    ipcRenderer.send(BACKGROUND_RESPONSE, Number(request?.id), await permission());
  });
  ipcRenderer.on(PUSHES.backgroundState, (_event, pushed) => {
    const state: BackgroundState = Object.freeze({
      backgrounded: pushed?.backgrounded === true,
      reason: pushed?.reason ?? "window",
    });
    for (const listener of stateListeners) listener(state);
  });

  async function permission(): Promise<BackgroundPermission> {
    if (!prepare) return { allowed: true, reason: "" };
    try {
      const answer: Partial<BackgroundPermission> | null = await prepare();
      // Only a real `true` allows it: "yes", a missing field or no answer at all count as a
      // refusal. The reason becomes text, so 7 arrives as "7".
      return { allowed: answer?.allowed === true, reason: String(answer?.reason ?? "") };
    } catch (error) {
      // A handler may reject with nothing, and destructuring undefined would throw here. A thrown
      // string has no `message` and gets the general text below.
      const { message } = (error ?? {}) as Partial<Error>;
      return {
        allowed: false,
        reason: message || "Orvanta Studio could not enter background mode safely.",
      };
    }
  }

  return {
    onPrepareBackground(handler) {
      prepare = typeof handler === "function" ? handler : null;
      return () => {
        // If A was replaced by B, the function returned for A must not remove B.
        if (prepare === handler) prepare = null;
      };
    },
    onBackgroundState(listener) {
      if (typeof listener !== "function") return nothing;
      stateListeners.add(listener);
      return () => stateListeners.delete(listener);
    },
  };
}

/**
 * Returns the function that adds a listener for sign-ins. A callback that arrives earlier waits for the first listener.
 */
function authCallbacks(): DesktopBridge["onAuthCallback"] {
  const listeners = new Set<(url: string) => void>();
  const pending: string[] = [];

  ipcRenderer.on(PUSHES.authCallback, (_event, url: string) => {
    // Depends on the present listeners, not on whether there ever was one: once the last has left,
    // callbacks wait again.
    if (listeners.size === 0) pending.push(url);
    for (const listener of listeners) listener(url);
  });

  return (listener) => {
    if (typeof listener !== "function") return nothing;
    listeners.add(listener);
    // `splice(0)` empties the queue before the first delivery, so no later listener receives the
    // same sign-in again.
    for (const url of pending.splice(0)) listener(url);
    return () => listeners.delete(listener);
  };
}

/** Marks the document as running in the desktop app, where the page draws its own title bar. */
function markDocument(): void {
  const mark = () => document.documentElement.classList.add("is-desktop-app", `is-desktop-${platform}`);
  // This code can run before the document has its root element; the class is then added once the
  // document has been parsed.
  if (document.documentElement) mark();
  else document.addEventListener("DOMContentLoaded", mark, { once: true });
}
