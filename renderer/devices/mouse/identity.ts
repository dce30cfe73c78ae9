import {
  PB318_USB_IDENTITIES,
  SELKA_CONFIG_USAGE_PAGE,
  SELKA_PRODUCT_NAME_PATTERN,
  SELKA_USB_IDENTITIES,
  TORMAK_V2_USB_IDENTITIES,
} from "../../registry/usb-identities";
import { declaresReport, hasReportPair, nestedCollections, type WithCollections } from "../hid/hid-device";
import { matchesUsbIdentity, type UsbDescriptor } from "../hid/usb-identity";

// The page checks every device with this file before it loads the code for mice, so keep everything else out of it.

export const PB318_REPORT_ID = 0x08;

/** Feature reports of the Tormak V2. */
export const TORMAK_V2_SHORT_REPORT_ID = 0x05;
export const TORMAK_V2_LONG_REPORT_ID = 0x04;
/** Input report of the Tormak V2. */
export const TORMAK_V2_DPI_REPORT_ID = 0x07;

/** Reports of the Selka's configuration collection. All are feature reports, except `event`. */
export const SELKA_REPORTS = Object.freeze({
  event: 0x03,
  dpi: 0x04,
  preferences: 0x05,
  polling: 0x06,
  buttons: 0x08,
  macro: 0x09,
  version: 0x0b,
  profiles: 0x0c,
  readRequest: 0xa0,
});

export function isPb318Identity(device: UsbDescriptor | null | undefined): boolean {
  return matchesUsbIdentity(device, PB318_USB_IDENTITIES);
}

/**
 * Returns whether a device has the configuration interface. A receiver also has a pointer interface, which can't be
 * configured.
 */
export function hasPb318ConfigCollection(device: WithCollections): boolean {
  return hasReportPair(device, PB318_REPORT_ID);
}

export function isTormakV2Identity(device: UsbDescriptor | null | undefined): boolean {
  return matchesUsbIdentity(device, TORMAK_V2_USB_IDENTITIES);
}

/** Returns whether a device is the mouse's only interface with both feature reports. The earlier board has none. */
export function hasTormakV2ConfigCollection(device: WithCollections): boolean {
  const collections = nestedCollections(device.collections ?? []);
  return [TORMAK_V2_SHORT_REPORT_ID, TORMAK_V2_LONG_REPORT_ID].every((reportId) =>
    collections.some((collection) => declaresReport(collection, "featureReports", reportId)),
  );
}

/** Returns whether a device uses the Selka's receiver platform. Mice of other brands use it too. */
export function isSelkaUsbIdentity(device: UsbDescriptor | null | undefined): boolean {
  return matchesUsbIdentity(device, SELKA_USB_IDENTITIES);
}

export function isSelkaIdentity(device: UsbDescriptor | null | undefined): boolean {
  return isSelkaUsbIdentity(device) && SELKA_PRODUCT_NAME_PATTERN.test(device?.productName ?? "");
}

export function hasSelkaConfigCollection(device: WithCollections): boolean {
  return nestedCollections(device.collections ?? []).some(
    (collection) =>
      Number(collection.usagePage) === SELKA_CONFIG_USAGE_PAGE &&
      declaresReport(collection, "featureReports", SELKA_REPORTS.readRequest),
  );
}

export function hasSelkaEventCollection(device: WithCollections): boolean {
  return nestedCollections(device.collections ?? []).some((collection) =>
    declaresReport(collection, "inputReports", SELKA_REPORTS.event),
  );
}
