import type { DeviceFilter } from "../../registry/usb-identities";

/** Returns the devices that the user chooses, or those that the page may already use. */
export function listDevices(
  hid: HID,
  request: boolean,
  filters: readonly DeviceFilter[],
): Promise<HIDDevice[]> {
  return request
    ? hid.requestDevice({ filters: filters.map((filter) => ({ ...filter })) })
    : hid.getDevices();
}

/** Returns all devices once, the preferred one first. */
export function candidates(preferred: HIDDevice | null, listed: readonly HIDDevice[]): HIDDevice[] {
  return [...new Set([preferred, ...listed])].filter((device) => device !== null);
}
