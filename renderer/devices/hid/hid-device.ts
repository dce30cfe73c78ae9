import { copyBytes } from "./bytes";

export interface InputReport {
  reportId: number;
  /** A copy, because the device's own buffer may be larger and is reused. */
  bytes: Uint8Array<ArrayBuffer>;
}

export interface DeviceFollower {
  report?(report: InputReport): void;
  /** Called when the device is disconnected. It is no longer followed then. */
  removed?(): void;
}

/** Opens the device unless it is already open. */
export async function openHidDevice(device: HIDDevice): Promise<void> {
  if (!device.opened) await device.open();
}

/** Listens to a device's input reports and its disconnect until the returned function is called. */
export function followDevice(hid: HID, device: HIDDevice, follower: DeviceFollower): () => void {
  const onReport = (event: HIDInputReportEvent) => {
    follower.report?.({ reportId: event.reportId, bytes: copyBytes(event.data) });
  };
  const onDisconnect = (event: HIDConnectionEvent) => {
    if (event.device !== device) return;
    stop();
    follower.removed?.();
  };
  const stop = () => {
    device.removeEventListener("inputreport", onReport);
    hid.removeEventListener("disconnect", onDisconnect);
  };
  device.addEventListener("inputreport", onReport);
  hid.addEventListener("disconnect", onDisconnect);
  return stop;
}

/** Returns the collections and everything nested in them, each before its children. */
export function nestedCollections(collections: readonly HIDCollectionInfo[]): HIDCollectionInfo[] {
  return collections.flatMap((collection) => [collection, ...nestedCollections(collection.children ?? [])]);
}

/** A device, or a record of one that lists its collections. */
export interface WithCollections {
  readonly collections?: readonly HIDCollectionInfo[];
}

/** Returns true if the collection itself declares the report, not one nested in it. */
export function declaresReport(
  collection: HIDCollectionInfo,
  kind: "inputReports" | "outputReports" | "featureReports",
  reportId: number,
): boolean {
  return (collection[kind] ?? []).some((report) => Number(report.reportId) === reportId);
}

/** Returns true if one top-level collection accepts requests and sends answers with the same report id. */
export function hasReportPair(device: WithCollections, reportId: number): boolean {
  return (device.collections ?? []).some(
    (collection) =>
      declaresReport(collection, "outputReports", reportId) &&
      declaresReport(collection, "inputReports", reportId),
  );
}

/** Returns the length of a report in bytes, without its id, as the device declares it. */
export function reportLength(report: HIDReportInfo): number {
  const bits = (report.items ?? []).reduce(
    (sum, item) => sum + (item.reportSize ?? 0) * (item.reportCount ?? 0),
    0,
  );
  return Math.ceil(bits / 8);
}
