/*
 * Runs sessions against simulated mice, and checks the bytes that reach the store as well as the
 * settings read back. Two kinds of mouse take part: the plain PB318, and a fitted one whose spec
 * claims every capability and adds the 3955 sensor. Tests usually start from `connected`, which
 * also reads the settings, since changes are checked against what was read. The order goes from
 * reading, through tables of written bytes, to round trips and finally to changes that must be
 * refused.
 */
import { describe, expect, test } from "vitest";
import type { PlugOptions } from "../../../../simulator/firmware";
import type { DeviceHandle } from "../../../../simulator/handle";
import type { GarrowFirmware } from "../../../../simulator/mice/garrow";
import { PB318_MODEL_KEY } from "../../../registry/usb-identities";
import type { MouseSpec } from "../mouse-spec";
import { PB318_SPEC } from "../pb318";
import { deskWith } from "../test/desk";
import { createTormakMouseSession, type TormakMouseSession } from "./session";

/** A mouse with every feature of the protocol, and a sensor with long codes. */
const FITTED_SPEC: MouseSpec = {
  ...PB318_SPEC,
  sensorCandidates: ["3950", "3955"],
  capabilities: new Proxy({}, { get: () => true }),
};
const FITTED = { link: "receiver", firmware: "fitted" };

/**
 * The spec follows the firmware: a named firmware gets the full spec, unless the test passes
 * another one.
 */
function desk(options: PlugOptions = {}, spec = options.firmware ? FITTED_SPEC : PB318_SPEC) {
  return deskWith(
    PB318_MODEL_KEY,
    (navigatorRef) => createTormakMouseSession({ spec, navigatorRef }),
    options,
  );
}

async function connected(options?: PlugOptions, spec?: MouseSpec) {
  const table = await desk(options, spec);
  await table.session.connect({ request: false });
  await table.session.readSettings();
  return table;
}

function stored(mouse: DeviceHandle, address: number, length: number): string {
  // Reads the store of the profile in use straight from the simulated memory, so the bytes don't
  // pass through the decoders under test.
  const { profile, stores } = (mouse.firmware as GarrowFirmware).memory();
  const bytes = Array.from(stores[profile]?.subarray(address, address + length) ?? []);
  return bytes.map((byte) => byte.toString(16).padStart(2, "0")).join(" ");
}

test("reads a mouse that is connected by cable", async () => {
  const { session, mouse, events } = await desk();
  expect(await session.connect({ request: false })).toMatchObject({ productName: "OV GARROW PRO" });
  const settings = await session.readSettings();
  expect(settings).toMatchObject({
    identity: { wired: true, maxReportRate: 8000 },
    battery: { level: 100, charging: false, voltage: 0 },
    version: { device: "v5.14", dongle: "—" },
    hardwareProfile: 0,
    reportRate: 1000,
    dpiStageCount: 5,
    currentDpiStage: 1,
  });
  expect(settings.dpiStages.map(({ x, color }) => `${x} ${color}`)).toEqual(
    PB318_SPEC.defaultDpiValues?.map((dpi, index) => `${dpi} ${PB318_SPEC.defaultDpiColors?.[index]}`),
  );
  expect(Object.entries(settings.optional).flatMap(([name, offered]) => (offered ? [name] : []))).toEqual([
    "debouncePress",
    "lod",
    "motionSync",
    "angleSnapping",
    "rippleControl",
    "debounceRelease",
  ]);
  // Handshake, link, 26 reads of the base flash, version and profile. Battery and receiver aren't
  // asked on the cable, so a higher number means that an unneeded exchange has crept in.
  expect(mouse.exchanges).toBe(30);
  expect(events.filter((type) => type !== "report")).toEqual(["connect", "settings"]);
});

test("reads a mouse through its receiver, and reports when it is asleep", async () => {
  const { session, mouse } = await connected({ link: "receiver" });
  expect(session.lastSettings).toMatchObject({
    connection: { online: true, address: [0x11, 0x22, 0x33] },
    battery: { level: 83, charging: false, voltage: 3900 },
    version: { dongle: "v2.08" },
  });
  mouse.press("power");
  const before = mouse.exchanges;
  await expect(session.readSettings()).rejects.toThrow("The wireless mouse is offline.");
  // The handshake and the link query. The read stops there, before the flash.
  expect(mouse.exchanges - before).toBe(2);
  await expect(session.setDebounce("press", 4)).rejects.toMatchObject({
    message: "The wireless mouse is offline. Wake it and try again.",
    details: { asleep: true },
  });
  mouse.press("power");
  await session.readSettings();
});

type Act = (session: TormakMouseSession) => Promise<unknown>;

describe("a setting writes these bytes to the store", () => {
  // A pair is the value and what it lacks to 0x55: 8000 Hz has the code 0x40, and 0x55 - 0x40 =
  // 0x15. Longer blocks have one check byte at the end. The DPI lock stores 1600 / 50 - 1 = 0x1f,
  // and a release debounce of 99 is cut to 30 (0x1e).
  test.each<[string, Act, number, string]>([
    ["report rate", (s) => s.setPollRate(8000), 0x00, "40 15"],
    ["stage count", (s) => s.setDpiStageCount(3), 0x02, "03 52"],
    ["active stage", (s) => s.setCurrentDpiStage(4), 0x04, "04 51"],
    ["stage", (s) => s.setDpiStage(2, { x: 800, y: 60000, color: "#102030" }), 0x14, "0f 57 90 5f"],
    ["stage color", (s) => s.setDpiStage(2, { x: 800, color: "#102030" }), 0x34, "10 20 30 f5"],
    ["lift-off", (s) => s.setSensorSetting("lod", 3), 0x0a, "03 52"],
    ["motion sync", (s) => s.setSensorSetting("motionSync", true), 0xab, "01 54"],
    ["press debounce", (s) => s.setDebounce("press", 4), 0xa9, "04 51"],
    ["release debounce", (s) => s.setDebounce("release", 99), 0xe5, "1e 37"],
    ["button", (s) => s.setButtonAssignment(4, { type: 1, param: 1 }), 0x70, "01 01 00 53"],
    ["DPI lock", (s) => s.setButtonAssignment(4, { type: 10, param: 1600 }), 0x70, "0a 1f 00 2c"],
    ["shortcut", (s) => s.setShortcut(3, [{ type: 1, value: 4 }]), 0x160, "02 81 04 00 41 04 00 89"],
  ])("%s", async (_name, act, address, bytes) => {
    // A new mouse for each row, so that no row sees what another one wrote.
    const { session, mouse } = await connected();
    await act(session);
    // A byte takes two digits and a space, which the last one lacks: 11 characters make (11 + 1) /
    // 3 = 4 bytes.
    expect(stored(mouse, address, (bytes.length + 1) / 3)).toBe(bytes);
  });

  // Negative angles are stored in two's complement: -12 is 0xf4. Values out of range move to a
  // limit: the wheel debounce of 3 rises to 10, the trigger of 12 drops to 9, and the flywheel
  // time of 9 drops to 4. The rapid trigger keeps its switch in the top bit: 0x80 + 3 = 0x83.
  // Lighting with mode 0 is stored as off, even if the state is true.
  test.each<[string, Act, number, string]>([
    ["long stage", (s) => s.setDpiStage(1, { x: 800, y: 60000 }), 0x1b06, "1f 03 5f ea 00 ea"],
    ["advanced click", (s) => s.setButtonOperation("right", true), 0x08, "02 53"],
    ["angle", (s) => s.setAngleTune(-12), 0xbd, "f4 61 01 54"],
    ["angle off", (s) => s.setAngleTune(5, false), 0xbd, "00 55 00 55"],
    ["20,000 fps", (s) => s.setSensorSetting("fps20k", 1), 0xe1, "01 54"],
    ["performance", (s) => s.setSensorSetting("performanceTime", 60), 0xb7, "3c 19"],
    ["wheel debounce", (s) => s.setDebounce("wheel", 3), 0xe3, "0a 4b"],
    ["trigger", (s) => s.setButtonTrigger("right", 12), 0xf5, "09 4c"],
    ["rapid trigger", (s) => s.setButtonFastTrigger("left", true, 3), 0xf1, "83 d2"],
    ["tactile", (s) => s.setButtonTactile("left", false, 5), 0xf3, "05 50"],
    [
      "flywheel",
      (s) => s.setFlywheel({ state: true, maxSpeed: 4, maxSpeedTime: 9, reduceSpeed: 1 }),
      0xe9,
      "01 54 04 04 01 4c",
    ],
    ["virtual center", (s) => s.setVirtualCenter({ state: true, location: 100 }), 0x1b48, "01 54 64 f1"],
    [
      "lighting",
      (s) => s.setDecorationLighting({ state: true, mode: 3, color: "#010203", speed: 4, brightness: 12 }),
      0xa0,
      "03 01 02 03 04 09 3f 01 54",
    ],
    ["lighting off", (s) => s.setDecorationLighting({ state: true, mode: 0 }), 0xa7, "00 55"],
    [
      "indicator",
      (s) => s.setDpiLighting({ state: true, mode: 2, brightness: 7, speed: 10 }),
      0x4c,
      "02 53 b4 a1 0a 4b 01 54",
    ],
    ["sleep", (s) => s.setSleepTime(30), 0xad, "1e 37"],
  ])("a fully fitted mouse: %s", async (_name, act, address, bytes) => {
    const { session, mouse } = await connected(FITTED);
    await act(session);
    expect(stored(mouse, address, (bytes.length + 1) / 3)).toBe(bytes);
  });
});

test("a mouse with all features reports its settings as they were written", async () => {
  const { session } = await connected(FITTED);
  const motor = { mode: 2, levels: [1, 2, 3], buttons: [0, 1, 2, 0, 1, 2], switches: 5 };
  const fourK = { mode: 3, colors: ["#010203", "#040506", "#070809"] };
  const bar = { mode: 1, color: "#112233", speed: 4, brightness: 5, time: 6 };
  const macro = { name: "Wave", contexts: [{ status: 1, type: 1, value: 4, delay: 300 }] };
  await session.setMotor(motor);
  await session.setLongDistance(true);
  await session.setDongle4kLighting(fourK);
  await session.setDongleBarLighting(bar);
  await session.setDongleLedMode(1, 2);
  await session.setMacro(3, macro);
  // Storing a macro doesn't assign it. Type 6 makes button 3 use it, and readSettings fetches
  // macros for such buttons alone. Type 5 does the same for the shortcut on button 4.
  await session.setButtonAssignment(3, { type: 6, param: 1 });
  await session.setShortcut(4, [{ type: 1, value: 4 }]);
  await session.setButtonAssignment(4, { type: 5, param: 0 });
  const settings = await session.readSettings();
  expect(settings).toMatchObject({
    motor,
    power: { longDistance: true, longDistanceSupported: true },
    dongle: { fourK, bar, threeLed: { modes: [0, 2, 0] } },
    sensor: { id: "3955" },
  });
  expect(settings.buttons.macros[3]).toEqual(macro);
  expect(settings.buttons.shortcuts[4]).toEqual([{ type: 1, value: 4 }]);
  await session.clearMacro(3);
  // A cleared macro reads as null, not as a macro with an empty name and no contexts.
  expect((await session.readSettings()).buttons.macros[3]).toBeNull();
});

test("a DPI lock is written back as it was read", async () => {
  const { session, mouse } = await connected();
  await session.setButtonAssignment(4, { type: 10, param: 1600 });
  const [, , , , lock] = (await session.readSettings()).buttons.assignments;
  // Overwrites the stored bytes first. Otherwise, the final check would pass even if writing back
  // did nothing.
  await session.setButtonAssignment(4, { type: 0, param: 0 });
  await session.setButtonAssignment(4, lock ?? {});
  expect(stored(mouse, 0x70, 4)).toBe("0a 1f 00 2c");
});

test("onboard profiles, pairing, picture and factory reset", async () => {
  const { session, mouse } = await connected(FITTED);
  // The model has four slots, so 7 is clamped to the last one, 3.
  expect(await session.setProfile(7)).toBe(3);
  await session.setDebounce("press", 3);
  await session.setProfile(0);
  // The change to 3 ms went to slot 3, so slot 0 still has its 8 ms.
  expect((await session.readSettings()).buttons.debouncePress).toBe(8);
  expect(await session.pair()).toBe(true);
  mouse.fail("pairing-fails");
  await expect(session.pair()).rejects.toThrow("Receiver pairing failed.");
  await session.setOledPicture(new Uint8Array(25).fill(7));
  // 25 bytes go out as three pages of ten, so the last five bytes are filling.
  expect((mouse.firmware as GarrowFirmware).picture).toEqual([...Array(25).fill(7), 0, 0, 0, 0, 0]);
  // Moves the value away from 8, so that the reset has something to restore.
  await session.setDebounce("press", 3);
  await session.factoryReset();
  expect((await session.readSettings()).buttons.debouncePress).toBe(8);
});

// The refusals come from different layers: the lists of rates and stages, the model's
// capabilities, and the guard on the store itself, which stops even a raw writeEeprom to the
// flywheel's address.
test.each<[string, Act, string]>([
  ["a rate that the model lacks", (s) => s.setPollRate(500), "This polling rate is not verified"],
  ["a stage beyond the count", (s) => s.setCurrentDpiStage(5), "This DPI stage is not available"],
  [
    "a feature that the model lacks",
    (s) => s.setAngleTune(3),
    "OV GARROW PRO does not support angle tuning.",
  ],
  ["a value that the store guards", (s) => s.setSleepTime(3), "does not support softwareSleep."],
  ["a button that isn't there", (s) => s.setButtonAssignment(6, {}), "Unknown physical button."],
  ["a lift-off that the sensor lacks", (s) => s.setSensorSetting("lod", 6), "Unsupported lift-off distance."],
  [
    "the lighting switch",
    (s) => s.setButtonAssignment(4, { type: 8, param: 1 }),
    "does not support lighting assignments.",
  ],
  [
    "a flywheel without one",
    (s) => s.writeEeprom(0xeb, [0, 0, 0, 0x55]),
    "OV GARROW PRO does not support flywheel.",
  ],
])("refuses %s and sends nothing", async (_name, act, message) => {
  const { session, mouse } = await connected();
  // Counted after connecting, so an equal number at the end means that the refusal came before
  // anything was sent.
  const before = mouse.exchanges;
  await expect(act(session)).rejects.toThrow(message);
  expect(mouse.exchanges).toBe(before);
});

test("settings that the connected firmware doesn't support can't be changed", async () => {
  // The spec claims every feature while the firmware is the plain one, so the refusal has to come
  // from what was read from the mouse, not from the spec.
  const { session } = await connected({}, { ...PB318_SPEC, capabilities: FITTED_SPEC.capabilities });
  await expect(session.setSensorSetting("fps20k", 1)).rejects.toThrow(
    "unavailable on the connected firmware",
  );
  await expect(session.setDebounce("wheel", 20)).rejects.toThrow("unavailable on the connected firmware");
});

test("a slow connection limits the report rate", async () => {
  const { session, mouse } = await connected({ link: "receiver" });
  await session.setPollRate(8000);
  // The connection changes after 8000 Hz was set. The next read caps the reported rate at 1000,
  // and from then on 2000 is refused as well.
  (mouse.firmware as GarrowFirmware).connectionType = 0;
  expect((await session.readSettings()).reportRate).toBe(1000);
  await expect(session.setPollRate(2000)).rejects.toThrow("This polling rate is not verified");
});
