/*
 * Checks that work begun for one hold on a device never carries over to the next, using a
 * simulated lamp.
 */
import { expect, test } from "vitest";
import { Bench } from "../../../simulator/bench";
import { LAMPS } from "../../../simulator/test/lamp";
import { DeviceTasks, HeldDevice } from "./held-device";

test("tasks lose a device that was released, even if it is opened again", async () => {
  const bench = new Bench({ models: LAMPS });
  await bench.plug("LAMP", { granted: true });
  const [device] = await bench.hid.getDevices();
  if (!device) throw new Error("The lamp isn't allowed.");
  const held = new HeldDevice();
  const tasks = new DeviceTasks(held);
  await held.open(bench.hid, device, {});
  const lease = held.lease();
  let goOn = () => {};
  const running = tasks.run(async () => {
    const before = tasks.device;
    await new Promise<void>((resolve) => {
      goOn = resolve;
    });
    return [before, tasks.device];
  });
  // This task takes its lease now, while the first one is still running, so the release below also
  // voids it.
  const queued = tasks.run(async () => tasks.device);
  await expect.poll(() => tasks.device).toBe(device);
  held.release();
  // Opening the same device again creates a new hold. Leases compare holds rather than devices, so
  // the earlier ones keep returning null.
  await held.open(bench.hid, device, {});
  goOn();
  expect([lease(), await running, await queued]).toEqual([null, [device, null], null]);
  expect(await tasks.run(async () => tasks.device)).toBe(device);
});

test("a device that is released while it is being opened is closed again", async () => {
  const bench = new Bench({ models: LAMPS });
  await bench.plug("LAMP", { granted: true });
  const [device] = await bench.hid.getDevices();
  if (!device) throw new Error("The lamp isn't allowed.");
  const held = new HeldDevice();
  const opening = held.open(bench.hid, device, {});
  // The call to open has already stored its hold and is waiting for the device. When it goes on,
  // that hold is no longer current, so it closes the device and throws.
  held.release();
  await expect(opening).rejects.toThrow("disconnected while it was being opened");
  expect(device.opened).toBe(false);
});
