/*
 * Tests the bridge against a mocked `electron`, in which an event emitter replaces `ipcRenderer`.
 * The bridge registers its listeners and exposes its object while it loads, so it is imported anew
 * before each test. The tests then play the shell through `push` and the page through `bridge`,
 * and find the answers sent to the shell in `shell.answers`.
 */
import { EventEmitter } from "node:events";
import { beforeEach, expect, it, vi } from "vitest";
import type { DesktopBridge } from "../../renderer/core/desktop-bridge";

/**
 * Hoisted because `vi.mock` is moved above the imports, and its factory may only use variables
 * that exist by then.
 */
const shell = vi.hoisted(() => ({ answers: [] as unknown[][], bridge: null as unknown }));
let ipcRenderer: EventEmitter;
let bridge: DesktopBridge;

vi.mock("electron", () => ({
  contextBridge: {
    exposeInMainWorld(_name: string, api: unknown) {
      shell.bridge = api;
    },
  },
  // A getter, because the emitter is replaced before each test; a plain property would keep the
  // value from when the factory ran.
  get ipcRenderer() {
    return ipcRenderer;
  },
}));

beforeEach(async () => {
  ipcRenderer = Object.assign(new EventEmitter(), {
    // Resolves with its own arguments, so a test can compare exactly what would reach the shell.
    invoke: async (...call: unknown[]) => call,
    send: (...answer: unknown[]) => void shell.answers.push(answer),
  });
  shell.answers.length = 0;
  vi.stubGlobal("document", { documentElement: { classList: { add() {} } } });
  // Without this the import would return the module already loaded, whose listeners are on the
  // previous test's emitter.
  vi.resetModules();
  await import("./bridge");
  bridge = shell.bridge as DesktopBridge;
});

const push = (channel: string, payload: unknown) => ipcRenderer.emit(channel, {}, payload);

it("keeps sign-ins until the page listens, and passes them only to its first listener", () => {
  push("auth:callback", "first");
  push("auth:callback", "second");
  const heard: string[] = [];
  const stop = bridge.onAuthCallback((url) => heard.push(`a ${url}`));
  bridge.onAuthCallback((url) => heard.push(`b ${url}`));
  push("auth:callback", "third");
  // Afterwards only `b` is left, so "fourth" reaches it alone. `b` never gets "first" and
  // "second", because `a` had emptied the queue.
  stop();
  push("auth:callback", "fourth");
  expect(heard).toEqual(["a first", "a second", "a third", "b third", "b fourth"]);
});

it.each([
  ["yes if the page has no listener", null, { allowed: true, reason: "" }],
  ["yes if the page agrees", () => ({ allowed: true }), { allowed: true, reason: "" }],
  [
    "no if the answer isn't a boolean",
    () => ({ allowed: "yes", reason: 7 }),
    { allowed: false, reason: "7" },
  ],
  ["no without an answer", () => undefined, { allowed: false, reason: "" }],
  [
    "no if the page fails",
    () => {
      throw new Error("busy");
    },
    { allowed: false, reason: "busy" },
  ],
  [
    "no if the page fails without a message",
    () => Promise.reject(),
    { allowed: false, reason: "Orvanta Studio could not enter background mode safely." },
  ],
])("may the window be hidden? %s", async (_name, handler, decision) => {
  if (handler) {
    const stopFirst = bridge.lifecycle.onPrepareBackground(async () => ({ allowed: false, reason: "old" }));
    bridge.lifecycle.onPrepareBackground(handler as never);
    stopFirst(); // it was replaced, so this changes nothing
  }
  push("app:prepare-background", { id: 4 });
  // The answer is sent only after the handler's promise has settled, so the expectation is
  // repeated until it holds.
  await vi.waitFor(() => expect(shell.answers).toEqual([["app:background-response", 4, decision]]));
});

it("reports background changes to the page's listeners as plain values", () => {
  const listener = vi.fn();
  bridge.lifecycle.onBackgroundState(listener);
  // 1 is truthy but not `true`, so it must arrive as false, and the missing reason as "window".
  push("app:background-state", { backgrounded: 1 });
  push("app:background-state", { backgrounded: true, reason: "tray" });
  expect(listener.mock.calls).toEqual([
    [{ backgrounded: false, reason: "window" }],
    [{ backgrounded: true, reason: "tray" }],
  ]);
});

it("reports an update's progress until the page stops listening, and never passes on Electron's objects", () => {
  const listener = vi.fn();
  const stop = bridge.onUpdateStatus(listener);
  push("updates:status", { type: "checking" });
  // `removeListener` returns the emitter, so a bare `return` of its result would fail here.
  expect(stop()).toBeUndefined();
  push("updates:status", { type: "idle" });
  expect(listener.mock.calls).toEqual([[{ type: "checking" }]]);
});

it("sends plain lists and booleans, and has native device access only on Windows", async () => {
  const { headsetEqualizer, headsetAudio, headsetHid, mouseHid } = bridge;
  await expect(headsetEqualizer.setState(1 as never, Int8Array.of(1, 2))).resolves.toEqual([
    "headset:eq:set-state",
    true,
    [1, 2],
  ]);
  // "false" is a string that isn't empty, so it is converted to true.
  await expect(headsetAudio.setMute("render", "false" as never)).resolves.toContain(true);
  expect([headsetHid, mouseHid].map(Boolean)).toEqual(Array(2).fill(process.platform === "win32"));
});
