import type { Studio } from "../../core/page";
import { bindDeviceCards } from "./controls";
import { createDeviceHub, type DeviceHub } from "./device-hub";

/** Creates the device library and binds its controls. */
export function createHub(studio: Studio): DeviceHub {
  bindDeviceCards(studio);
  return createDeviceHub(studio);
}
