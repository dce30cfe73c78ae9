import type { DeviceFilter } from "../../registry/usb-identities";

/** What the person chooses, or what the page may use without asking. */
export function listDevices(
  hid: HID,
  request: boolean,
  filters: readonly DeviceFilter[],
): Promise<HIDDevice[]> {
  return request
    ? hid.requestDevice({ filters: filters.map((filter) => ({ ...filter })) })
    : hid.getDevices();
}

/** The preferred device first, each one once. */
export function candidates(preferred: HIDDevice | null, listed: readonly HIDDevice[]): HIDDevice[] {
  return [...new Set([preferred, ...listed])].filter((device) => device !== null);
}
