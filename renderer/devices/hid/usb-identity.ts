import type { DeviceFilter, UsbIdentity } from "../../registry/usb-identities";

/** A device's USB ids and name. Ids from a stored record may be text. */
export interface UsbDescriptor {
  readonly vendorId: number | string;
  readonly productId: number | string;
  readonly productName?: string | null;
}

/** An identity or a filter. Without a product id, it includes all of the vendor's products. */
type Known = Pick<DeviceFilter, "vendorId" | "productId"> & Pick<UsbIdentity, "namePattern">;

/**
 * Returns true if the device has one of the identities. If other brands use the same ids, its name has to
 * match too.
 */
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
