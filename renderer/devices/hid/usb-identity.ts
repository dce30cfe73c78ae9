import type { DeviceFilter, UsbIdentity } from "../../registry/usb-identities";

/** What a device says of itself on USB. Ids out of a stored record may be text. */
export interface UsbDescriptor {
  readonly vendorId: number | string;
  readonly productId: number | string;
  readonly productName?: string | null;
}

/** An identity, or a chooser's filter: without a product id it stands for all of the vendor's. */
type Known = Pick<DeviceFilter, "vendorId" | "productId"> & Pick<UsbIdentity, "namePattern">;

/** True when the device carries one of the identities; where others share the ids, its name has to match too. */
export function matchesUsbIdentity(
  device: UsbDescriptor | null | undefined,
  identities: readonly Known[],
): boolean {
  return identities.some(
    ({ vendorId, productId, namePattern }) =>
      device &&
      Number(device.vendorId) === vendorId &&
      (productId === undefined || Number(device.productId) === productId) &&
      (!namePattern || namePattern.test(device.productName ?? "")),
  );
}
