/*
 * Checks how the app looks for updates, reports them and installs them, with a fake download
 * client and with a simulated Microsoft Store. `updates` builds the object under test and records
 * what it does in the variables below: statuses in `sent`, dialogs in `boxes` and announced exits
 * in `quitting`. The tests then play the client's part by emitting its events, or let the
 * simulated Windows answer for the Store. Everything recorded is reset before each test.
 */
import { EventEmitter } from "node:events";
import type { MessageBoxOptions } from "electron";
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import type { UpdateStatus } from "../renderer/core/desktop-bridge";
import { type PlayScript, PROGRAMS_START, SimulatedWindows } from "../simulator/windows/powershell";
import { createAppUpdates, type UpdateClient } from "./app-updates";
import type { Host } from "./host";
import { parseMicrosoftStoreUpdateResult } from "./store-updates";
import { testHost } from "./test/host";

let sent: UpdateStatus[];
let boxes: MessageBoxOptions[];
let quitting: boolean[];
/**
 * What the user picks in a dialog. null stands for no choice, so a question by itself starts
 * nothing.
 */
let answer: number | null;
let client: EventEmitter & UpdateClient;
const openStore = vi.fn(async () => {});
/**
 * Reads `client` when called, so it returns the one that beforeEach has made for the current test.
 */
const loadClient = vi.fn(async () => client);

beforeEach(() => {
  sent = [];
  boxes = [];
  quitting = [];
  answer = null;
  client = Object.assign(new EventEmitter(), {
    checkForUpdatesAndNotify: vi.fn(async () => null),
    quitAndInstall: vi.fn(),
  }) as never;
  // These two mocks are shared by all tests, so calls counted in one test would spoil the counts
  // of the next.
  vi.clearAllMocks();
  for (const level of ["info", "warn"] as const) vi.spyOn(console, level).mockReturnValue();
});

/**
 * The facts replace the default as a whole: `updates({})` isn't packaged and so behaves as in
 * development.
 */
function updates(facts: Partial<Host> = { packaged: true }) {
  return createAppUpdates(testHost(facts), {
    loadClient,
    openStore,
    send: (status) => void sent.push(status),
    ask: async (box) => {
      boxes.push(box);
      return answer;
    },
    tell: (box) => void boxes.push(box),
    downloaded() {},
    quitting: (now) => void quitting.push(now),
  });
}

it("reports each step of a download, asks once, and installs when requested", async () => {
  const app = updates();
  // The client is loaded by the first check, not when the object is created.
  expect(loadClient).not.toHaveBeenCalled();
  await expect(app.checkForUpdates()).resolves.toEqual({ type: "checking" });
  expect(client).toMatchObject({ autoDownload: true, allowPrerelease: false });
  // Nothing is downloaded yet, so a request to install changes nothing and must not reach the
  // client.
  await expect(app.installUpdate()).resolves.toMatchObject({ type: "idle" });

  client.emit("checking-for-update");
  client.emit("update-available", { version: "2.0.0" });
  client.emit("download-progress", { percent: 41.6 });
  client.emit("update-downloaded", { version: "2.0.0" });
  // The repeated event gets a status of its own, but the user isn't asked a second time.
  client.emit("update-downloaded", { version: "2.0.0" });
  expect(sent.map(({ type, sequence }) => `${sequence} ${type}`)).toEqual([
    "1 checking",
    "2 available",
    "3 downloading",
    "4 downloaded",
    "5 downloaded",
  ]);
  // 41.6 is rounded to 42, both in the number and in the text.
  expect(sent[2]).toMatchObject({ percent: 42, message: "42%" });
  expect(boxes).toHaveLength(1);

  await expect(app.installUpdate()).resolves.toEqual({ type: "installing" });
  // For electron-updater, these arguments mean that the installer is shown and the app starts
  // again afterwards.
  expect(client.quitAndInstall).toHaveBeenCalledWith(false, true);
  // The app has already announced that it is quitting, so a failure now has to take that back. The
  // download stays ready for another try.
  client.emit("error", new Error("The installer could not be started."));
  expect(quitting).toEqual([true, false]); // the next close of the window hides it again
  expect(app.updateDownloaded()).toBe(true);
});

it("shows why a check failed only if the user asked for it, and tries again next time", async () => {
  const app = updates();
  // Only the first load fails. If the failed attempt were kept, the later checks couldn't reach
  // the client.
  loadClient.mockRejectedValueOnce(new Error("No connection."));
  await expect(app.checkForUpdates()).resolves.toMatchObject({ type: "error" });
  expect(boxes).toEqual([]);
  // This time the client loads and its check fails. The user asked for this one, so a dialog
  // appears.
  vi.mocked(client.checkForUpdatesAndNotify).mockRejectedValueOnce(new Error("No connection."));
  await app.checkForUpdates(true);
  expect(boxes).toMatchObject([{ title: "Update check failed", message: "No connection." }]);
  await expect(app.checkForUpdates()).resolves.toEqual({ type: "checking" });
});

it("in development, updates are disabled unless they are being tested", async () => {
  await expect(updates({}).checkForUpdates(true)).resolves.toMatchObject({ type: "disabled" });
  expect(boxes).toMatchObject([{ title: "Updates disabled in development" }]);
  expect(loadClient).not.toHaveBeenCalled();
  await expect(updates({ env: { OV_FORCE_UPDATER: "1" } }).checkForUpdates()).resolves.toEqual({
    type: "checking",
  });
});

it.each([
  ['\r\nLoading\r\n{"available":true,"version":"1.4.2.0"}\r\n \r\n', { available: true, version: "1.4.2" }],
  ['{"available":"true","version":7}', { available: false, version: "" }],
  ["", { available: false, version: "" }],
])("reads the Store's answer %j", (output, result) => {
  expect(parseMicrosoftStoreUpdateResult(output)).toEqual(result);
});

// These tests start real programs and are skipped where that isn't possible.
describe.runIf(PROGRAMS_START)("the Microsoft Store", () => {
  let windows: SimulatedWindows;
  beforeAll(async () => {
    windows = await SimulatedWindows.start();
  });
  afterAll(() => windows.stop());

  it.each<[string, PlayScript, string, boolean]>([
    ["has a newer version", () => ({ available: true, version: "2.0.0.0" }), "store-available", true],
    ["has none", () => ({ available: false }), "idle", false],
    ["gives no valid answer", () => "no JSON", "disabled", false],
  ])("%s", async (_name, play, type, opens) => {
    windows.play = play;
    const store = updates({ platform: "win32", packaged: true, storeBuild: true, env: windows.env });
    await expect(store.checkForUpdates(true)).resolves.toMatchObject({ type, source: "microsoft-store" });
    // The Store opens during the check itself, and only if it has something newer.
    expect(openStore).toHaveBeenCalledTimes(opens ? 1 : 0);
    // A build from the Store gets its updates there, so the download client must stay unused.
    expect(loadClient).not.toHaveBeenCalled();
    if (opens) await expect(store.installUpdate()).resolves.toMatchObject({ type: "store-opening" });
  });
});
