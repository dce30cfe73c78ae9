import { isOvCordaIdentity } from "../../devices/headset/identity";
import { isSelkaUsbIdentity } from "../../devices/mouse/identity";
import { type HidRecord, MOUSE_IDENTITIES } from "../identity/config-interfaces";

/** The kind of device that the user chose. This is decided before a keyboard is looked for. */
export type DeviceRoute<Device> =
  | { readonly to: "headset"; readonly device: Device }
  | { readonly to: "mouse"; readonly device: Device; readonly modelKey: string }
  | { readonly to: "foreign-receiver" }
  | { readonly to: "keyboard" };

/**
 * Returns where a chosen device belongs. `devices` are all of its interfaces. A mouse is opened through the
 * one that takes settings, but its other interfaces can still show what is wrong. `keyboardWanted` is true if
 * the user asked for a certain keyboard.
 */
export function routeDevices<Device extends HidRecord>(
  devices: readonly Device[],
  keyboardWanted: boolean,
): DeviceRoute<Device> {
  const headset = keyboardWanted ? undefined : devices.find(isOvCordaIdentity);
  if (headset) return { to: "headset", device: headset };

  for (const { modelKey, isMouse, takesSettings } of MOUSE_IDENTITIES) {
    const interfaces = devices.filter(isMouse);
    const device = interfaces.find(takesSettings) ?? interfaces[0];
    if (device) return { to: "mouse", device, modelKey };
  }
  // Many brands sell this receiver. Only the name identifies ours.
  return devices.some(isSelkaUsbIdentity) ? { to: "foreign-receiver" } : { to: "keyboard" };
}
