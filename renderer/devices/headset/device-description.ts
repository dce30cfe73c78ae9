/*
 * Describes a HID device by the reports that it declares, and picks the dongle's interface that
 * takes settings. The lookups flatten nested collections first, so a report counts wherever it is
 * declared. The session relies on these checks before it sends or reads a report.
 */
import { declaresReport, nestedCollections, type WithCollections } from "../hid/hid-device";
import { CONTROL_REPORT } from "./control-messages";

type ReportKind = "inputReports" | "outputReports" | "featureReports";

export interface HeadsetDescriptor {
  readonly productName: string;
  readonly vendorId: number;
  readonly productId: number;
  readonly opened: boolean;
  readonly inputReportIds: readonly number[];
  readonly outputReportIds: readonly number[];
  readonly featureReportIds: readonly number[];
}

/**
 * The result is a frozen snapshot: `opened` and the ids don't follow later changes of the device.
 */
export function ovCordaDeviceDescriptor(device: HIDDevice | null): HeadsetDescriptor | null {
  if (!device) return null;
  return Object.freeze({
    productName: device.productName || "OV Corda",
    vendorId: device.vendorId,
    productId: device.productId,
    opened: device.opened,
    inputReportIds: reportIds(device, "inputReports"),
    outputReportIds: reportIds(device, "outputReports"),
    featureReportIds: reportIds(device, "featureReports"),
  });
}

export function ovCordaHasFeatureReport(device: WithCollections, reportId: number = CONTROL_REPORT): boolean {
  return declares(device, "featureReports", reportId);
}

export function hasOutputReport(device: WithCollections, reportId: number): boolean {
  return declares(device, "outputReports", reportId);
}

/** Returns the interface that takes settings. Each of the dongle's interfaces can be a device of its own. */
export function controlInterface(devices: readonly HIDDevice[]): HIDDevice | undefined {
  // Both declarations are needed, because a query goes out as an output report while its answer is
  // read as a feature report of the same id.
  return devices.find(
    (device) => hasOutputReport(device, CONTROL_REPORT) && ovCordaHasFeatureReport(device, CONTROL_REPORT),
  );
}

function declares(device: WithCollections, kind: ReportKind, reportId: number): boolean {
  return nestedCollections(device.collections ?? []).some((collection) =>
    declaresReport(collection, kind, reportId),
  );
}

function reportIds(device: WithCollections, kind: ReportKind): readonly number[] {
  const ids = nestedCollections(device.collections ?? []).flatMap((collection) =>
    (collection[kind] ?? []).map(({ reportId }) => Number(reportId)),
  );
  // Several collections may declare the same id, so duplicates go. The numeric comparison matters,
  // because the default sort compares text and would put 10 before 9.
  return Object.freeze([...new Set(ids)].filter((id) => !Number.isNaN(id)).sort((a, b) => a - b));
}
