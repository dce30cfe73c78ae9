/*
 * Tells the R-Pro interfaces apart by their USB ids and HID collections, and finds the size of
 * their output report.
 */
import {
  OV_PRO_CONFIG_USAGE,
  OV_PRO_CONFIG_USAGE_PAGE,
  OV_PRO_VENDOR_ID,
  OV_R_PRO_RECEIVER_PRODUCT_ID,
} from "../../registry/usb-identities";
import { reportLength } from "../hid/hid-device";

/** The interface next to the configuration. It reports changes made on the keyboard, and accepts firmware. */
export const SERVICE_USAGE_PAGE = 0xff00;
export const SERVICE_USAGE = 1;

/**
 * Doesn't look at vendor or product ids, so a caller that needs a certain board must compare those
 * itself.
 */
export function hasServiceCollection(device: HIDDevice): boolean {
  return hasCollection(device, SERVICE_USAGE_PAGE, SERVICE_USAGE);
}

export function isConfigInterface(device: HIDDevice): boolean {
  return (
    device.vendorId === OV_PRO_VENDOR_ID &&
    hasCollection(device, OV_PRO_CONFIG_USAGE_PAGE, OV_PRO_CONFIG_USAGE)
  );
}

export function isRProReceiver(device: HIDDevice): boolean {
  return device.productId === OV_R_PRO_RECEIVER_PRODUCT_ID && isConfigInterface(device);
}

/** Returns the length of the device's output report 0. */
export function outputReportBytes({ collections }: HIDDevice): number {
  // A collection without output reports counts as an empty list.
  const reports = collections.flatMap(({ outputReports = [] }) => outputReports);
  const report = reports.find(({ reportId }) => reportId === 0);
  // 0 means that the device has no output report with id 0.
  return report ? reportLength(report) : 0;
}

function hasCollection({ collections }: HIDDevice, usagePage: number, usage: number): boolean {
  // Page and usage must match in the same top-level collection; nested ones aren't searched.
  return collections.some((collection) => collection.usagePage === usagePage && collection.usage === usage);
}
