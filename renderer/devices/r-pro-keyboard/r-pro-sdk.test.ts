/*
 * Runs the real manager and receiver code against simulated keyboards, by cable and by radio. Most
 * tests plug a board into a bench, open it, and then make the simulator lose replies, drop the
 * link or ignore writes. The exchange counter shows whether a command reached the keyboard, and
 * the simulated memory shows what it did there. Receiver tests that need control over opening use
 * plugReceiver, which leaves the device closed.
 */
import { expect, test } from "vitest";
import type { Bench } from "../../../simulator/bench";
import { timerClock } from "../../../simulator/clock";
import type { DeviceHandle } from "../../../simulator/handle";
import { passTimeAtOnce } from "../../../simulator/test/time";
import { pause } from "../hid/pause";
import type { SdkLayout } from "../keyboard-manager";
import { configDevice, createManager, layoutOf, plugAndOpen, simulatedDesk } from "../test/keyboards";
import { isConfigInterface } from "./r-pro-interfaces";
import { resolveRProReceivers, rProReceiverError, rProReceiverModel } from "./r-pro-receiver";
import type { HIDManager } from "./r-pro-sdk";

passTimeAtOnce();

const RECEIVER = { link: "receiver" };

/**
 * The default bench is created anew for each call, so tests don't share keyboards.
 */
function open(modelKey: string, link?: string, bench = simulatedDesk(timerClock())) {
  return plugAndOpen<HIDManager>(bench, modelKey, link ? { link } : {});
}

/**
 * Returns the simulated keyboard for causing faults, and the HID device for opening it in the
 * test.
 */
async function plugReceiver(modelKey: string): Promise<[Bench, DeviceHandle, HIDDevice]> {
  const bench = simulatedDesk(timerClock());
  const keyboard = await bench.plug(modelKey, { granted: true, ...RECEIVER });
  return [bench, keyboard, await configDevice(bench, modelKey)];
}

/**
 * Records events in the order they arrive, errors by their message and the others by their name.
 */
function eventsOf(manager: HIDManager): string[] {
  const events: string[] = [];
  for (const name of ["disconnected", "settingsChanged", "error"] as const) {
    manager.on(name, (value) => events.push(value instanceof Error ? value.message : name));
  }
  return events;
}

type Memory = { functions: Uint8Array; colors: Record<string, number[]>[]; macros: Uint8Array };
const memoryOf = (keyboard: DeviceHandle) => keyboard.memory() as Memory;

test("a keyboard of another model is not opened, or closed again", async () => {
  const bench = simulatedDesk(timerClock());
  const keyboard = await bench.plug("OV87RPRO", { granted: true, ...RECEIVER });
  const device = await configDevice(bench, "OV87RPRO");
  const small = await createManager("VO61RPRO");
  await expect(small.openDevice(device)).rejects.toThrow("does not match the selected R PRO model");
  // No exchange means that the model was refused before a command was sent.
  expect(keyboard.exchanges).toBe(0);
  const large = await createManager("OV100RPRO");
  await expect(large.openDevice(device)).rejects.toThrow("does not match the supplied SDK");
  // After a failed opening, the device must be closed and the manager must not hold on to it.
  expect([device.opened, large.hidDevice]).toEqual([false, null]);
});

test("a reply without the position of its bytes isn't accepted", async () => {
  const bench = simulatedDesk(timerClock());
  await expect(plugAndOpen(bench, "VO61RPRO", { firmware: "plain" })).rejects.toThrow(
    "Incomplete or stale R PRO reply for command 0x12.",
  );
});

test.each([
  ["cable", 6000, 2],
  ["receiver", 4500, 1],
])("by %s, an expired session is started again, but a reset is never repeated", async (link, idle, more) => {
  const { keyboard, manager } = await open("OV87RPRO", link);
  // Measures the exchanges a task causes, as the difference of the counter before and after it.
  const count = async (task: () => Promise<unknown>) => {
    const before = keyboard.exchanges;
    await task();
    return keyboard.exchanges - before;
  };
  const usual = await count(() => manager.readLighting());
  await pause(idle);
  // The same read costs its usual exchanges plus those for starting the session again: two by
  // cable, one by receiver.
  expect(await count(() => manager.readLighting())).toBe(usual + more);
  if (link === "receiver") return;
  await pause(idle);
  const reset = () => expect(manager.exchange({ command: 0x31, length: 56 })).rejects.toThrow(/session/);
  // The reset goes out once and fails with the session error. A repeat would show up as a second
  // exchange.
  expect(await count(reset)).toBe(1);
});

test("no setting is lost if replies are lost while all settings are written by radio", async () => {
  const { keyboard, manager } = await open("OV87RPRO", "receiver");
  const before = memoryOf(keyboard).functions.slice();
  const [session, read, write] = [1, 3, 3];
  // 1 + 3 + 3 makes seven exchanges. Letting six pass puts the first loss on the seventh, the last
  // frame of the write.
  const last = session + read + write - 1;
  keyboard.fail("lose-reply", { after: last });
  // It checks the link, starts the session and sends the frame again. Then it repeats the whole block.
  keyboard.fail("lose-reply", { after: last + 3 + write });
  await manager.updateSettings({ winLock: true });
  // Byte 40 holds the Windows lock. Comparing the whole memory shows that the other settings
  // survived both losses.
  expect(memoryOf(keyboard).functions).toEqual(before.with(40, 1));
});

test("unverified keys and invalid values are refused before anything is sent", async () => {
  const { keyboard, manager } = await open("OV87RPRO");
  const layout = await layoutOf("OV87RPRO");
  const [first, second, ...others] = layout.keys;
  if (!first || !second) throw new Error("The layout has no keys.");
  // Marks the second key as unverified and leaves the rest of the layout as it was.
  manager.setLayout({
    ...layout,
    keys: [first, { ...second, hardwareUnverified: true }, ...others],
  } as SdkLayout);
  const key = (index: number) => ({ index, type: 16, code1: 0, code2: 4, code3: 0 });
  const before = keyboard.exchanges;
  // Three kinds of refusal: the marked key, an index this layout doesn't have, and one beyond the
  // 128 entries of a layer.
  for (const index of [Number(second.index), 1, 128]) {
    // The valid key comes first, so a manager that checked entries while sending would already
    // have written it.
    const entries = [key(Number(first.index)), key(index)];
    const refusal = "This key's address requires a hardware check before it can be changed.";
    await expect(manager.writeKeyMap(entries)).rejects.toThrow(refusal);
    await expect(
      manager.writeKeyColors(entries.map((entry) => ({ ...entry, r: 1, g: 2, b: 3 }))),
    ).rejects.toThrow();
  }
  await expect(manager.updateSettings({ scanDelay: 4 })).rejects.toThrow("between 0 and 3");
  await expect(manager.writeMacroData(new Uint8Array(1096))).rejects.toThrow("size does not match");
  expect(keyboard.exchanges).toBe(before);
  // The verified key can still be written, so the refusals didn't block the manager.
  await manager.writeKey(key(Number(first.index)));
});

test("colors are read from the bank that is shown, and written to the first", async () => {
  const { keyboard, manager } = await open("OV87RPRO");
  const memory = structuredClone(memoryOf(keyboard));
  // Byte 10 of the functions selects the bank that is shown.
  memory.functions[10] = 2;
  memory.colors[2] = { ...memory.colors[2], KeyA: [7, 8, 9] };
  keyboard.firmware.restore(memory);
  const a = Number(manager.layout?.keys.find(({ code }) => code === "KeyA")?.index);
  expect((await manager.readKeyColors())[a]).toEqual({ index: a, r: 7, g: 8, b: 9 });
  await manager.writeKeyColors([{ index: a, r: 1, g: 2, b: 3 }]);
  // The new color is read back although bank 2 was shown before, so writing also has to switch to
  // the first bank.
  expect((await manager.readKeyColors())[a]).toEqual({ index: a, r: 1, g: 2, b: 3 });
  expect(memoryOf(keyboard)).toMatchObject({
    colors: [{ KeyA: [1, 2, 3] }, {}, { KeyA: [7, 8, 9] }, {}, {}],
  });
  // The memory has banks 0 to 4, so 5 is the first invalid number.
  memory.functions[10] = 5;
  keyboard.firmware.restore(memory);
  await expect(manager.readKeyColors()).rejects.toThrow("Unsupported R PRO custom lighting bank.");
});

test("a reset also deletes the macros, which the keyboard itself would keep", async () => {
  const { keyboard, manager } = await open("VO61RPRO");
  await manager.resetKeyboard();
  // The header of an empty image: the signature, an end of 40 and 16 slots.
  expect([...memoryOf(keyboard).macros.subarray(0, 8)]).toEqual([0xaa, 0x55, 40, 0, 16, 0, 0, 0]);
  // The ignored write falls into the macro part of the reset, and the manager notices it by
  // verifying the memory.
  keyboard.fail("ignore-write", { after: 20 });
  await expect(manager.resetKeyboard()).rejects.toThrow("factory-reset macro memory did not verify");
});

test("only the 87-size board has a logo light", async () => {
  const { manager } = await open("OV100RPRO");
  // Reading still works on this board; it is the write that is refused.
  const light = await manager.readKnobLighting();
  await expect(manager.writeKnobLighting(light)).rejects.toThrow("no independent logo light");
});

test.each(["cable", "receiver"])("by %s, a change on the keyboard itself is reported", async (link) => {
  const { keyboard, manager } = await open("OV87RPRO", link);
  const events = eventsOf(manager);
  keyboard.press("Fn+KeyS");
  await pause(10);
  expect(events).toEqual(["settingsChanged"]);
  await manager.close();
  const devices = await navigator.hid.getDevices();
  // The keyboard appears as two HID devices, and closing the manager must close both.
  expect(devices.map(({ opened }) => opened)).toEqual([false, false]);
});

test("a change on the keyboard itself is reported even if another one like it is plugged in", async () => {
  const bench = simulatedDesk(timerClock());
  await bench.plug("VO61RPRO", { granted: true });
  const keyboard = await bench.plug("VO61RPRO", { granted: true });
  const manager = await createManager<HIDManager>("VO61RPRO");
  // Picks the configuration interface of the board plugged in last, the one whose key is pressed.
  // Listening to the service interface of its twin would miss the change.
  await manager.openDevice((await bench.hid.getDevices()).findLast(isConfigInterface) as HIDDevice);
  const events = eventsOf(manager);
  keyboard.press("Fn+KeyS");
  await pause(10);
  expect(events).toEqual(["settingsChanged"]);
});

test("a receiver is ready once three checks in a row have found a link", async () => {
  const [, keyboard, device] = await plugReceiver("OV87RPRO");
  const manager = await createManager("OV87RPRO");
  // The first check passes and the second fails, so the row of three has to begin again.
  keyboard.fail("link-down", { after: 1 });
  const start = performance.now();
  await manager.openDevice(device);
  expect(performance.now() - start).toBeGreaterThan(2000);
  await manager.close();
  // Enough failures to outlast the attempts to find a link.
  keyboard.fail("link-down", { times: 20 });
  await expect(manager.openDevice(device)).rejects.toThrow("Set the keyboard to 2.4 GHz");
  expect(device.opened).toBe(false);
});

test("a short loss of the link is ignored, a long one ends the connection", async () => {
  const { keyboard, manager } = await open("OV87RPRO", "receiver");
  const events = eventsOf(manager);
  manager.startReceiverMonitoring();
  // Starting twice must not double the checks, or the failures below would be used up differently.
  manager.startReceiverMonitoring();
  keyboard.fail("link-down", { times: 2 });
  await pause(9000);
  expect(events).toEqual([]);
  // The third failed check in a row ends the connection; the two before were tolerated.
  keyboard.fail("link-down", { times: 3 });
  await pause(9000);
  expect(events).toEqual(["disconnected"]);
  expect(manager.hidDevice).toBeNull();
  expect(keyboard.violations()).toEqual([]);
});

test("a receiver names its keyboard, even to two requests at once", async () => {
  const [, keyboard, device] = await plugReceiver("OV100RPRO");
  // The second call finds the inspection of the first still running and waits for it.
  await Promise.all([resolveRProReceivers([device]), resolveRProReceivers([device])]);
  expect([rProReceiverModel(device), rProReceiverError(device), device.opened]).toEqual([
    "OV100RPRO",
    "",
    false,
  ]);
  // A closed receiver is asked again even if its keyboard is known, and a failure replaces the
  // earlier model.
  keyboard.fail("link-down", { times: 20 });
  await resolveRProReceivers([device]);
  expect([rProReceiverModel(device), rProReceiverError(device)]).toEqual([
    "",
    "Set the keyboard to 2.4 GHz and wait for a stable receiver connection.",
  ]);
});

test("a receiver in use is left alone", async () => {
  const [bench, keyboard, device] = await plugReceiver("OV87RPRO");
  // The receiver must be known as well as open to be skipped, so its model is found first.
  await resolveRProReceivers(await bench.hid.getDevices());
  const manager = await createManager("OV87RPRO");
  await manager.openDevice(device);
  const before = keyboard.exchanges;
  await resolveRProReceivers([device]);
  expect(keyboard.exchanges).toBe(before);
  await manager.readLighting();
});

test("commands of a closed connection are never sent in the next one", async () => {
  const [, , device] = await plugReceiver("OV87RPRO");
  const manager = await createManager("OV87RPRO");
  await manager.openDevice(device);
  // The reads are started but not awaited, so the connection closes while they are pending.
  const reads = Promise.allSettled([manager.readKeyMap(0), manager.readKeyMap(1)]);
  await manager.close();
  await manager.openDevice(device);
  expect((await reads).map(({ status }) => status)).toEqual(["rejected", "rejected"]);
  // The new connection works and returns a full layer.
  expect(await manager.readKeyMap(0)).toHaveLength(128);
});
