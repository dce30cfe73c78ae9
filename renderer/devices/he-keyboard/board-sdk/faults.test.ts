/*
 * Checks how the manager behaves when the connection or the keyboard misbehaves. Most tests
 * connect to a simulated keyboard, tell it through fail which fault to produce, and then look at
 * both the outcome of the call and the state that a later read finds. The remaining ones cover
 * calls that overlap, a device that is closed or reopened by other code, and the events that a
 * disconnect may raise.
 */
import { expect, test, vi } from "vitest";
import type { FaultOptions } from "../../../../simulator/faults";
import { passTimeAtOnce } from "../../../../simulator/he-keyboard/test/desk";
import { connect } from "./test/connect";
import { Key } from "./values";

const MODEL = "VE75VIRADU";
/**
 * One trigger for each of the 132 slots, all with the same travel, so a write that was stored only
 * in part would show up as a mix of values.
 */
const triggers = (travel: number) =>
  Array.from({ length: 132 }, (_, index) => ({ index, mode: 0, travel, interval1: 0, interval2: 0 }));
const allKeys = triggers(0).map(({ index }) => Object.assign(new Key(), { index }));

passTimeAtOnce();

/** Fault, its options, the error of the write, and the polling rate after it. The rate was 1 before. */
const FAULTS: [string, FaultOptions, string, number][] = [
  ["lose-request", {}, "setPollRate timed out (5000ms)", 1],
  ["lose-reply", {}, "setPollRate timed out (5000ms)", 8],
  ["late-reply", { delay: 4900 }, "", 8],
  ["double-reply", {}, "", 8],
  ["ignore-write", {}, "", 1],
  ["refuse-write", {}, "Failed to execute 'sendReport' on 'HIDDevice': Failed to write the report.", 1],
];

test.each(FAULTS)("%s %o", async (fault, options, failure, rate) => {
  const { manager, keyboard } = await connect(MODEL);
  await manager.readPollRate();
  keyboard.fail(fault, options);
  // Turns success into an empty text and a failure into its message, so one column of the table
  // covers both.
  const outcome = await manager.setPollRate(8).then(
    () => "",
    (error: Error) => error.message,
  );
  expect(outcome).toBe(failure);
  // The outcome of the write and the stored rate can disagree: after lose-reply the call fails
  // although 8 was stored, and after ignore-write it succeeds although the rate is still 1.
  expect(await manager.readPollRate()).toEqual({ pollRate: rate });
});

test("a layer that arrives damaged is read correctly or not at all", async () => {
  const { manager, keyboard } = await connect(MODEL);
  const key = Object.assign(new Key(), { hidCode: 9 });
  // Slot 131 is the last one, so its value depends on the end of the layer arriving intact.
  await manager.setKey([{ index: 131, key }], "fn");
  keyboard.fail("stale-page");
  expect((await manager.getLayoutKey("fn")).recKeys.get(131)?.hidCode).toBe(9);
  keyboard.fail("missing-page");
  await expect(manager.getLayoutKey("fn")).rejects.toThrow("getLayoutKey timed out (5000ms)");
  keyboard.fail("busy");
  await expect(manager.getLayoutKey("fn")).rejects.toThrow("right now");
  // No fault is set for this read, so it shows that the two failed reads before it left nothing
  // behind.
  expect((await manager.getLayoutKey("fn")).recKeys.get(131)?.hidCode).toBe(9);
});

test("a late answer is never mistaken for a later one", async () => {
  const { manager, keyboard } = await connect(MODEL);
  await manager.readPollRate();
  // The answer takes 5500 ms and the call gives up after 5000, so it arrives while later calls are
  // running.
  keyboard.fail("late-reply", { delay: 5500 });
  await expect(manager.readPollRate()).rejects.toThrow("readPollRate timed out (5000ms)");
  await manager.setPollRate(4);
  const rates = new Set<number>();
  // Reads for 1000 ms, long enough to include the arrival of the late answer. If a read took that
  // answer for its own, the old rate would join 4 in the set.
  for (const end = performance.now() + 1000; performance.now() < end; ) {
    rates.add((await manager.readPollRate()).pollRate);
  }
  expect([...rates]).toEqual([4]);
});

test("unplugging during a write stores all or nothing, causes one event and ends all calls", async () => {
  const { desk, manager, keyboard } = await connect(MODEL);
  const events: string[] = [];
  for (const name of ["disconnected", "disconnect", "usbChange", "error"]) {
    manager.on(name, () => events.push(name));
  }
  await manager.setTrigger(triggers(11));
  keyboard.fail("unplug", { after: 7 });
  const start = performance.now();
  // The calls are started without waiting, so that the unplugging hits one at work and others
  // behind it.
  const calls = [manager.setTrigger(triggers(22)), manager.getLighting(), manager.closeTriggerTest()];
  expect((await Promise.allSettled(calls)).map(({ status }) => status)).toEqual(Array(3).fill("rejected"));
  // The calls must end because of the disconnect and not by running into their timeout of 5000 ms.
  expect(performance.now() - start).toBeLessThan(100);
  await vi.waitFor(() => expect(events).toEqual(["disconnected"]));
  await expect(manager.readPollRate()).rejects.toThrow("The keyboard is not connected.");
  // Closing the depth test succeeds without a keyboard, unlike the read above.
  await expect(manager.closeTriggerTest()).resolves.toBeTruthy();

  await desk.plug(MODEL);
  await manager.openDevice(desk.device);
  const travel = (await manager.readTriggerData(allKeys)).map((trigger) => trigger.travel);
  // Only the 11 of the first write may be found. A single 22 would mean that part of the
  // interrupted write was stored.
  expect(new Set(travel)).toEqual(new Set([11]));
  expect(events).toHaveLength(1);
});

test("a keyboard that refuses to open can be opened later", async () => {
  const { desk, manager, keyboard } = await connect(MODEL);
  await manager.close();
  keyboard.fail("refuse-open");
  await expect(manager.openDevice(desk.device)).rejects.toThrow("Failed to open the device.");
  // The refused device may not remain as the current one, and the same device can then be opened
  // again.
  expect(manager.hidDevice).toBeNull();
  await manager.openDevice(desk.device);
  await manager.initData();
});

test("calls that overlap don't undo each other", async () => {
  const { manager } = await connect(MODEL);
  const set = (index: number) =>
    manager.setKey([{ index, key: Object.assign(new Key(), { hidCode: index }) }], "default");
  // The three calls change different keys of one layer. If one of them wrote back a layer that it
  // had read before another's change, that change would be lost.
  await Promise.all([
    set(1),
    set(2),
    manager.hidProtocol.sendCommand(0x18, 0x80),
    set(3),
    manager.initInfo(),
  ]);
  const { recKeys } = await manager.getLayoutKey("default");
  expect([1, 2, 3].map((slot) => recKeys.get(slot)?.hidCode)).toEqual([1, 2, 3]);
});

test.each(["", "lose-reply"])("a change of the USB mode ends in one event; fault: %j", async (fault) => {
  const { desk, manager, keyboard } = await connect(MODEL);
  // The listener is added before the mode changes, so the event can't be missed.
  const left = new Promise((resolve) => manager.on("disconnected", resolve));
  await manager.initData();
  if (fault) keyboard.fail(fault);
  await manager.hidProtocol.setGamePadMode(1);
  await left;
  expect(manager.hidDevice).toBeNull();
  await desk.open();
  // The keyboard comes back with another product ID, and in this mode the depth test is refused.
  expect(desk.device.productId).toBe(0xc366);
  await manager.openDevice(desk.device);
  await expect(manager.openTriggerTest([], () => {})).rejects.toThrow("right now");
});

test("calls work again after a disconnect by Studio, and after other code has closed and opened the device", async () => {
  const { desk, manager } = await connect(MODEL);
  const { device } = desk;
  const disconnected = vi.fn();
  manager.on("disconnected", disconnected);
  // Closes the device directly, without the manager. Opening it the same way is enough for calls
  // to work again, with no openDevice in between.
  await device.close();
  await expect(manager.initData()).rejects.toThrow("The keyboard is not connected.");
  await device.open();
  await manager.initData();
  await manager.hidProtocol.disconnect();
  expect([device.opened, manager.hidDevice]).toEqual([false, null]);
  await manager.openDevice(device);
  expect((await manager.initData()).infos[4]).toBe(MODEL);
  // Neither the direct close nor the requested disconnect may look like an unplugged keyboard.
  expect(disconnected).not.toHaveBeenCalled();
});
