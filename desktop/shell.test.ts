/*
 * Starts the whole shell on a simulated Electron and checks what the user, the system and the page
 * notice. Each call of `start` is one start of the program. Those within a test share one
 * `Computer`, so a second start meets the first as it would on a real system. Messages to the page
 * are recorded and read with `heard`, while `answer` and `ask` send in the other direction. The
 * shell works asynchronously, so tests usually wait with `settled` or for a message box before
 * they check the outcome.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { Computer } from "../simulator/electron/computer";
import { type SilentPage, type SimulatedElectron, simulateElectron } from "../simulator/electron/electron";
import type { Host } from "./host";
import { startShell } from "./shell";
import { testHost } from "./test/host";

/**
 * Tests append different codes, so that they can tell which sign-in arrived.
 */
const CALLBACK = "ov-he-studio://auth/callback?code=";

let computer: Computer;
let running: SimulatedElectron[];

beforeEach(() => {
  computer = new Computer();
  running = [];
  // Keeps the test output quiet, and lets a test check which warnings were written.
  for (const level of ["info", "warn", "error"] as const) vi.spyOn(console, level).mockReturnValue();
});

// The programs quit first and get time to finish, because they may still use the computer's folder
// until then.
afterEach(async () => {
  for (const { app } of running) app.quit();
  await settled();
  computer.throwAway();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

async function start(facts: Partial<Host> & { flags?: string[] } = {}): Promise<SimulatedElectron> {
  // Flags aren't facts of the host. They are added to its arguments, and both the simulated
  // Electron and the shell get the same list.
  const { flags = [], ...rest } = facts;
  const host = testHost(rest);
  const argv = [...host.argv, ...flags];
  const electron = simulateElectron({
    computer,
    argv,
    packaged: host.packaged,
    appFolder: String(host.argv[1]),
    version: "1.2.3",
  });
  running.push(electron);
  // The update client can't be loaded here, and the shell has to work without it.
  startShell(electron.module, { ...host, argv }, () => Promise.reject(new Error("no client")));
  await settled();
  return electron;
}

/**
 * Waits for two rounds of the event loop, so that work which is only queued during the first round
 * can run as well.
 */
const settled = () => new Promise((resolve) => setImmediate(() => setImmediate(resolve)));
/**
 * Takes the newest window. After a window was closed and opened again, `heard` therefore only
 * returns what the new page received.
 */
const page = ({ windows }: SimulatedElectron) => windows.at(-1)?.webContents.page as SilentPage;
const heard = (electron: SimulatedElectron, channel: string) =>
  page(electron)
    .heard.filter(([name]) => name === channel)
    .map(([, payload]) => payload);

/** Answers the shell's question like the page. */
function answer(
  electron: SimulatedElectron,
  decision: unknown,
  { id = 0, from = "file:///page" } = {},
): void {
  // Without an `id`, this answers the latest question. Another `id` or sender simulates an answer
  // that the shell must ignore.
  const asked = heard(electron, "app:prepare-background") as { id: number }[];
  const host = electron.windows.at(-1)?.host;
  host?.send(from, "app:background-response", [id || asked.at(-1)?.id, decision]);
}

const keepRunning = (electron: SimulatedElectron) =>
  electron.desk.click("menu", "Keep Running in Background");

describe("starting", () => {
  it("opens one dark window with the studio's page, and tells the page that it is visible", async () => {
    // The model is given without the preview flag, so it must not appear in the page's address
    // below.
    const electron = await start({ flags: ["--ov-corda-test", "--preview-model=OV87RPRO"] });
    const [window] = electron.windows;
    expect(electron.windows).toHaveLength(1);
    expect(window?.isVisible()).toBe(true);
    expect(window?.webContents.getURL()).toMatch(/^file:\/\/\/.*\/dist\/page\/index\.html\?ov_corda_test=1$/);
    expect(window?.options).toMatchObject({ webPreferences: { sandbox: true, contextIsolation: true } });
    expect(heard(electron, "app:background-state")).toContainEqual({ backgrounded: false, reason: "window" });
    // The window is already visible, so the tray has nothing to open.
    expect(electron.desk.item("tray", "Open Orvanta Studio").enabled).toBe(false);
  });

  it("a second start shows the window, passes on its sign-in, and ends", async () => {
    // The first studio starts hidden, so its window can only become visible through the second
    // start.
    const first = await start({ flags: ["--ov-automation-hidden"] });
    expect(first.windows[0]?.isVisible()).toBe(false);
    const second = await start({ flags: [`${CALLBACK}1`] });
    await second.app.ended;
    await settled();
    expect(second.windows).toHaveLength(0);
    expect(first.windows[0]?.isVisible()).toBe(true);
    expect(heard(first, "auth:callback")).toEqual([`${CALLBACK}1`]);
  });

  it("a sign-in that started the studio waits for the page, and the preview runs as a separate studio", async () => {
    const studio = await start({ flags: [`${CALLBACK}2`] });
    // An ordinary second start would end without a window, as in the test above. The preview has
    // its own user data, so it runs beside the studio.
    const preview = await start({ flags: ["--ov-r-pro-preview", "--preview-model=OV87RPRO"] });
    expect(heard(studio, "auth:callback")).toEqual([`${CALLBACK}2`]);
    expect(preview.windows[0]?.webContents.getURL()).toMatch(/\?ov_r_pro_preview=1&model=OV87RPRO$/);
  });

  it("works without a picture for the tray", async () => {
    // This folder doesn't exist, so loading the picture fails.
    const folders = { ...testHost().folders, trayImages: join(computer.folder, "none") };
    const { desk, windows } = await start({ folders });
    expect(desk.tray).toBeNull();
    expect(windows).toHaveLength(1);
    expect(console.warn).toHaveBeenCalledWith("Tray icon could not be loaded.");
  });
});

describe("closing and hiding", () => {
  it("closing the window ends the studio, except on macOS, where a click on the dock opens a new window", async () => {
    const linux = await start();
    linux.windows[0]?.close();
    await linux.app.ended;

    const mac = await start({ platform: "darwin" });
    mac.windows[0]?.close();
    await settled();
    // The system sends this event when the user clicks the app's icon in the dock.
    mac.app.emit("activate");
    await settled();
    expect(mac.windows).toHaveLength(2);
    // Both windows share a session, but a device request must only be answered once.
    expect(mac.session.listenerCount("select-hid-device")).toBe(1);
  });

  it("in background mode, closing the window hides it in the tray as soon as the page agrees", async () => {
    const electron = await start();
    keepRunning(electron);
    // Nothing is awaited before this, so the preference must be on disk as soon as the click was
    // handled.
    expect(readFileSync(join(electron.app.getPath("userData"), "desktop-preferences.json"), "utf8")).toBe(
      '{\n  "keepRunningInBackground": true\n}\n',
    );
    const [window] = electron.windows;
    // Closing and the tray's command both want to hide the window. The page must still get only
    // one question, with the id 1.
    window?.close();
    electron.desk.click("tray", "Hide Orvanta Studio");
    expect(heard(electron, "app:prepare-background")).toEqual([{ id: 1 }]);

    // Neither answer counts: the first comes from another page, and the second names a question
    // that was never asked.
    answer(electron, { allowed: true }, { from: "https://elsewhere.example/" });
    answer(electron, { allowed: true }, { id: 7 });
    await settled();
    expect(window?.isVisible()).toBe(true);

    answer(electron, { allowed: true });
    await settled();
    expect(window?.isVisible()).toBe(false);
    expect(heard(electron, "app:background-state").at(-1)).toEqual({ backgrounded: true, reason: "tray" });

    electron.desk.click("tray", "Open Orvanta Studio");
    expect(window?.isVisible()).toBe(true);
    // Background mode only changes what closing the window does. Quitting must still end the
    // program.
    electron.desk.click("tray", "Quit Orvanta Studio");
    await electron.app.ended;
  });

  it("if the page refuses, the window stays and shows up to 240 characters of the reason", async () => {
    const electron = await start();
    electron.desk.click("menu", "Hide to Tray");
    // Text such as "yes" doesn't count as consent, and neither does the number 1 below. The reason
    // is cut from 300 to 240 characters.
    answer(electron, { allowed: "yes", reason: "x".repeat(300) });
    const box = await electron.desk.box("Orvanta Studio must stay open");
    expect(box.message).toBe("x".repeat(240));
    box.press("OK");
    await settled();
    expect(electron.windows[0]?.isVisible()).toBe(true);

    electron.desk.click("menu", "Hide to Tray");
    // This refusal has no reason, so the box shows the shell's own message.
    answer(electron, { allowed: 1 });
    const { message } = await electron.desk.box("Orvanta Studio must stay open");
    expect(message).toBe("Finish the current device operation before hiding Orvanta Studio.");
  });

  it("if the page takes too long, the window stays and the page continues", async () => {
    const electron = await start();
    // Only the timeouts are simulated. `settled` needs a real `setImmediate`, also in the cleanup
    // if this test fails halfway.
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    electron.desk.click("menu", "Hide to Tray");
    // Remembers how many messages there were, so that the last check only sees those sent after
    // the wait.
    const before = heard(electron, "app:background-state").length;
    vi.advanceTimersByTime(4000);
    vi.useRealTimers();
    const { message } = await electron.desk.box("Orvanta Studio must stay open");
    expect(message).toMatch(/still preparing/);
    // The page was asked to prepare for the background. This message tells it that the window
    // stays, so that it can continue.
    expect(heard(electron, "app:background-state").slice(before)).toEqual([
      { backgrounded: false, reason: "window" },
    ]);
  });

  it("handles a window that is closed while the page is asked or a box is open", async () => {
    // On macOS the program survives the closing of its window, so one test can cover both cases.
    // Background mode is off, so `close` really closes the window.
    const electron = await start({ platform: "darwin" });
    electron.desk.click("menu", "Hide to Tray");
    electron.windows[0]?.close();
    await settled();
    electron.app.emit("activate");
    await settled();
    electron.desk.click("menu", "Hide to Tray");
    answer(electron, { allowed: false });
    await electron.desk.box("Orvanta Studio must stay open");
    // The box belongs to this window and must disappear with it.
    electron.windows[1]?.close();
    await settled();
    expect(electron.desk.openBoxes).toEqual([]);
  });

  it("shows no message if the studio quits while the page is asked", async () => {
    const electron = await start();
    electron.desk.click("menu", "Hide to Tray");
    // The question is still open at this moment. Quitting ends it, but must not be treated like a
    // refusal, which would show a box.
    electron.app.emit("before-quit", {});
    await settled();
    expect(electron.desk.openBoxes).toEqual([]);
  });

  it("a crashed page is reloaded, and the window can be closed before that", async () => {
    const electron = await start();
    keepRunning(electron);
    const [window] = electron.windows;
    const before = heard(electron, "app:background-state").length;
    window?.webContents.emit("render-process-gone", {}, { reason: "crashed" });
    // A crashed page can't answer, so the window is hidden without a question. Waiting for an
    // answer would only delay it.
    window?.close();
    await settled();
    expect(window?.isVisible()).toBe(false);
    expect(heard(electron, "app:prepare-background")).toEqual([]);
    // More messages than before show that the page was told its state again after the crash.
    expect(heard(electron, "app:background-state").length).toBeGreaterThan(before);
  });

  it("if a preference can't be saved, it and its check marks stay unchanged", async () => {
    const electron = await start();
    // The user data now lies below an ordinary file. No folder can be created there, so saving
    // fails on every system.
    writeFileSync(join(computer.folder, "file"), "");
    electron.app.setPath("userData", join(computer.folder, "file", "below"));
    keepRunning(electron);
    // The menu and the tray each show a check mark for the same preference, and neither may differ
    // from what is saved.
    expect(electron.desk.item("menu", "Keep Running in Background").checked).toBe(false);
    expect(electron.desk.item("tray", "Keep running in background").checked).toBe(false);
    await electron.desk.box("Setting not saved");
  });
});

describe("addresses", () => {
  // The dropped file shows that a `file:` address alone isn't enough to be opened. Web addresses
  // go to the system's browser, and others are dropped.
  it.each([
    ["file:///home/someone/dropped.html", []],
    ["https://orvanta.example/manual", ["https://orvanta.example/manual"]],
    ["javascript:alert(1)", []],
  ])("the window doesn't open %s", async (address, opened) => {
    const { desk, windows } = await start();
    const [window] = windows;
    const home = window?.webContents.getURL();
    await window?.host.navigate(address);
    window?.host.openWindow(address);
    expect(window?.webContents.getURL()).toBe(home);
    // Each address was tried twice, as a navigation and as a new window, so an accepted one is
    // opened twice.
    expect(desk.openedAddresses).toEqual([...opened, ...opened]);
  });

  it("can reload its own page, and accepts a sign-in from a link", async () => {
    const electron = await start();
    const [window] = electron.windows;
    // The address differs from the current one only after the `#`, so it still counts as the
    // studio's page.
    await window?.host.navigate(`${window.webContents.getURL()}#top`);
    expect(window?.webContents.getURL()).toMatch(/#top$/);
    // The window doesn't load this link. The shell catches it and passes it on to the page as a
    // message.
    await window?.host.navigate(`${CALLBACK}3`);
    expect(heard(electron, "auth:callback")).toEqual([`${CALLBACK}3`]);
  });
});

describe("requests of the page", () => {
  const ask = ({ windows }: SimulatedElectron, channel: string, from = "file:///page", ...args: unknown[]) =>
    windows.at(-1)?.host.invoke(from, channel, args);

  it("device controls only answer the studio's own page", async () => {
    const electron = await start();
    const refusal = "available only to the local Studio renderer";
    // The calls have no arguments, but the error is about the sender, so the sender is checked
    // first.
    for (const channel of ["headset:driver:install", "mouse:tormak-v2:read-short", "headset:hid:query"]) {
      await expect(ask(electron, channel, "https://elsewhere.example/")).rejects.toThrow(refusal);
    }
    // The studio's own page gets an answer even where the function isn't supported, instead of an
    // error.
    await expect(ask(electron, "headset:audio:get-state")).resolves.toMatchObject({ supported: false });
    await expect(ask(electron, "app:get-version")).resolves.toBe("1.2.3");
  });

  it("only opens the backend's own sign-in page", async () => {
    const electron = await start();
    const open = (url: string) => ask(electron, "auth:open-external", "file:///page", url);
    // The path is the right one, so only the host can be the reason for the refusal.
    await expect(open("https://elsewhere.example/auth/v1/authorize")).rejects.toThrow("Refusing to open");
    const url = "https://backend.orvanta.example/auth/v1/authorize?provider=google";
    await expect(open(url)).resolves.toBe(true);
    expect(electron.desk.openedAddresses).toEqual([url]);
  });
});
