import type { Studio } from "../core/page";
import { bindDeviceCards } from "./controls";
import { createDeviceHub, type DeviceHub } from "./device-hub";

/** The device library, with its controls at work. */
export function createHub(studio: Studio): DeviceHub {
  bindDeviceCards(studio);
  return createDeviceHub(studio);
}
