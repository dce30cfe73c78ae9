/*
 * Runs a mouse session against a simulated receiver and mouse, and checks both the values it
 * returns and the traffic it causes. Most tests start from a desk that is connected and has read
 * the settings once, so the session's cache is filled and the exchange counter stands at five.
 * They then press buttons, send events or inject faults, and compare the session's answer with the
 * bytes in the simulated mouse. The exchange counts are part of the contract: an extra request
 * fails a test even when the values are right.
 */
import { describe, expect, test } from "vitest";
import type { FaultOptions } from "../../../../simulator/faults";
import type { DeviceHandle } from "../../../../simulator/handle";
import type { SelkaFirmware } from "../../../../simulator/mice/selka";
import { SELKA_MODEL_KEY } from "../../../registry/usb-identities";
import { pause } from "../../hid/pause";
import { SelkaProtocolError } from "../errors";
import type { MouseSettings } from "../mouse-settings";
import { type DeskOptions, deskWith, disguised } from "../test/desk";
import { createSelkaMouseSession, type SelkaMouseSession } from "./session";

const firmwareOf = (mouse: DeviceHandle) => mouse.firmware as SelkaFirmware;

function desk(options: DeskOptions = {}) {
  return deskWith(SELKA_MODEL_KEY, (navigatorRef) => createSelkaMouseSession({ navigatorRef }), options);
}

async function connected() {
  const table = await desk();
  await table.session.connect({ request: false });
  // This first read fills the cache and costs five exchanges: the active profile and its four
  // tables. It also emits "battery" after "connect", which is why later tests skip two events.
  await table.session.readSettings();
  return table;
}

/** Returns a byte from the mouse's own table, whatever its receiver reports. */
function held(mouse: DeviceHandle, table: number, byte: number): number | undefined {
  // Looking into the simulated memory sends nothing, so it can be polled without changing the
  // exchange count. An unknown table or byte gives undefined.
  return firmwareOf(mouse).memory().tables[table]?.[byte];
}

/**
 * The draft has no id. The session assigns one from the button's macro slot, so button index 5
 * yields id 9 and index 4 yields id 5.
 */
const macro = {
  name: "Hi",
  mode: "hold",
  repeat: 1,
  events: [{ action: "press" as const, code: 4, delay: 30 }],
};

test("reads the mouse once, and again only after its profile was switched", async () => {
  const { session, mouse, events } = await connected();
  const settings = await session.readSettings();
  expect(settings).toMatchObject({
    profile: 1,
    identity: { mid: 7, wired: false, maxReportRate: 1000 },
    battery: { level: 87, charging: false },
    reportRate: 1000,
    currentDpiStage: 1,
    sensor: { lod: 1, motionSync: true },
    power: { sleepTime: 10, deepSleep: 10 },
  });
  expect(settings.dpiStages.map(({ x, color }) => `${x} ${color}`)).toEqual([
    "800 #ff0000",
    "1600 #00ff00",
    "2400 #0000ff",
    "4800 #00ffff",
    "8000 #ffff00",
    "16000 #ff00ff",
  ]);
  // The second read in this test came from the cache, so the count is still the five exchanges of
  // connected().
  expect(mouse.exchanges).toBe(5);
  firmwareOf(mouse).keepsEventId = true;
  mouse.press("dpi");
  await pause(5);
  // The session learns the new stage from the event that the press sends, so the cached settings
  // move from stage 1 to 2 while the count stays at five.
  expect((await session.readSettings()).currentDpiStage).toBe(2);
  expect(mouse.exchanges).toBe(5);
  firmwareOf(mouse).tell(0x80, 1, 0);
  await pause(5);
  expect(await session.readSettings()).toEqual({ ...(await session.readSettings({ fresh: true })) });
  // The profile event makes the cached tables useless, so the plain read costs five exchanges and
  // the fresh one another five: 5 + 5 + 5 = 15.
  expect(mouse.exchanges).toBe(15);
  expect(events).toEqual(["connect", "battery", "dpi", "profile"]);
});

test("if the user switches the stage or profile during a read, the new one is shown", async () => {
  const { session, mouse } = await connected();
  const reading = session.readSettings({ fresh: true });
  // This wait has to end while the tables are still being read. Otherwise the press would be
  // handled as an ordinary event after the read, and the test would prove nothing about the race.
  await pause(1000);
  mouse.press("dpi");
  expect((await reading).currentDpiStage).toBe(2);
  const before = mouse.exchanges;
  const again = session.readSettings({ fresh: true });
  await pause(1000);
  firmwareOf(mouse).tell(0x80, 1, 0);
  await again;
  // The switched flag is examined after the tables have been read. The first pass therefore
  // finishes with five exchanges, is thrown away, and a second pass reads the new profile with
  // five more.
  expect(mouse.exchanges - before).toBe(10);
});

type Act = (session: SelkaMouseSession) => Promise<unknown>;

// The last column maps byte offsets to values. In table 4, stage i has its low DPI byte at 8 + i,
// its high byte at 16 + i and its red at 25 + 3i, so 16020 is stored as 0x3e80, which is 16000.
// Byte 24 counts stages from one, so index 5 becomes 6. A button record starts at three times its
// slot: index 5 has slot 9 and starts at byte 27, and its zero macro id is replaced by 9. The
// shortcut's modifiers 0x13 are masked to 3.
test.each<[string, Act, table: number, Record<number, number>]>([
  ["a stage", (s) => s.setDpiStage(2, { x: 16020, color: "#102030" }), 4, { 10: 0x80, 18: 0x3e, 31: 0x10 }],
  ["the active stage", (s) => s.setCurrentDpiStage(5), 4, { 24: 6 }],
  ["a sensor switch", (s) => s.setSensorSetting("motionSync", "0"), 4, { 4: 0 }],
  ["debounce", (s) => s.setDebounce("press", 5), 5, { 10: 3 }],
  ["sleep", (s) => s.setSleepTime(99), 5, { 9: 60 }],
  ["deep sleep", (s) => s.setDeepSleep(45), 5, { 4: 0x22, 5: 0xd3 }],
  ["report rate", (s) => s.setPollRate(125), 6, { 3: 8, 4: 0xf7 }],
  ["a button", (s) => s.setButtonAssignment(4, { type: 0x0f, param: 0x0102 }), 8, { 15: 0x0f, 16: 1, 17: 2 }],
  ["a macro button", (s) => s.setButtonAssignment(5, { bytes: [0x12, 0, 0] }), 8, { 27: 0x12, 29: 9 }],
  ["a shortcut", (s) => s.setShortcut(3, { modifiers: 0x13, key: 6 }), 8, { 12: 0x11, 13: 3, 14: 6 }],
])("sets %s with one write, and returns it without another read", async (_name, act, table, expected) => {
  const { session, mouse } = await connected();
  await act(session);
  for (const [byte, value] of Object.entries(expected)) expect(held(mouse, table, Number(byte))).toBe(value);
  // One table read, one write, one table read.
  expect(mouse.exchanges).toBe(8);
  // The cache was rebuilt from the table read back after the write, so it must equal what a
  // complete fresh read returns.
  expect(await session.readSettings()).toEqual(await session.readSettings({ fresh: true }));
});

// These calls fail on their arguments or on a missing feature before anything is queued for the
// radio. The messages may be fragments, because toThrow looks for a substring.
test.each<[string, Act]>([
  ["OV SELKA does not support 2000 Hz polling.", (s) => s.setPollRate(2000)],
  ["OV SELKA does not support lod.", (s) => s.setSensorSetting("lod", 1)],
  ["OV SELKA does not support release debounce.", (s) => s.setDebounce("release", 8)],
  ["changing the DPI stage count; switch individual stages", (s) => s.setDpiStageCount(4)],
  ["OV SELKA does not support receiver RGB.", (s) => s.setDongle4kLighting()],
  ["Choose a key for the shortcut.", (s) => s.setShortcut(3, { modifiers: 1, key: 0 })],
  ["Add at least one macro event.", (s) => s.setMacro(3, { events: [] })],
])("refuses without a request: %s", async (message, act) => {
  const { session, mouse } = await connected();
  await expect(act(session)).rejects.toThrow(message);
  // Asking for nine stages is clamped to six, the fixed count, so it succeeds without a request.
  // The counter is read after that call and still shows the five exchanges of connected().
  expect([await session.setDpiStageCount(9), mouse.exchanges]).toEqual([6, 5]);
});

describe("macros", () => {
  test("are written, played by their button, and read once", async () => {
    const { session, mouse } = await connected();
    expect(await session.setMacro(5, macro)).toMatchObject({ id: 9, ...macro });
    await session.setButtonAssignment(5, { type: 0x12 });
    // An explicit nonzero id in the third byte is kept, so button 4 plays macro 9 from another
    // button's slot instead of its own macro 5.
    await session.setButtonAssignment(4, { bytes: [0x12, 0, 9] });
    const before = mouse.exchanges;
    const { buttons } = await session.readSettings({ fresh: true });
    expect([buttons.macros[5], buttons.macros[4]]).toEqual(Array(2).fill({ id: 9, ...macro }));
    // Two buttons play macro 9, but ids are collected in a set before reading: five exchanges for
    // the profile and tables, plus one for the macro.
    expect(mouse.exchanges - before).toBe(6);
  });

  test.each([
    ["lose-request", 1],
    ["unheard", 2],
    ["lose-reply", 0],
  ])("are written again from their first page after a fault: %s", async (fault, after) => {
    const { session, mouse } = await connected();
    // The fault strikes after the given number of further exchanges. The cache is already filled,
    // so counting starts at the first macro page, and each row hits a different page.
    mouse.fail(fault, { after });
    await session.setMacro(5, macro);
    expect(firmwareOf(mouse).memory().macros[9]?.[0]).toBe(2);
  });

  test("that never reach the mouse are reported as failed", async () => {
    const { session, mouse } = await connected();
    // Five unheard requests use up the attempts to start over. The session then reads the slot
    // back, and the mismatch with the wanted macro raises the error.
    mouse.fail("unheard", { after: 2, times: 5 });
    await expect(session.setMacro(5, macro)).rejects.toThrow("OV SELKA did not keep the macro.");
  });

  test("that are missing or damaged don't affect the other settings", async () => {
    const { session, mouse } = await connected();
    await session.setButtonAssignment(4, { type: 0x12 });
    // The button refers to slot 5, where nothing was ever written, so its macro is null while the
    // rest of the settings load normally.
    expect((await session.readSettings({ fresh: true })).buttons.macros[4]).toBeNull();
    // The first five answers, for the profile and the tables, stay intact. Only the macro read
    // that follows is damaged, and that failure is turned into null instead of ending the whole
    // read.
    mouse.fail("damaged-answer", { after: 5, times: 99 });
    expect((await session.readSettings({ fresh: true })).buttons.macros[4]).toBeNull();
  });
});

describe("a whole profile", () => {
  test("writes each table that differs once, and nothing else", async () => {
    const { session, mouse } = await connected();
    const desired = await session.readSettings();
    await session.applyDesiredSettings(desired);
    // Applying unchanged settings costs ten exchanges on top of the initial five, which are reads
    // alone.
    expect(mouse.exchanges).toBe(15);
    const [stage, second] = desired.dpiStages;
    Object.assign(stage ?? {}, { x: 900, color: "#ABCDEF" });
    Object.assign(second ?? {}, { enabled: false });
    // The mouse can't do 2000 Hz. The expected result keeps 1000 Hz, so the polling table doesn't
    // differ and isn't among the three tables written.
    Object.assign(desired, { currentDpiStage: 3, reportRate: 2000 });
    Object.assign(desired.power, { sleepTime: 20, deepSleep: 0 });
    Object.assign(desired.buttons.assignments[4] ?? {}, { type: 0x12, bytes: [0x12, 0, 5] });
    desired.buttons.macros[4] = macro;
    // Button 5 is told to play macro 9, but the desired settings hold no macro for it. The button
    // is expected to keep its previous action, 0x0d.
    Object.assign(desired.buttons.assignments[5] ?? {}, { type: 0x12, bytes: [0x12, 0, 9] });
    const settings = await session.applyDesiredSettings(desired);
    expect(settings.dpiStages.slice(0, 2)).toMatchObject([
      { x: 900, color: "#abcdef" },
      { x: 1600, enabled: false },
    ]);
    expect(settings).toMatchObject({
      currentDpiStage: 3,
      reportRate: 1000,
      power: { sleepTime: 20, deepSleep: 10 },
    });
    expect(settings.buttons.macros[4]).toEqual({ id: 5, ...macro });
    expect(settings.buttons.assignments[5]?.type).toBe(0x0d);
    // Two full reads (the second with a macro), three tables read, written and read, three macro pages and their read.
    expect(mouse.exchanges - 15).toBe(5 + 6 + 3 * 3 + 4);
  });

  test("continues if the user switches the profile on the mouse", async () => {
    const { session, mouse } = await connected();
    const desired: MouseSettings = await session.readSettings();
    Object.assign(desired, { reportRate: 250 });
    Object.assign(desired.buttons.assignments[4] ?? {}, { type: 4, bytes: [4, 0, 0] });
    const applied = session.applyDesiredSettings(desired);
    // Byte 3 of table 6 holds 1000 divided by the rate, so 4 means that 250 Hz has arrived. The
    // profile event is thus sent between the polling write and the end of the whole change.
    while (held(mouse, 6, 3) !== 4) await pause(10);
    firmwareOf(mouse).tell(0x80, 1, 0);
    expect((await applied).buttons.assignments[4]?.type).toBe(4);
  });
});

// In the table below, a fault without "after" starts with the first request. An undisturbed change
// takes three exchanges, and a request that the receiver refuses isn't counted, so three refusals
// still give 3. Unplugging after one exchange leaves 1000 Hz, but after two the write has already
// landed and the mouse holds 500 Hz.
describe("a change during a fault", () => {
  /** The change of the report rate from 1000 to 500 Hz: request the table, write it, request it. */
  test.each<[string, FaultOptions, outcome: string, rate: number, exchanges: number]>([
    ["refuse-write", { after: 1, times: 3 }, "done", 500, 3],
    ["refuse-write", { times: 3 }, "done", 500, 3],
    [
      "refuse-write",
      { times: 4 },
      "OV SELKA's receiver refused the request 4 times in a row (Failed to execute 'sendFeatureReport' on 'HIDDevice': Failed to write the feature report.). Unplug",
      1000,
      0,
    ],
    [
      "refuse-write",
      { after: 1, times: 4 },
      "OV SELKA's receiver did not take the change after 4 tries (Failed to execute 'sendFeatureReport' on 'HIDDevice': Failed to write the feature report.). If",
      1000,
      1,
    ],
    ["old-answer", {}, "done", 500, 4],
    ["damaged-answer", { after: 2 }, "done", 500, 4],
    ["lose-request", { after: 2 }, "done", 500, 4],
    ["lose-reply", { after: 1 }, "done", 500, 3],
    ["double-reply", { after: 1 }, "done", 500, 3],
    ["late-copy", { after: 1 }, "done", 500, 4],
    ["unheard", { after: 1 }, "done", 500, 5],
    ["unheard", { after: 1, times: 99 }, "OV SELKA did not answer. Move the mouse to wake it", 1000, 30],
    ["rejected", { after: 1 }, "OV SELKA rejected the 0x06 settings write.", 1000, 2],
    ["ignore-write", { after: 1 }, "OV SELKA did not keep the 0x06 settings table.", 1000, 4],
    ["unplug", { after: 1 }, "Connect OV SELKA before changing settings.", 1000, 1],
    ["unplug", { after: 2 }, "Connect OV SELKA before changing settings.", 500, 2],
  ])("%s %o: %s", async (fault, options, outcome, rate, exchanges) => {
    const { session, mouse } = await connected();
    mouse.fail(fault, options);
    const before = mouse.exchanges;
    // Success and failure both become a string, so one assertion can compare either with the
    // expected outcome.
    const result = await session.setPollRate(500).then(
      () => "done",
      (error) => error.message,
    );
    expect(result).toContain(outcome);
    // The rate comes from the mouse's own byte: 1 gives 1000 Hz and 2 gives 500 Hz. A missing byte
    // would give Infinity and fail.
    expect([1000 / (held(mouse, 6, 3) ?? 0), mouse.exchanges - before]).toEqual([rate, exchanges]);
  });

  test("a write that is neither acknowledged nor kept", async () => {
    const { session, mouse } = await connected();
    // Counted from zero, exchange 0 requests the table and 1, 3 and 5 are the writes. The reads
    // between them get through and show the old table each time.
    for (const after of [1, 3, 5]) mouse.fail("unheard", { after });
    await expect(session.setPollRate(500)).rejects.toThrow("OV SELKA did not confirm the change.");
    // With the outcome unknown, no settings may be kept. An empty cache forces the next read to
    // ask the mouse.
    expect(session.cache).toBeNull();
  });

  test("a rejected change isn't shown, although the receiver reports it for a while", async () => {
    const { session, mouse } = await connected();
    // The wait lets the cached settings age. The failed write then renews their timestamp, so the
    // following read uses them instead of the rejected table that the receiver still reports.
    await pause(4000);
    mouse.fail("rejected", { after: 1 });
    await expect(session.setButtonAssignment(4, { type: 2 })).rejects.toThrow("rejected the 0x08 settings");
    expect((await session.readSettings()).buttons.assignments[4]?.type).toBe(6);
  });

  test("a table that can't be read back after a write is read again before it is shown", async () => {
    const { session, mouse } = await connected();
    // The table request and the write succeed, and the faults begin with the read-back. The mouse
    // therefore holds 500 Hz although the change is reported as failed.
    mouse.fail("unheard", { after: 2, times: 40 });
    await expect(session.setPollRate(500)).rejects.toThrow("OV SELKA did not answer.");
    mouse.press("power");
    mouse.press("power");
    await session.setSleepTime(20);
    // If the old tables had stayed in the cache, the sleep change would have been merged into them
    // and 1000 Hz would be shown.
    expect(await session.readSettings()).toMatchObject({ reportRate: 500, power: { sleepTime: 20 } });
  });

  /** The table is requested at 300 ms, sent at 635, and applied at 675. */
  test.each([
    ["before it was answered", 325, 3],
    ["before it is written", 500, 3],
    ["while it is on its way, which undoes the press", 650, 2],
    ["once it is written", 700, 3],
  ])("pressing the DPI button %s loses no change", async (_name, moment, stage) => {
    const { session, mouse } = await connected();
    const change = session.setDpiStage(0, { x: 900 });
    await pause(moment);
    mouse.press("dpi");
    await change;
    // Byte 24 counts from one: it starts at 2 and the press makes it 3, unless a table already on
    // its way overwrites it with 2. The low byte of 900 is 132.
    expect([held(mouse, 4, 24), held(mouse, 4, 8)]).toEqual([stage, 900 % 256]);
    expect(await session.readSettings()).toMatchObject({ currentDpiStage: stage - 1 });
  });

  test("a stage that is being switched off doesn't become the active one", async () => {
    const { session, mouse } = await connected();
    const change = session.setDpiStage(2, { enabled: false });
    await pause(500);
    mouse.press("dpi");
    await change;
    // The press would have activated index 2, the stage being switched off, so the active byte
    // stays at 2, meaning index 1. The enable bits go from 0x3f to 0x3b, which clears bit 2.
    expect([held(mouse, 4, 24), held(mouse, 4, 5)]).toEqual([2, 0x3b]);
  });

  test("commands for one mouse never reach the next one", async () => {
    const { session, bench } = await connected();
    const second = await bench.plug(SELKA_MODEL_KEY, { granted: true });
    const target = (await bench.hid.getDevices()).at(-1);
    if (!target) throw new Error("The second receiver isn't there.");
    // The expectations are attached at once, so the rejections caused by opening the other
    // receiver are already handled when they happen.
    const refused = [session.setPollRate(500), session.setMacro(3, macro), session.isAwake()].map((change) =>
      expect(change).rejects.toThrow("Connect OV SELKA before changing settings."),
    );
    await pause(300);
    await session.open(target);
    await Promise.all(refused);
    // The queued commands were meant for the first mouse. Not one of them may be sent after the
    // session has moved to the second receiver.
    expect(second.exchanges).toBe(0);
    expect(await session.isAwake()).toBe(true);
  });

  test("the receiver gets its pause although another session used it last", async () => {
    const { session, bench } = await connected();
    await session.disconnect();
    const next = createSelkaMouseSession({ navigatorRef: { hid: bench.hid } });
    await next.connect({ request: false });
    // The new session has no memory of the earlier traffic, yet its first request must be timed
    // well enough to get an answer.
    expect(await next.isAwake()).toBe(true);
  });
});

describe("a sleeping mouse", () => {
  test("is waited for, and reported once", async () => {
    const { session, mouse, events } = await connected();
    mouse.press("power");
    const reading = session.readSettings({ fresh: true });
    await pause(5000);
    mouse.press("power");
    await reading;
    // Five seconds of sleep span many waiting steps, but "waking" appears once, and "awake"
    // follows after the mouse has answered.
    expect(events.slice(2)).toEqual(["waking", "battery", "awake"]);
  });

  test("that stays asleep ends the read with advice for the user", async () => {
    const { session, mouse, events } = await connected();
    mouse.press("power");
    const started = performance.now();
    // 10 ms is a supported press debounce, so the rejection comes from the sleeping mouse.
    // Catching it as a value lets the test inspect its class, message and details.
    const error = await session.setDebounce("press", 10).catch((each) => each);
    expect(error).toBeInstanceOf(SelkaProtocolError);
    expect(error.message).toBe("OV SELKA did not answer. Move the mouse to wake it, then try again.");
    expect(error.details).toMatchObject({ asleep: true, problem: "read request denied" });
    expect(Math.round((performance.now() - started) / 1000)).toBe(15);
    expect(events.slice(2)).toEqual(["waking"]);
  });

  test("is checked with one short request", async () => {
    const { session, mouse, events } = await connected();
    mouse.press("power");
    await pause(1000);
    const [exchanges, started] = [mouse.exchanges, performance.now()];
    expect(await session.isAwake()).toBe(false);
    // Unlike a settings read, this check neither waits for the mouse nor retries: one exchange,
    // finished in under 200 ms.
    expect([mouse.exchanges - exchanges, performance.now() - started < 200]).toEqual([1, true]);
    mouse.press("power");
    // An answer left over from an earlier request must not be taken as the result. The second call
    // shows that the session is still in step afterwards.
    mouse.fail("old-answer");
    expect(await session.isAwake()).toBe(true);
    expect(await session.isAwake()).toBe(true);
    expect(events).not.toContain("waking");
  });
});

test("distinguishes the mouse from another brand's receiver and from a pointer interface", async () => {
  const foreign = await desk({
    models: disguised(SELKA_MODEL_KEY, () => ({ productName: "2.4G Receiver" })),
  });
  await expect(foreign.session.connect({ request: false })).rejects.toThrow("belongs to a different mouse");
  foreign.mouse.unplug();
  expect(await foreign.session.connect({ request: false })).toBeNull();
  // The foreign receiver is turned away before any exchange, so nothing is ever sent to a device
  // of another brand.
  expect(foreign.mouse.exchanges).toBe(0);

  // The callback returns false for every interface except the pointer, so the configuration
  // interface is absent and the user is told to choose it.
  const pointer = await desk({ models: disguised(SELKA_MODEL_KEY, ({ id }) => id === "pointer" && {}) });
  await expect(pointer.session.connect({ request: false })).rejects.toThrow(
    "Select the OV SELKA configuration interface in the device chooser.",
  );

  const busy = await desk();
  busy.mouse.fail("refuse-open");
  await expect(busy.session.connect({ request: false })).rejects.toThrow("The receiver could not be opened.");
  // The fault applies to one attempt. A failed opening must leave the session able to connect
  // again, and the events below show that it isn't announced as a connection.
  expect(await busy.session.connect({ request: false })).toBeTruthy();
  busy.mouse.unplug();
  await pause(5);
  expect(busy.events).toEqual(["connect", "disconnect"]);
});
