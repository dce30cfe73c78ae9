import type { UsbIdentity } from "../../registry/usb-identities";

/** What a device says of itself on USB. Ids out of a stored record may be text. */
export interface UsbDescriptor {
  readonly vendorId: number | string;
  readonly productId: number | string;
  readonly productName?: string | null;
}

/** True when the device carries one of the identities; where others share the ids, its name has to match too. */
export function matchesUsbIdentity(
  device: UsbDescriptor | null | undefined,
  identities: readonly UsbIdentity[],
): boolean {
  return identities.some(
    ({ vendorId, productId, namePattern }) =>
      device &&
      Number(device.vendorId) === vendorId &&
      Number(device.productId) === productId &&
      (!namePattern || namePattern.test(device.productName ?? "")),
  );
}
