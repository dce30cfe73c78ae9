/*
 * Runs the identity capture on a simulated mouse whose product id is replaced with one that isn't
 * recognized.
 */
import { expect, onTestFinished, test } from "vitest";
import { Bench } from "../../../simulator/bench";
import { PB318_MODEL_KEY } from "../../registry/usb-identities";
import { captureGarrowIdentity } from "./pb318-validation";
import { disguised } from "./test/desk";

test("captures an unlisted mouse without writing, and closes it whatever happens", async () => {
  const bench = new Bench({ models: disguised(PB318_MODEL_KEY, () => ({ productId: 0xf5aa })) });
  const mouse = await bench.plug(PB318_MODEL_KEY, { granted: true });
  onTestFinished(() => expect(mouse.violations()).toEqual([]));
  const [pointer, configuration] = await bench.hid.getDevices();
  if (!pointer || !configuration) throw new Error("The mouse lacks an interface.");
  const capture = (device: HIDDevice) => captureGarrowIdentity(device, { navigatorRef: { hid: bench.hid } });

  await expect(capture(pointer)).rejects.toThrow("report-08 configuration interface");
  const memory = mouse.memory();
  const { commands, ...record } = await capture(configuration);
  expect(record).toMatchObject({ recognizedByProductionDeclaration: false, usb: { productId: 0xf5aa } });
  // The set keeps the order of first use, so this checks which commands went out and in what
  // order, but not how often each was repeated.
  expect([...new Set(commands)]).toEqual([0x01, 0x03, 0x08, 0x12, 0x0e]);
  expect(mouse.memory()).toEqual(memory);

  // The capture now fails at its first command, after the device was opened, so only the
  // disconnect in its finally block can close it.
  mouse.fail("unknown");
  await expect(capture(configuration)).rejects.toThrow("does not support command 0x01");
  expect(configuration.opened).toBe(false);
});
