/*
 * Captures a simulated mouse once for each of the three statuses. Every run takes the mouse's
 * memory first, so that afterwards it can check both the result and that nothing on the mouse
 * changed.
 */
import { expect, test } from "vitest";
import { Bench } from "../../../simulator/bench";
import { MODELS } from "../../../simulator/models";
import { TORMAK_V2_MODEL_KEY } from "../../registry/usb-identities";
import { TORMAK_V2_BROWSER_READ_MESSAGE, TORMAK_V2_FIRMWARE_MESSAGE } from "./tormak-v2";
import { captureTormakV2Identity } from "./tormak-v2-validation";

// The last value is the number of recorded commands: seven for a full read, two when reading fails
// early, none on a mismatch, which returns before a session exists.
test.each([
  ["readable", { status: "settings-read", hardwareProfile: 0, sensor: [1, 0, 0, 1] }, 7],
  ["", { status: "read-failed", message: TORMAK_V2_BROWSER_READ_MESSAGE }, 2],
  ["earlier", { status: "firmware-interface-mismatch", message: TORMAK_V2_FIRMWARE_MESSAGE }, 0],
])('captures a mouse with the firmware "%s" without changing it', async (firmware, expected, commands) => {
  const bench = new Bench({ models: MODELS });
  const mouse = await bench.plug(TORMAK_V2_MODEL_KEY, { granted: true, ...(firmware ? { firmware } : {}) });
  const device = (await bench.hid.getDevices()).at(-1);
  if (!device) throw new Error("The mouse isn't there.");
  const memory = mouse.memory();
  const capture = await captureTormakV2Identity(device, { navigatorRef: { hid: bench.hid } });
  expect(capture).toMatchObject(expected);
  expect(capture.commands).toHaveLength(commands);
  const sizes = capture.profiles?.map(({ lighting, buttons }) => [lighting.length, buttons.length]);
  // The failing run stops before the list of profiles is created, so it has no sizes either.
  expect(sizes).toEqual(capture.status === "settings-read" ? Array(2).fill([115, 80]) : undefined);
  expect([mouse.memory(), mouse.violations(), device.opened]).toEqual([memory, [], false]);
});
