import { copyBytes } from "./bytes";

export interface InputReport {
  reportId: number;
  /** A copy; the device's own buffer may be larger and is reused. */
  bytes: Uint8Array<ArrayBuffer>;
}

export interface DeviceFollower {
  report?(report: InputReport): void;
  /** This very device left the bus. Following has ended by then. */
  removed?(): void;
}

/** Opens the device unless it is open already. */
export async function openHidDevice(device: HIDDevice): Promise<void> {
  if (!device.opened) await device.open();
}

/** Hears a device's input reports and its own removal until the returned function is called. */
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

/** The collections with all that are nested in them, each before its children. */
export function nestedCollections(collections: readonly HIDCollectionInfo[]): HIDCollectionInfo[] {
  return collections.flatMap((collection) => [collection, ...nestedCollections(collection.children ?? [])]);
}

/** A device or a record of one; anything that lists its collections. */
export interface WithCollections {
  readonly collections?: readonly HIDCollectionInfo[];
}

/** Whether the collection itself, not one nested in it, declares the report. */
export function declaresReport(
  collection: HIDCollectionInfo,
  kind: "inputReports" | "outputReports" | "featureReports",
  reportId: number,
): boolean {
  return (collection[kind] ?? []).some((report) => Number(report.reportId) === reportId);
}

/** Whether one top-level collection takes requests and gives answers under the same report id. */
export function hasReportPair(device: WithCollections, reportId: number): boolean {
  return (device.collections ?? []).some(
    (collection) =>
      declaresReport(collection, "outputReports", reportId) &&
      declaresReport(collection, "inputReports", reportId),
  );
}

/** Length of a report in bytes, without its id, as the device declares it. */
export function reportLength(report: HIDReportInfo): number {
  const bits = (report.items ?? []).reduce(
    (sum, item) => sum + (item.reportSize ?? 0) * (item.reportCount ?? 0),
    0,
  );
  return Math.ceil(bits / 8);
}
