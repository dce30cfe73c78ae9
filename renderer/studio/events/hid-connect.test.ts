/*
 * Checks which action follows when a device arrives, one row per situation. Each row builds a
 * studio whose controllers merely note their names in calls, passes the device to deviceArrived
 * and compares the list, order included. The checks for the receiver, the headset and the
 * keyboard's config interface are the real ones, so the devices' numbers matter.
 */
import { expect, test, vi } from "vitest";
import type { FirmwareController, GamepadController } from "../../core/controllers";
import type { FirmwareSession, FirmwareStage } from "../../core/state/firmware";
import { testStudio } from "../../core/test/studio";
import { deviceArrived } from "./hid-connect";

/**
 * Builds just the fields that identify a device. Without usage numbers, its single collection gets
 * 1 for both.
 */
const device = (vendorId: number, productId: number, usagePage = 1, usage = 1) =>
  ({ vendorId, productId, productName: "", collections: [{ usagePage, usage }] }) as HIDDevice;

/**
 * Has to pass the real isIllumiConfigDevice as well as the mocks, or the update rows would ignore
 * it.
 */
const keyboard = device(0x2e3c, 0xc365, 0xff1b, 0x91);
/**
 * Shares the keyboard's vendor, so the product tells the two apart here.
 */
const bootloader = device(0x2e3c, 0x2f00);
const receiver = device(0x36b0, 0x5002, 0xff60, 0x61);
const headset = device(0x291d, 0x385d);

interface Situation {
  connected?: boolean;
  switchingMode?: boolean;
  /** Turns discovery off. */
  testPage?: boolean;
  /**
   * Creates an update session at this stage. Its mode is "update" unless the row says "recovery".
   */
  update?: [stage: FirmwareStage, mode?: "recovery"];
}

test.each<[name: string, device: HIDDevice, situation: Situation, calls: string[]]>([
  ["a keyboard", keyboard, {}, ["autoConnectApprovedDevice"]],
  ["a receiver", receiver, {}, ["autoConnectApprovedDevice"]],
  ["a second keyboard", keyboard, { connected: true }, []],
  ["a keyboard in another USB mode", keyboard, { switchingMode: true }, ["scheduleGamepadReconnect"]],
  ["the headset", headset, { connected: true }, ["renderDeviceHub", "connectOvCordaInBackground"]],
  ["the headset on a test page", headset, { testPage: true }, ["renderDeviceHub"]],
  ["something else", device(0x1234, 1), {}, []],
  [
    "the bootloader that an update waits for",
    bootloader,
    { update: ["flashing"] },
    ["connectFirmwareBootloader"],
  ],
  ["the keyboard itself", keyboard, { update: ["prepared"] }, ["resumeFirmwareAppFromConnectEvent"]],
  ["a keyboard during a recovery", keyboard, { update: ["prepared", "recovery"] }, []],
  [
    "the bootloader after flashing",
    bootloader,
    { update: ["awaiting-app"] },
    ["resumeFirmwareFromBootloader"],
  ],
  ["the updated keyboard", keyboard, { update: ["awaiting-app"] }, ["resumeFirmwareAppFromConnectEvent"]],
  ["a headset during an update", headset, { update: ["awaiting-app"] }, []],
])("%s", async (_name, arrived, { connected = false, switchingMode, testPage, update }, expected) => {
  const calls: string[] = [];
  // Notes the name and resolves to true, since push returns the new length, which is at least 1.
  const note = (name: string) => vi.fn(async () => calls.push(name) > 0);
  const studio = testStudio({
    page: {
      gamepad: {
        // An empty object is enough for a transition in progress, as deviceArrived only checks
        // whether there is one.
        activeGamepadTransition: () => (switchingMode ? {} : null),
        scheduleGamepadReconnect: note("scheduleGamepadReconnect"),
      } as unknown as GamepadController,
      firmware: {
        // The update claims each device, so the rows with a session reach returnedForUpdate, which
        // then has to ignore the headset by itself.
        firmwareUpdateClaims: () => true,
        isFirmwareBootloaderDevice: (candidate: HIDDevice) => candidate === bootloader,
        isFirmwareAppDevice: (candidate: HIDDevice) => candidate === keyboard,
        // Simplifies the stages to two kinds: "awaiting-app" needs the keyboard, and any other
        // stage needs the bootloader.
        firmwareStageNeedsBootloader: (stage: FirmwareStage) => stage !== "awaiting-app",
        firmwareStageNeedsApp: (stage: FirmwareStage) => stage === "awaiting-app",
        connectFirmwareBootloader: note("connectFirmwareBootloader"),
        resumeFirmwareAppFromConnectEvent: note("resumeFirmwareAppFromConnectEvent"),
        resumeFirmwareFromBootloader: note("resumeFirmwareFromBootloader"),
      } as Partial<FirmwareController> as FirmwareController,
      identity: { isStudioConfigDevice: (candidate) => candidate === keyboard },
      discovery: {
        automationSkipsAutoConnect: () => false,
        connectOvCordaInBackground: note("connectOvCordaInBackground"),
        connectMouseInBackground: note("connectMouseInBackground"),
      },
      modes: {
        // The one switch by which a row turns discovery off. The headset then still redraws the
        // hub but isn't connected.
        rProPreviewEnabled: () => Boolean(testPage),
        hasLocalRilo3dTestUnlock: () => false,
        hasLocalOvCordaTestUnlock: () => false,
        hasLocalTormakMouseTestUnlock: () => false,
      },
      connection: { autoConnectApprovedDevice: note("autoConnectApprovedDevice") },
      hub: { renderDeviceHub: () => void calls.push("renderDeviceHub") },
    },
  });
  studio.state.connected = connected;
  if (update) {
    // Stage and mode are all that the tested code reads from a session.
    studio.state.firmwareUpdate.session = {
      stage: update[0],
      mode: update[1] ?? "update",
    } as FirmwareSession;
  }
  await deviceArrived(studio, arrived);
  expect(calls).toEqual(expected);
});
