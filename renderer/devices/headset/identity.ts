import { OV_CORDA_PRODUCT_ID, OV_CORDA_VENDOR_ID } from "../../registry/usb-identities";

/** Returns true for each interface of the dongle. */
export function isOvCordaIdentity(
  device: { readonly vendorId?: unknown; readonly productId?: unknown } | null | undefined,
): boolean {
  return Number(device?.vendorId) === OV_CORDA_VENDOR_ID && Number(device?.productId) === OV_CORDA_PRODUCT_ID;
}
