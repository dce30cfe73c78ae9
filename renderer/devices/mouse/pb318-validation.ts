import { PB318_VENDOR_ID } from "../../registry/usb-identities";
import { TORMAK_COMMANDS } from "./garrow-protocol/packet";
import { createTormakMouseSession } from "./garrow-protocol/session";
import { hasPb318ConfigCollection, isPb318Identity } from "./identity";
import type { HidNavigator } from "./mouse-session";
import { PB318_SPEC } from "./pb318";

const READS: readonly number[] = [
  TORMAK_COMMANDS.handshake,
  TORMAK_COMMANDS.online,
  TORMAK_COMMANDS.battery,
  TORMAK_COMMANDS.readEeprom,
  TORMAK_COMMANDS.currentProfile,
  TORMAK_COMMANDS.version,
  TORMAK_COMMANDS.dongleVersion,
];

/**
 * Reads a mouse of the Garrow PRO's maker that Studio may not know yet. Never changes it.
 *
 * To use it, run `npm run dev`, open the first address and paste this into the page's console:
 *
 *     const { captureGarrowIdentity } = await import("/devices/mouse/pb318-validation.ts");
 *     const interfaces = await navigator.hid.requestDevice({ filters: [] });
 *     for (const device of interfaces) await captureGarrowIdentity(device).then(console.log, console.warn);
 */
export async function captureGarrowIdentity(
  device: HIDDevice,
  { navigatorRef = navigator }: { navigatorRef?: HidNavigator } = {},
) {
  const { vendorId, productId, productName, collections } = device;
  if (vendorId !== PB318_VENDOR_ID || !hasPb318ConfigCollection(device)) {
    throw new Error("Select the supplier's report-08 configuration interface.");
  }
  const { usbIdentities: _known, ...spec } = PB318_SPEC;
  const session = createTormakMouseSession({
    spec: { ...spec, usbFilters: [{ vendorId, productId }] },
    navigatorRef,
  });
  const commands: number[] = [];
  const send = session.sendCommand.bind(session);
  session.sendCommand = async (command, payload, options) => {
    if (!READS.includes(command)) {
      throw new Error("Device-changing commands are disabled in this diagnostic.");
    }
    commands.push(command);
    return send(command, payload, options);
  };
  try {
    await session.open(device);
    const settings = await session.readSettings();
    return {
      capturedAt: new Date().toISOString(),
      purpose: "Read-only identity capture; not physical feature or write validation",
      recognizedByProductionDeclaration: isPb318Identity(device),
      usb: { vendorId, productId, productName },
      collections,
      identity: settings.identity,
      firmware: settings.version,
      battery: settings.battery,
      sensor: settings.sensor,
      dpiStageCount: settings.dpiStageCount,
      currentDpiStage: settings.currentDpiStage,
      dpiStages: settings.dpiStages,
      reportRate: settings.reportRate,
      optional: settings.optional,
      commands,
    };
  } finally {
    await session.disconnect();
  }
}
