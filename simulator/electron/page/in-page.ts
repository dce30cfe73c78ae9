/*
 * Sets up a browser page so that a bridge script can run in it as in an Electron window. Calls
 * from the page leave as messages through `toElectron`, while channel messages and visibility
 * changes come back through `fromElectron`. The listeners and the visibility flag live in the
 * closure of one `startPage` call, which puts the globals in place before it runs the bridge.
 */
import type { Bench } from "../../bench";
import type { OfferedDevice } from "../session";
import { electronHid } from "./electron-hid";
import { exposed } from "./exposed";

/** All messages from the page to its window. */
export type PageMessage =
  | { ask: "invoke" | "send"; channel: string; args: readonly unknown[] }
  | { ask: "select-hid-device"; devices: OfferedDevice[] }
  | { ask: "device-permission"; device: OfferedDevice }
  | { ask: "navigate" | "open-window"; url: string };

declare global {
  /** Sends a message to the simulated Electron, which also gets the frame of the call. */
  var toElectron: (message: PageMessage) => Promise<unknown>;
  var fromElectron: { push(channel: string, args: unknown[]): void; setVisible(visible: boolean): void };
  var simulator: Bench;
}

type Require = (name: string) => unknown;
type BridgeScript = (require: Require, process: object, exports: object, module: object) => void;

/** Prepares a browser's page like an Electron window, then runs the bridge script. */
export function startPage(process: { platform: string; versions: object }, bridge: BridgeScript): void {
  // Listeners by channel, in order of registration. The arrays are replaced, not changed in place,
  // so a listener that adds or removes one during a push doesn't disturb the running loop.
  const listeners = new Map<string, ((event: object, ...args: unknown[]) => void)[]>();
  const heard = (channel: string) => listeners.get(channel) ?? [];
  let hidden = false;

  const ipcRenderer = {
    // Cloning comes before sending, so an argument that can't be cloned, such as a function,
    // throws here and no message leaves.
    invoke: (channel: string, ...args: unknown[]) =>
      toElectron({ ask: "invoke", channel, args: structuredClone(args) }),
    send: (channel: string, ...args: unknown[]) =>
      void toElectron({ ask: "send", channel, args: structuredClone(args) }),
    on: (channel: string, listener: () => void) => listeners.set(channel, [...heard(channel), listener]),
    removeListener: (channel: string, listener: () => void) =>
      listeners.set(
        channel,
        heard(channel).filter((other) => other !== listener),
      ),
  };
  const contextBridge = {
    // The property is neither writable nor configurable, so exposing a second API under the same
    // name throws.
    exposeInMainWorld: (name: string, api: unknown) =>
      Object.defineProperty(globalThis, name, { value: exposed(api), enumerable: true }),
  };

  globalThis.fromElectron = {
    push(channel, args) {
      for (const listener of heard(channel)) listener({}, ...args);
    },
    setVisible(visible) {
      // Only a real change fires the event: while `hidden` is false, `setVisible(true)` compares
      // false with false and returns.
      if (hidden === !visible) return;
      hidden = !visible;
      document.dispatchEvent(new Event("visibilitychange"));
    },
  };
  // Own properties of `document` cover the browser's getters, so the page sees the simulated state
  // whatever the real tab does.
  Object.defineProperty(document, "hidden", { get: () => hidden });
  Object.defineProperty(document, "visibilityState", { get: () => (hidden ? "hidden" : "visible") });
  reportLinks();

  const { bench, hid } = electronHid({
    select: (devices) => toElectron({ ask: "select-hid-device", devices }) as Promise<string>,
    allows: (device) => toElectron({ ask: "device-permission", device }) as Promise<boolean>,
  });
  Object.defineProperty(navigator, "hid", { value: hid });
  globalThis.simulator = bench;
  addEventListener("pagehide", () => bench.save());

  const require: Require = (name) => {
    // A sandboxed script can't load anything else, not even files next to it.
    if (name !== "electron") throw new Error(`module not found: ${name}`);
    return { ipcRenderer, contextBridge };
  };
  bridge(require, process, {}, {});
}

/** Stops links from opening, because Electron asks the app first. */
function reportLinks(): void {
  addEventListener("click", (event) => {
    // The target can be an object without `closest`, such as the document itself, hence the
    // optional call.
    const link = (event.target as Element).closest?.("a[href]") as HTMLAnchorElement | null;
    // This listener is on the window, so bubbling handlers of the page run first and can keep a
    // click for themselves. Downloads and links within the page aren't reported either.
    if (!link || event.defaultPrevented || link.download || link.getAttribute("href")?.startsWith("#"))
      return;
    event.preventDefault();
    void toElectron({ ask: link.target ? "open-window" : "navigate", url: link.href });
  });
  window.open = (url) => {
    void toElectron({ ask: "open-window", url: new URL(url ?? "about:blank", location.href).href });
    return null;
  };
}
