import { matchesUsbIdentity } from "../../devices/hid/usb-identity";
import {
  hasPb318ConfigCollection,
  hasSelkaConfigCollection,
  hasTormakV2ConfigCollection,
} from "../../devices/mouse/identity";
import {
  BOOTLOADER_FILTER,
  type DeviceFilter,
  deviceRequestFilters,
  ILLUMI_CONFIG_USAGE,
  ILLUMI_CONFIG_USAGE_PAGE,
  ILLUMI_VENDOR_ID,
  isMechanicalFamily,
  MICE,
  type MouseProtocol,
  modelDeviceFilters,
  OV_CORDA_USB_FILTER,
  OV_PRO_CONFIG_USAGE,
  OV_PRO_CONFIG_USAGE_PAGE,
  OV_PRO_VENDOR_ID,
  OV_R_PRO_RECEIVER_PRODUCT_ID,
  PERIPHERAL_MOUSE,
  peripheralModels,
} from "../../registry";

/**
 * The parts of a device's record that identify it. Keyboards, receivers and mice have several HID interfaces
 * under one USB identity, and Studio opens the one that takes settings. The functions here find that
 * interface and its model without opening the device.
 */
export type HidRecord = Pick<HIDDevice, "vendorId" | "productId" | "productName" | "collections">;

const R_PRO_RECEIVER_FILTER: DeviceFilter = {
  vendorId: OV_PRO_VENDOR_ID,
  productId: OV_R_PRO_RECEIVER_PRODUCT_ID,
  usagePage: OV_PRO_CONFIG_USAGE_PAGE,
  usage: OV_PRO_CONFIG_USAGE,
};

/** Filters for every device that can be chosen from the gate. */
export const GATE_DEVICE_FILTERS: readonly DeviceFilter[] = [
  ...deviceRequestFilters(),
  ...deviceRequestFilters(PERIPHERAL_MOUSE),
  OV_CORDA_USB_FILTER,
  BOOTLOADER_FILTER,
];

const MECHANICAL_INTERFACES = peripheralModels()
  .filter(({ family }) => isMechanicalFamily(family))
  .flatMap(({ modelKey }) => modelDeviceFilters(modelKey).map((filter) => ({ modelKey, filter })))
  // Two boards share the receiver, so it doesn't identify either.
  .filter(({ filter }) => filter.productId !== OV_R_PRO_RECEIVER_PRODUCT_ID);

/** Returns the model of a mechanical keyboard that is connected by cable, or "" for any other interface. */
export function cabledMechanicalModel(device: HidRecord): string {
  return MECHANICAL_INTERFACES.find(({ filter }) => passesFilter(device, filter))?.modelKey ?? "";
}

/** Returns true for the 2.4 GHz receiver, whatever keyboard is behind it. */
export function isRProReceiver(device: HidRecord): boolean {
  return passesFilter(device, R_PRO_RECEIVER_FILTER);
}

/**
 * Returns true for a Hall-effect keyboard's configuration interface. Product ids aren't checked, because they
 * change with the firmware, the board revision and the USB mode.
 */
export function isIllumiConfigDevice(device: HidRecord): boolean {
  return passesFilter(device, {
    vendorId: ILLUMI_VENDOR_ID,
    usagePage: ILLUMI_CONFIG_USAGE_PAGE,
    usage: ILLUMI_CONFIG_USAGE,
  });
}

interface MouseIdentity {
  readonly modelKey: string;
  isMouse(device: HidRecord): boolean;
  /** Returns true for the interface that takes settings. */
  takesSettings(device: HidRecord): boolean;
}

const TAKES_SETTINGS: Readonly<Record<MouseProtocol, MouseIdentity["takesSettings"]>> = {
  garrow: hasPb318ConfigCollection,
  selka: hasSelkaConfigCollection,
  "tormak-v2": hasTormakV2ConfigCollection,
};

export const MOUSE_IDENTITIES: readonly MouseIdentity[] = MICE.map(({ modelKey, identities, protocol }) => ({
  modelKey,
  isMouse: (device) => matchesUsbIdentity(device, identities),
  takesSettings: TAKES_SETTINGS[protocol],
}));

/** Returns the mouse model, or "" for anything but a mouse's configuration interface. */
export function mouseModelForHidDevice(device: HidRecord): string {
  const mouse = MOUSE_IDENTITIES.find(
    ({ isMouse, takesSettings }) => isMouse(device) && takesSettings(device),
  );
  return mouse?.modelKey ?? "";
}

function passesFilter(device: HidRecord, { vendorId, productId, usagePage, usage }: DeviceFilter): boolean {
  return (
    Number(device.vendorId) === vendorId &&
    (productId === undefined || Number(device.productId) === productId) &&
    (usagePage === undefined ||
      (device.collections ?? []).some(
        (collection) =>
          Number(collection.usagePage) === usagePage &&
          (usage === undefined || Number(collection.usage) === usage),
      ))
  );
}
