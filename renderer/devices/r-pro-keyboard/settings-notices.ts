import { readLittleEndian } from "../hid/bytes";
import { followDevice, openHidDevice } from "../hid/hid-device";
import { hasServiceCollection } from "./r-pro-interfaces";

const NOTICE = 0x55aa; // 0xAA 0x55 as a word

/**
 * Returns true if a report says that something was changed on the keyboard itself. Some interfaces add a byte
 * at the beginning.
 */
export function isSettingsNotice(bytes: Uint8Array): boolean {
  return [0, 1].some((at) => readLittleEndian(bytes, at) === NOTICE);
}

/**
 * Listens for changes on the interface next to the keyboard's configuration. Returns the function that ends this.
 * Without that interface, Studio notices such changes later.
 */
export async function followNotices(device: HIDDevice, notice: () => void): Promise<() => Promise<void>> {
  const isSibling = (other: HIDDevice) =>
    other !== device &&
    other.vendorId === device.vendorId &&
    other.productId === device.productId &&
    hasServiceCollection(other);
  // Browsers don't say which interface belongs to which keyboard, so listen to all. One notice too many does no harm.
  const siblings = (await navigator.hid.getDevices()).filter(isSibling);
  // Another program may be using one of them.
  const ends = await Promise.all(siblings.map((sibling) => follow(sibling, notice).catch(() => () => {})));
  return async () => {
    await Promise.all(ends.map((end) => end()));
  };
}

async function follow(sibling: HIDDevice, notice: () => void): Promise<() => Promise<void>> {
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
