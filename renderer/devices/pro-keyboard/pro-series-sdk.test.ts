/*
 * Runs the manager against a simulated keyboard and compares what it returns with the keyboard's
 * own memory and its count of exchanges. Before each test a fresh keyboard is connected, and
 * afterwards it must have recorded no violations. Tests for other firmware connect again, which
 * replaces the shared keyboard and manager.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { timerClock } from "../../../simulator/clock";
import type { DeviceHandle } from "../../../simulator/handle";
import { passTimeAtOnce } from "../../../simulator/test/time";
import { pause } from "../hid/pause";
import { createManager, plugAndOpen, simulatedDesk } from "../test/keyboards";
import type { HIDManager } from "./pro-series-sdk";

let keyboard: DeviceHandle;
let manager: HIDManager;

passTimeAtOnce();
// The wrapper keeps the context that the test runner passes to its hooks from arriving as the
// firmware argument.
beforeEach(() => connect());
afterEach(() => expect(keyboard.violations()).toEqual([]));

async function connect(firmware?: string): Promise<void> {
  const bench = simulatedDesk(timerClock());
  ({ keyboard, manager } = await plugAndOpen<HIDManager>(bench, "OV75PROV2", firmware ? { firmware } : {}));
}

/**
 * Takes the function block from the simulator, so a mistake made in both writing and reading can't
 * hide itself.
 */
const functions = () => (keyboard.memory() as { functions: Uint8Array }).functions;

test("edits made at once don't undo each other", async () => {
  const { lighting, knobLighting, config } = await manager.readFunctionState();
  // Each edit reads the whole block, changes its part and writes all of it back. If two of them
  // read the same old block, the later write would restore the bytes that the earlier one had
  // changed.
  await Promise.all([
    manager.writeLighting({ ...lighting, brightness: 7 }),
    manager.writeKnobLighting({ ...knobLighting, brightness: 8 }),
    manager.updateSettings({ macMode: true, autoSleepTime: 70_000 }),
  ]);
  expect(await manager.readFunctionState()).toEqual({
    lighting: { ...lighting, brightness: 7 },
    knobLighting: { ...knobLighting, brightness: 8 },
    config: { ...config, macMode: true, autoSleepTime: 70_000 },
  });
});

test("only the settings in a record are written, and unknown bytes stay", async () => {
  const before = functions().slice(0, 59);
  await manager.updateSettings({ autoSleepTime: null, winLock: true, speed: 3 } as never);
  // Of the three fields only winLock may have an effect, at byte 40. The null and the unknown
  // speed must leave the block alone.
  const expected = before.with(40, 1);
  // A write is always 64 bytes long, so the five bytes after the 59 known ones are expected to be
  // zero.
  expect(functions()).toEqual(Uint8Array.from({ length: 64 }, (_, index) => expected[index] ?? 0));
});

test("a session that the keyboard dropped is started again at once", async () => {
  const lighting = await manager.readLighting();
  const before = keyboard.exchanges;
  await pause(6000);
  expect(await manager.readLighting()).toEqual(lighting);
  // The exact count also fails if the session is restarted with needless retries.
  expect(keyboard.exchanges - before).toBe(4);
});

test("turning the light off keeps the effect, and stored speeds are reversed", async () => {
  const lighting = { ...(await manager.readLighting()), mode: 7, speed: 9 };
  await manager.writeLighting(lighting);
  // Speed 9 is above the range and is stored as 0, the fastest.
  expect([...functions().subarray(1, 5)]).toEqual([0, 7, 85, 0]);
  await manager.writeLighting({ ...lighting, mode: 0, speed: 0 });
  // Byte 1 marks the light as off while byte 2 still holds effect 7. Speed 0 is stored as 6, the
  // slowest.
  expect([...functions().subarray(1, 5)]).toEqual([1, 7, 85, 6]);
  expect((await manager.readLighting()).mode).toBe(0);
});

test("the keyboard's own Off step of the knob light keeps the last effect for the next time", async () => {
  const steps: unknown[] = [];
  for (let step = 0; step < 4; step += 1) {
    // The light is read after every press, because the manager learns the last effect only from
    // the blocks that it reads.
    keyboard.press("Fn+PageUp");
    const { enabled, mode } = await manager.readKnobLighting();
    steps.push([enabled, mode]);
  }
  expect(steps).toEqual([
    [true, 2],
    [true, 3],
    [true, 4],
    [false, 4],
  ]);
  await manager.writeKnobLighting({ ...(await manager.readKnobLighting()), enabled: true });
  // Byte 11 is 0 for a light that is on, and byte 12 holds effect 4 again.
  expect([...functions().subarray(11, 13)]).toEqual([0, 4]);
});

test("the knob has no light: it reads black, and a color for it changes nothing", async () => {
  const knob = Number(manager.layout?.keys.find(({ code }) => code === "AudioVolumeMute")?.index);
  const before = await manager.readKeyColors();
  await manager.writeKeyColors([{ index: knob, r: 9, g: 9, b: 9 }]);
  expect(await manager.readKeyColors()).toEqual(before);
  expect(before[knob]).toEqual({ index: knob, r: 0, g: 0, b: 0 });
});

test("live colors follow the effect", async () => {
  const lighting = await manager.readLighting();
  // Hue 0 at full saturation and value is pure red, which gives 255, 0, 0 below.
  const colors = { hue: 0, saturation: 255, value: 255, colorMode: 0 };
  await manager.writeLighting({ ...lighting, ...colors, mode: 4 });
  const [first] = await manager.readLiveKeyColors();
  expect(first).toEqual({ index: 0, r: 255, g: 0, b: 0 });
});

test("keys and macros that don't fit the keyboard are refused before anything is sent", async () => {
  const before = keyboard.exchanges;
  const entry = { index: 128, type: 16, code1: 0, code2: 4, code3: 0 };
  await expect(manager.writeKey(entry)).rejects.toThrow("OV75PROV2 has no key 128.");
  await expect(manager.writeMacroData(new Uint8Array(1097))).rejects.toThrow(
    "These macros need 1097 bytes; this keyboard has 1096.",
  );
  // The count is unchanged, so both checks ran before any frame was sent, not after a refusal by
  // the keyboard.
  expect(keyboard.exchanges).toBe(before);
});

test("a keyboard on the first protocol stores no sleep times", async () => {
  await connect("first");
  const before = functions();
  await expect(manager.setAutoSleepTime(60)).rejects.toThrow("OV75PROV2 does not store sleep times.");
  // The error is thrown between reading and writing the block, so nothing is stored.
  expect(functions()).toEqual(before);
  await manager.updateSettings({ macMode: true });
  expect(await manager.getKeyboardConfig()).toMatchObject({
    protocol: 1,
    macMode: true,
    knobMaxBrightness: 85,
  });
});

test("a keyboard whose replies don't repeat the request", async () => {
  const keys = await manager.readKeyMap(0);
  await connect("plain");
  // Such replies can't be matched to a request by their content. If the replies slipped by one
  // after the loss, the bytes would land at the wrong place in the key map, which the comparison
  // shows.
  keyboard.fail("lose-reply", { after: 3 });
  expect(await manager.readKeyMap(0)).toEqual(keys);
});

test("another program reads the same keyboard at the same time", async () => {
  const keys = await manager.readKeyMap(0);
  const other = await createManager<HIDManager>("OV75PROV2");
  await other.openDevice(manager.hidDevice);
  // The different pauses let the second reading start at different points of the first one.
  for (const later of [2, 3, 4, 5, 6]) {
    const reading = other.readKeyMap(0);
    await pause(later);
    expect(await manager.readKeyMap(0)).toEqual(keys);
    expect(await reading).toEqual(keys);
  }
});

test("a refused frame doesn't count as an answer or delay the next command", async () => {
  // The byte sum of the data is 7, so the checksum 9 is wrong.
  const damaged = { command: 0x2d, length: 1, data: [7], checksum: 9 };
  // The expectation is attached before the next command starts, so the rejection already has a
  // handler whenever it arrives.
  const refused = expect(manager.exchange(damaged)).rejects.toThrow("OV75PROV2 did not answer command 0x2D.");
  await manager.readLighting();
  await refused;
});

test("a factory reset", async () => {
  const keys = await manager.readKeyMap(0);
  // Changes one key first, since a reset of an untouched map would prove nothing.
  await manager.writeKey({ index: 0, type: 16, code1: 0, code2: 5, code3: 0 });
  await manager.resetKeyboard();
  expect(await manager.readKeyMap(0)).toEqual(keys);
});
