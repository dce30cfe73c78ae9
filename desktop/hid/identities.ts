import type { HIDDevice } from "electron";
import { matchesUsbIdentity } from "../../renderer/devices/hid/usb-identity";
import { MICE } from "../../renderer/registry/mice";
import {
  ILLUMI_BOOTLOADER_PRODUCT_ID,
  ILLUMI_CONFIG_USAGE,
  ILLUMI_CONFIG_USAGE_PAGE,
  ILLUMI_VENDOR_ID,
  MECHANICAL_USB_IDENTITIES,
  OV_CORDA_PRODUCT_ID,
  OV_CORDA_VENDOR_ID,
  OV_GAMEPAD_CLASSIC_PRODUCT_ID,
  OV_GAMEPAD_XBOX_PRODUCT_ID,
  OV75_CONFIG_PRODUCT_ID,
  OV75_PRODUCT_ID,
} from "../../renderer/registry/usb-identities";

/** A device as Electron describes it. Fields that some versions of Electron leave out are optional. */
export type OfferedDevice = Pick<HIDDevice, "deviceId" | "vendorId" | "productId"> & {
  readonly name?: string;
  readonly productName?: string;
  readonly serialNumber?: string;
  readonly usagePage?: number;
  readonly usage?: number;
  readonly collections?: unknown;
};

const HE_PRODUCT_IDS = [
  OV75_CONFIG_PRODUCT_ID,
  OV_GAMEPAD_XBOX_PRODUCT_ID,
  OV_GAMEPAD_CLASSIC_PRODUCT_ID,
  OV75_PRODUCT_ID,
  ILLUMI_BOOTLOADER_PRODUCT_ID,
];

/** Keyboards and the headset. Mice are separate, because ids alone don't identify all of them. */
export const SUPPORTED_OV_HID_IDENTITIES: ReadonlySet<string> = new Set(
  [
    ...HE_PRODUCT_IDS.map((productId) => ({ vendorId: ILLUMI_VENDOR_ID, productId })),
    ...MECHANICAL_USB_IDENTITIES,
    { vendorId: OV_CORDA_VENDOR_ID, productId: OV_CORDA_PRODUCT_ID },
  ].map(hidIdentity),
);

export const OV_CORDA_HID_IDENTITY = hidIdentity({
  vendorId: OV_CORDA_VENDOR_ID,
  productId: OV_CORDA_PRODUCT_ID,
});

/** Mice. Some have the same ids as other makers' mice and are recognized by their name. */
const MOUSE_IDENTITIES = MICE.flatMap(({ identities }) => identities);

type Ids = Pick<OfferedDevice, "vendorId" | "productId">;

/** Returns an identity such as "2e3c:c365". */
export function hidIdentity(device: Ids | null | undefined): string {
  return device ? `${hex(device.vendorId)}:${hex(device.productId)}` : "";
}

export function hidDeviceName({ productName = "", name = "" }: OfferedDevice): string {
  return `${productName} ${name}`;
}

export function isOvMouseDevice(device: OfferedDevice): boolean {
  return matchesUsbIdentity({ ...device, productName: hidDeviceName(device) }, MOUSE_IDENTITIES);
}

/** Returns whether this is the configuration interface of a Hall-effect keyboard. */
export function deviceHasOvUsage(device: OfferedDevice): boolean {
  if (device.usagePage === ILLUMI_CONFIG_USAGE_PAGE) return isConfigUsage(device.usage);
  return (
    Array.isArray(device.collections) &&
    device.collections.some(
      ({ usagePage, usage }) => usagePage === ILLUMI_CONFIG_USAGE_PAGE && isConfigUsage(usage),
    )
  );
}

export function isOvHidDevice(device: OfferedDevice | null | undefined): boolean {
  if (!device) return false;
  if (SUPPORTED_OV_HID_IDENTITIES.has(hidIdentity(device)) || isOvMouseDevice(device)) return true;
  if (device.vendorId !== ILLUMI_VENDOR_ID) return false;
  return deviceHasOvUsage(device) || /ov|orvanta/i.test(hidDeviceName(device));
}

/** Returns the text of a button in the device list, such as "OV75 RILO (0x2e3c:0xc368)". */
export function deviceLabel(device: OfferedDevice): string {
  const name = device.productName || device.name || "Unknown HID device";
  const id = (value: unknown) => (typeof value === "number" ? `0x${hex(value)}` : "unknown");
  return `${name} (${id(device.vendorId)}:${id(device.productId)})`;
}

function isConfigUsage(usage: number | undefined): boolean {
  return usage === undefined || usage === ILLUMI_CONFIG_USAGE;
}

function hex(value: number): string {
  return value.toString(16).padStart(4, "0");
}
