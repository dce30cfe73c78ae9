/*
 * Runs the session against a simulated mouse and checks both what the session reports and what the
 * firmware really holds. Most tests connect, read once to fill the session's cache, make a change,
 * and then compare the firmware's memory byte by byte. Others press buttons on the mouse or inject
 * transfer faults while a change is under way. The expected bytes depend on the simulator's
 * starting state: report rate byte 0x24, stages byte 0x15 and five of eight stages switched on.
 */
import { describe, expect, test } from "vitest";
import type { FaultOptions } from "../../../../simulator/faults";
import type { DeviceHandle } from "../../../../simulator/handle";
import type { TormakV2Firmware } from "../../../../simulator/mice/tormak-v2";
import { TORMAK_V2_MODEL_KEY } from "../../../registry/usb-identities";
import { pause } from "../../hid/pause";
import { type DeskOptions, deskWith, disguised } from "../test/desk";
import { TORMAK_V2_BROWSER_READ_MESSAGE, TORMAK_V2_FIRMWARE_MESSAGE, TORMAK_V2_SPEC } from "../tormak-v2";
import { createTormakV2MouseSession, type ShortFeatureReader, type TormakV2MouseSession } from "./session";

/**
 * Gives access to the simulator's internals. Its `memory()` is live: some tests write through it
 * to prepare a state, so a snapshot needs a clone.
 */
const firmwareOf = (mouse: DeviceHandle) => mouse.firmware as TormakV2Firmware;

/** Opens a session as in the desktop app, or without its reader if that is null. */
function desk(options: DeskOptions = {}, reader?: ShortFeatureReader | null) {
  // An omitted reader is replaced by one that asks the simulated firmware directly. The check is
  // for undefined, because null must get through as "no reader".
  return deskWith(
    TORMAK_V2_MODEL_KEY,
    (navigatorRef, mouse) =>
      createTormakV2MouseSession({
        spec: TORMAK_V2_SPEC,
        navigatorRef,
        shortFeatureReader:
          reader === undefined ? (commands) => firmwareOf(mouse).readShort(commands) : reader,
      }),
    options,
  );
}

/**
 * The fresh read fills the cache, so that exchanges counted afterwards belong to the tested
 * action.
 */
async function connected(options?: DeskOptions) {
  const table = await desk(options);
  await table.session.connect({ request: false });
  await table.session.readSettings({ fresh: true });
  return table;
}

test("reads the mouse once, then reuses the slow values", async () => {
  const { session, mouse, events } = await connected();
  const before = [mouse.exchanges, performance.now()] as const;
  const settings = await session.readSettings();
  // A repeated read still costs two exchanges, but has to skip the slow ones, which the time limit
  // confirms.
  expect(mouse.exchanges - before[0]).toBe(2);
  expect(performance.now() - before[1]).toBeLessThan(20);
  expect(settings).toMatchObject({
    password: [0x12, 0x34, 0x56, 0x78],
    hardwareProfile: 0,
    reportRate: 1000,
    dpiStageCount: 5,
    currentDpiStage: 0,
    sensor: { id: "3327", typeCode: 5, direction: 2, lod: 1, motionSync: true, angleSnapping: false },
    lighting: { state: true, mode: 2, color: "#ff0000", brightness: 4 },
  });
  // Stages that are off become 0, so one comparison covers both the DPI values and which stages
  // are on.
  expect(settings.dpiStages.map(({ x, enabled }) => (enabled ? x : 0))).toEqual([
    400, 800, 1600, 3200, 6400, 0, 0, 0,
  ]);
  expect(settings.buttons.debounceRelease).toBe(8);
  expect(settings.buttons.assignments[6]).toMatchObject({ bytes: [0x41, 2, 0, 0], supported: true });
  expect(events).toEqual(["connect"]);
});

/**
 * One call on the session, so that a table row can carry the change as data.
 */
type Act = (session: TormakV2MouseSession) => Promise<unknown>;

describe("a setting changes these bytes in the mouse", () => {
  // Each row maps the offsets that may differ to their new values. The rate byte 0x24 becomes 0x23
  // for 500 Hz. Stage count 0 is raised to 1, and stage 9 is lowered to index 7, stored as 8;
  // switching that stage on clears bit 7 of 0xe0, leaving 0x60. Stage 2 has its x at 5 + 2 and its
  // y at 13 + 2, where 900 DPI is 900 / 100 - 1 = 8 and 1800 is 17. Different axes also set bit 7
  // of the rate byte: 0xa4.
  test.each<[string, Act, Record<number, number>]>([
    ["report rate", (s) => s.setPollRate(500), { 2: 0x23 }],
    ["stage count", (s) => s.setDpiStageCount(0), { 3: 0x11 }],
    ["active stage, which was off", (s) => s.setCurrentDpiStage(9), { 3: 0x85, 4: 0x60 }],
    ["a stage", (s) => s.setDpiStage(2, { x: 900 }), { 7: 8, 15: 8 }],
    ["a stage with its axes apart", (s) => s.setDpiStage(2, { x: 900, y: 1800 }), { 2: 0xa4, 7: 8, 15: 17 }],
    ["a stage switched off", (s) => s.setDpiStage(1, { enabled: false }), { 4: 0xe2 }],
    [
      "an effect",
      (s) => s.setDecorationLighting({ mode: 3, extended: { neonSpeed: 9 } }),
      { 45: 3, 76: 0x49 },
    ],
    ["the indicator", (s) => s.setDpiLighting({ state: false, speed: 9 }), { 114: 1 }],
  ])("%s", async (_name, act, expected) => {
    const { session, mouse } = await connected();
    // Without the clone, the change would alter `before` as well and no difference would show.
    const [before] = structuredClone(firmwareOf(mouse).memory().profiles);
    await act(session);
    const [after, other] = firmwareOf(mouse).memory().profiles;
    const differing = [...(after?.lighting ?? [])].flatMap((byte, index) =>
      byte === before?.lighting[index] ? [] : [[index, byte]],
    );
    // Comparing the whole set of differences also catches a byte that changed by accident.
    expect(Object.fromEntries(differing)).toEqual(expected);
    // Both onboard profiles start out equal, so the untouched second one is compared with the
    // first one's old state.
    expect([after?.buttons, other]).toEqual([before?.buttons, before]);
  });

  // Rows give the button's entry and the four bytes it must hold. A fifth raw byte is dropped, and
  // an incomplete action becomes four zeros.
  test.each<[string, Act, number, number[]]>([
    ["a preset", (s) => s.setButtonAssignment(4, { bytes: [0x41, 2, 0, 0] }), 4, [0x41, 2, 0, 0]],
    ["a shortcut", (s) => s.setShortcut(3, [{ type: 2, value: 4 }]), 3, [0x21, 2, 4, 0]],
    ["raw bytes", (s) => s.setRawButtonAction(3, [0x31, 1, 2, 3, 4]), 3, [0x31, 1, 2, 3]],
    ["too few raw bytes", (s) => s.setRawButtonAction(3, [0x31, 1]), 3, [0, 0, 0, 0]],
  ])("button: %s", async (_name, act, entry, expected) => {
    const { session, mouse } = await connected();
    await act(session);
    // Entries are four bytes each, so entry 3 occupies bytes 12 to 15.
    const buttons = firmwareOf(mouse)
      .memory()
      .profiles[0]?.buttons.subarray(4 * entry, 4 * entry + 4);
    expect([...(buttons ?? [])]).toEqual(expected);
    expect((await session.readSettings()).buttons.assignments[entry]?.bytes).toEqual(expected);
  });

  // Rows give the command and its four value bytes. The sensor values start as [1, 0, 0, 1], and a
  // change to one must carry the other three along. Debounce 0 is stored as 1, because four zero
  // bytes would be a request instead of a write.
  test.each<[string, Act, number, number[]]>([
    ["lift-off", (s) => s.setSensorSetting("lod", 2), 0x1b, [2, 0, 0, 1]],
    ["angle snapping", (s) => s.setSensorSetting("angleSnapping", true), 0x1b, [1, 1, 0, 1]],
    ["debounce", (s) => s.setDebounce("release", 0), 0x1a, [1, 0, 0, 0]],
    ["access code", (s) => s.setPassword([9, 8, 7, 6]), 0x01, [9, 8, 7, 6]],
  ])("short value: %s", async (_name, act, command, expected) => {
    const { session, mouse } = await connected();
    await act(session);
    expect(firmwareOf(mouse).memory().short[command]).toEqual(expected);
    const cached = await session.readSettings();
    // The cache must agree with the mouse after a change, or later changes would start from old
    // values.
    expect(cached).toEqual(await session.readSettings({ fresh: true }));
  });
});

test("macros are remembered, because the mouse can't report them", async () => {
  const { session, mouse } = await connected();
  const macro = { name: "Wave", contexts: [{ status: 1, type: 2, value: 3, delay: 40 }] };
  await session.setMacro(3, macro);
  await session.setButtonAssignment(3, { type: 0x70 });
  // Button 3 uses table 4. After the slot come the count 0, 1 and the action: 0xa0 for pressed
  // with type 2, then delay 40 and value 3.
  expect([...(firmwareOf(mouse).memory().macros[4]?.subarray(0, 7) ?? [])]).toEqual([
    4, 0, 1, 0xa0, 40, 3, 0,
  ]);
  // The name isn't part of the table, so getting "Wave" back after reconnecting proves that the
  // session kept the macro itself.
  await session.disconnect();
  await session.connect({ request: false });
  expect((await session.readSettings()).buttons.macros[3]).toEqual(macro);
  await session.clearMacro(3);
  expect((await session.readSettings()).buttons.macros[3]).toBeNull();
});

test("a button's macro on one onboard profile is never another one's", async () => {
  const { session, mouse } = await connected();
  const { memory } = firmwareOf(mouse);
  const macro = (value: number) => ({ name: "", contexts: [{ status: 0, type: 1, value, delay: 0 }] });
  /** Returns the first key that the back button plays on each onboard profile. */
  const played = () => {
    // `memory` was taken off its object, so `this` has to be supplied.
    const { profiles, macros } = memory.call(mouse.firmware);
    // Byte 12 is the type of entry 3 and byte 13 its macro table. Byte 5 of that table is the
    // first action's value, after three head bytes, the action's head and its delay.
    return profiles.map(({ buttons }) => (buttons[12] === 0x70 ? macros[buttons[13] ?? 0]?.[5] : undefined));
  };
  const assign = async (value: number) => {
    await session.setMacro(3, macro(value));
    await session.setButtonAssignment(3, { type: 0x70 });
  };
  await assign(4);
  await session.setProfile(1);
  expect((await session.readSettings()).buttons.macros[3]).toBeNull();
  await assign(5);
  // Different keys mean that the two profiles use different tables, although the session reports
  // table 4 for this button on the second profile too.
  expect(played()).toEqual([4, 5]);
  expect((await session.readSettings()).buttons).toMatchObject({
    assignments: { 3: { bytes: [0x70, 4, 2, 1] } },
    macros: { 3: macro(5) },
  });
  await session.setProfile(0);
  expect((await session.readSettings()).buttons.macros[3]).toEqual(macro(4));
  await assign(6);
  await session.clearMacro(3);
  // Clearing empties the table but leaves the button assigned, so the first profile now plays 0.
  // The second keeps its own macro.
  expect(played()).toEqual([0, 5]);

  // Earlier versions used the same macro for both.
  for (const { buttons } of memory.call(mouse.firmware).profiles) buttons.set([0x70, 4, 2, 1], 12);
  await session.setProfile(1);
  await session.setMacro(3, macro(7));
  // Both buttons pointed to table 4 here. Setting the macro has to move the second profile's
  // button to a table of its own, without a new assignment, or the first profile would play 7 too.
  expect(played()).toEqual([0, 7]);
});

test("after the user switches the profile or stage on the mouse, changes go to the new one", async () => {
  const { session, mouse, events } = await connected();
  mouse.press("profile");
  mouse.press("dpi-up");
  // Gives the notices from the mouse time to arrive before the next change.
  await pause(5);
  expect(events.slice(1)).toEqual(["dpi", "dpi"]);
  await session.setDpiStage(0, { x: 5000 });
  const [first, second] = firmwareOf(mouse).memory().profiles;
  // The first profile still has 400 DPI, code 3. The second has 5000, code 49, and its stages byte
  // 0x25 shows that the second stage, chosen on the mouse, stays active.
  expect([first?.lighting[5], second?.lighting[5], second?.lighting[3]]).toEqual([3, 49, 0x25]);
  expect(await session.readSettings()).toMatchObject({ hardwareProfile: 1, currentDpiStage: 1 });
  expect(await session.setProfile(0)).toBe(0);
  expect((await session.readSettings()).dpiStages[0]?.x).toBe(400);
});

test("a macro, which can't be read back, waits until the mouse has saved its own change", async () => {
  const { session, mouse } = await connected();
  mouse.press("dpi-up");
  await pause(5);
  await session.setMacro(0, { name: "", contexts: [{ status: 0, type: 1, value: 4, delay: 0 }] });
  // No readback can reveal a lost macro, so the test looks into the firmware, where button 0 uses
  // table 1.
  expect(firmwareOf(mouse).memory().macros[1]).toBeDefined();
});

test("a change is written again if the user presses a button on the mouse at the same moment", async () => {
  const { session, mouse } = await connected();
  const { memory } = firmwareOf(mouse);
  // The argument is evaluated before the body runs, so the change has already started when the
  // button is pressed.
  const disturbed = async (change: Promise<unknown>) => {
    mouse.press("dpi-up");
    await change;
    return memory.call(mouse.firmware);
  };
  expect((await disturbed(session.setDebounce("release", 9))).short[0x1a]).toEqual([9, 0, 0, 0]);
  expect((await disturbed(session.setProfile(1))).profile).toBe(1);
  const contexts = [{ status: 0, type: 1, value: 4, delay: 0 }];
  expect((await disturbed(session.setMacro(0, { name: "", contexts }))).macros[1]).toBeDefined();
});

test("a switch on the mouse during a slow read is newer than the read's result", async () => {
  const { session, mouse } = await connected();
  const reading = session.readSettings({ fresh: true });
  // Puts the press in the middle of the read, after it has started and before its result is
  // returned.
  await pause(600);
  mouse.press("profile");
  expect(await reading).toMatchObject({ hardwareProfile: 1 });
  await session.setPollRate(125);
  // Only the second profile changes: 125 Hz is code 1, so its byte goes from 0x24 to 0x21.
  expect(
    firmwareOf(mouse)
      .memory()
      .profiles.map(({ lighting }) => lighting[2]),
  ).toEqual([0x24, 0x21]);
});

describe("refused without a transfer", () => {
  // Rows hold part of the expected message and the call. The macro has 170 actions, one more than
  // fits in its table.
  test.each<[string, Act]>([
    ["TORMAK V2 does not expose factory reset in its SDK.", (s) => s.factoryReset()],
    ["TORMAK V2 does not expose performanceState in", (s) => s.setSensorSetting("performanceState", true)],
    ["TORMAK V2 does not expose wheel debounce in", (s) => s.setDebounce("wheel", 5)],
    ["requires four password bytes and reserves 00 00 00 00", (s) => s.setPassword([0, 0, 0, 0])],
    ["requires four password bytes and reserves 00 00 00 00", (s) => s.setPassword([1, 2, 3])],
    ["exactly one modifier/key context", (s) => s.setShortcut(3, Array(2).fill({ type: 1, value: 4 }))],
    [
      "support up to 169 actions",
      (s) =>
        s.setMacro(3, { name: "", contexts: Array(170).fill({ status: 0, type: 1, value: 4, delay: 0 }) }),
    ],
  ])("%s", async (message, act) => {
    const { session, mouse } = await connected();
    const before = mouse.exchanges;
    await expect(act(session)).rejects.toThrow(message);
    // The refusal must come before anything is sent, so the count of exchanges stays the same.
    expect(mouse.exchanges).toBe(before);
  });
});

test("refused once the mouse was read", async () => {
  const { session, mouse } = await connected();
  await expect(session.setPollRate(2000)).rejects.toThrow("supports 125, 250, 500, or 1000 Hz");
  // With motion sync as the one value that isn't zero, switching it off would leave four zeros,
  // which the mouse takes as a request and not as a write.
  firmwareOf(mouse).memory().short[0x1b] = [0, 0, 0, 1];
  await expect(session.setSensorSetting("motionSync", false)).rejects.toThrow("all-zero sensor tuple");
});

describe("faults", () => {
  /** Each fault disturbs the change of the report rate from 1000 to 500 Hz: select, read, write, select, read back. */
  test.each<[string, FaultOptions, outcome: string, rate: number]>([
    ["lose-request", { after: 1 }, "done", 500],
    ["lose-request", { after: 1, times: 99 }, "TORMAK V2 did not keep the lighting/DPI table.", 1000],
    ["ignore-write", { after: 1 }, "done", 500],
    ["lose-reply", {}, "done", 500],
    ["lose-reply", { after: 2, times: 20 }, "done", 500],
    ["save", {}, "done", 500],
    ["save", { after: 1 }, "done", 500],
    ["short-answer", {}, "TORMAK V2 long report returned 121 bytes; 122 are required.", 1000],
    ["other-command", {}, "Expected TORMAK V2 command 0x11, received 0x21.", 1000],
    [
      "refuse-write",
      { after: 1 },
      "Failed to execute 'sendFeatureReport' on 'HIDDevice': Failed to write the feature report.",
      1000,
    ],
    ["unplug", { after: 3 }, "Connect OV TORMAK V2 before changing settings.", 500],
  ])("%s %o: %s", async (fault, options, outcome, rate) => {
    // Each fault has to end the same way whichever of its two behaviors the simulated firmware
    // shows while saving.
    for (const echoesWhileSaving of [false, true]) {
      const { session, mouse } = await connected();
      firmwareOf(mouse).echoesWhileSaving = echoesWhileSaving;
      mouse.fail(fault, options);
      // Turns a rejection into its message, so that outcome and stored rate can be compared
      // together. They can disagree: after the unplug, the change fails although the mouse already
      // holds 500 Hz.
      const result = await session.setPollRate(500).then(
        () => "done",
        (error) => error.message,
      );
      const held = (firmwareOf(mouse).memory().profiles[0]?.lighting[2] ?? 0) & 15;
      // Translates the code back to Hz: 4 is 1000 and 3 is 500.
      expect([result, [125, 250, 500, 1000][held - 1]]).toEqual([outcome, rate]);
    }
  });

  test("a mouse whose table stays empty is shown, but never overwritten", async () => {
    const { session, mouse } = await connected();
    // Reading still works with an all-zero table, but a change based on it would write zeros for
    // all the other buttons.
    firmwareOf(mouse).memory().profiles[0]?.buttons.fill(0);
    expect((await session.readSettings()).buttons.assignments[0]?.type).toBe(0);
    await expect(session.setButtonAssignment(3, { type: 0x11, param: 4 })).rejects.toThrow(
      "returned an empty settings table",
    );
  });

  test.each<[string, Act]>([
    ["TORMAK V2 sensor readback did not match.", (s) => s.setSensorSetting("lod", 2)],
    ["TORMAK V2 release-debounce readback did not match.", (s) => s.setDebounce("release", 9)],
    ["TORMAK V2 password readback did not match.", (s) => s.setPassword([9, 8, 7, 6])],
    ["TORMAK V2 profile selection was not kept.", (s) => s.setProfile(1)],
  ])("a short value that isn't kept: %s", async (message, act) => {
    const { session, mouse } = await connected();
    const before = await session.readSettings();
    mouse.fail("ignore-write");
    await expect(act(session)).rejects.toThrow(message);
    // A change that failed its readback must not stay in the cache either.
    expect(await session.readSettings()).toEqual(before);
  });

  // A reader gets a list of commands and must return one report for each: the report id 5, the
  // command and four value bytes. The rows break this in turn with no reader, too few reports, a
  // wrong command, a profile number out of range, and an error of the reader's own, which has to
  // come through unchanged.
  test.each<[ShortFeatureReader | null, string]>([
    [null, TORMAK_V2_BROWSER_READ_MESSAGE],
    [async () => [[5, 2, 1, 0, 0, 0]], "returned the wrong number of reports"],
    [async (commands) => commands.map(() => [5, 0x1a, 1, 0, 0, 0]), "command 0x2 returned an invalid short"],
    [async (commands) => commands.map((command) => [5, command, 3, 0, 0, 0]), "an invalid onboard profile"],
    [() => Promise.reject(new Error("The script stopped.")), "The script stopped."],
  ])("a reader that fails: %s", async (reader, message) => {
    const { session } = await desk({}, reader);
    await session.connect({ request: false });
    await expect(session.readSettings({ fresh: true })).rejects.toThrow(message);
  });

  test("a browser that can read the mouse needs no other reader", async () => {
    const { session } = await desk({ firmware: "readable" }, null);
    await session.connect({ request: false });
    expect(await session.readSettings()).toMatchObject({ password: [0x12, 0x34, 0x56, 0x78] });
  });

  test.each(["lose-reply", "cut-reply"])("%s: a browser asks for the value again", async (fault) => {
    const { session, mouse } = await desk({ firmware: "readable" }, null);
    await session.connect({ request: false });
    mouse.fail(fault);
    await session.setSensorSetting("motionSync", false);
    // The fresh read asks the mouse again, so a value that merely reached the cache wouldn't pass.
    expect((await session.readSettings({ fresh: true })).sensor.motionSync).toBe(false);
  });

  test("commands for one mouse never reach the next one", async () => {
    const { session, mouse, bench } = await connected();
    const second = await bench.plug(TORMAK_V2_MODEL_KEY, { granted: true });
    const target = (await bench.hid.getDevices()).at(-1);
    if (!target) throw new Error("The second mouse isn't there.");
    // Losing the requests keeps the first change busy with retries while the other two wait behind
    // it.
    mouse.fail("lose-request", { after: 1, times: 99 });
    // The expectations are attached right away, so that a rejection during the pause below already
    // has a handler.
    const refused = [
      session.setPollRate(500),
      session.readSettings({ fresh: true }),
      session.setProfile(1),
    ].map((change) => expect(change).rejects.toThrow("Connect OV TORMAK V2 before changing settings."));
    await pause(200);
    await session.open(target);
    await Promise.all(refused);
    // Neither the retries nor the waiting commands may move over to the newly opened mouse.
    expect(second.exchanges).toBe(0);
    await session.setPollRate(250);
    // 250 Hz is code 2, which shows that the session works normally with the second mouse.
    expect(firmwareOf(second).memory().profiles[0]?.lighting[2]).toBe(0x22);
  });
});

test("finds the interface that can be configured, or reports why there is none", async () => {
  const { session, bench } = await desk();
  const [pointer] = await bench.hid.getDevices();
  // The first interface in the list isn't the one that takes settings, so the session has to look
  // further even when it is handed that one.
  const opened = await session.connect({ request: false, device: pointer ?? null });
  expect(opened).not.toBe(pointer);
  await session.disconnect();

  const earlier = await desk({ firmware: "earlier" });
  await expect(earlier.session.connect({ request: false })).rejects.toThrow(TORMAK_V2_FIRMWARE_MESSAGE);

  const foreign = await desk({
    models: disguised(TORMAK_V2_MODEL_KEY, () => ({ productName: "RGB Keyboard" })),
  });
  await expect(foreign.session.connect({ request: false })).rejects.toThrow(
    "does not expose the TORMAK V2 report 0x04/0x05 configuration interface",
  );
  foreign.bench.choose(null);
  foreign.mouse.unplug();
  // Here the user may be asked for a device, and choosing none gives null instead of an error.
  expect(await foreign.session.connect()).toBeNull();

  const busy = await desk();
  busy.mouse.fail("refuse-open");
  await expect(busy.session.connect({ request: false })).rejects.toThrow("The mouse could not be opened.");
  // A failed opening must not leave a device behind in the session.
  expect(busy.session.descriptor()).toBeNull();
});
