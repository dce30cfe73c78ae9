import { readLittleEndian } from "../hid/bytes";
import { followDevice, openHidDevice } from "../hid/hid-device";
import { hasServiceCollection } from "./r-pro-interfaces";

const NOTICE = 0x55aa; // 0xAA 0x55 as a word

/** Whether a report says that something was changed on the keyboard itself. Some interfaces put a byte in front. */
export function isSettingsNotice(bytes: Uint8Array): boolean {
  return [0, 1].some((at) => readLittleEndian(bytes, at) === NOTICE);
}

/**
 * Hears the notices of the interface beside the keyboard's configuration, and gives what ends it. Without that
 * interface the studio only notices such changes later.
 */
export async function followNotices(device: HIDDevice, notice: () => void): Promise<() => Promise<void>> {
  const isSibling = (other: HIDDevice) =>
    other !== device &&
    other.vendorId === device.vendorId &&
    other.productId === device.productId &&
    hasServiceCollection(other);
  const sibling = (await navigator.hid.getDevices()).find(isSibling);
  if (!sibling) return async () => {};
  const ours = !sibling.opened;
  await openHidDevice(sibling);
  const letGo = followDevice(navigator.hid, sibling, {
    report: ({ bytes }) => {
      if (isSettingsNotice(bytes)) notice();
    },
  });
  return async () => {
    letGo();
    if (ours && sibling.opened) await sibling.close();
  };
}
