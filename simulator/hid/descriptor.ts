import type { Collection, Face, Report } from "../firmware";

export type ReportKind = "inputReports" | "outputReports" | "featureReports";

/**
 * Collection types of the HID specification. Here, top-level collections are applications, and nested ones
 * are logical.
 */
const APPLICATION = 1;
const LOGICAL = 2;

/** Returns `device.collections` as the page reads it. */
export function describeCollections(collections: Collection[], type = APPLICATION): HIDCollectionInfo[] {
  return collections.map((collection) => ({
    usagePage: collection.usagePage,
    usage: collection.usage,
    type,
    children: describeCollections(collection.children ?? [], LOGICAL),
    inputReports: describeReports(collection, collection.inputReports),
    outputReports: describeReports(collection, collection.outputReports),
    featureReports: describeReports(collection, collection.featureReports),
  }));
}

function describeReports({ usagePage, usage }: Collection, reports: Report[] = []): HIDReportInfo[] {
  return reports.map(({ reportId, bytes }) => ({
    reportId,
    items: [
      {
        isAbsolute: true,
        isArray: false,
        isRange: false,
        usages: [usagePage * 0x10000 + usage],
        reportSize: 8,
        reportCount: bytes,
        logicalMinimum: 0,
        logicalMaximum: 255,
      },
    ],
  }));
}

/** Returns all reports of one kind that the interface declares. */
function declaredReports(face: Face, kind: ReportKind): Report[] {
  const within = (collections: Collection[]): Report[] =>
    collections.flatMap((collection) => [...(collection[kind] ?? []), ...within(collection.children ?? [])]);
  return within(face.collections);
}

export function declares(face: Face, kind: ReportKind, reportId: number): boolean {
  return declaredReports(face, kind).some((report) => report.reportId === reportId);
}

/**
 * Returns true if the report can be sent. The system has one buffer for all reports of a kind, with the
 * length of the longest.
 */
export function fits(face: Face, kind: ReportKind, reportId: number, length: number): boolean {
  const reports = declaredReports(face, kind);
  return (
    reports.some((report) => report.reportId === reportId) &&
    length <= Math.max(...reports.map((report) => report.bytes))
  );
}

/** Returns true if the device passes the filter. Usages are compared with the top-level collections. */
export function matchesFilter(
  device: Pick<HIDDevice, "vendorId" | "productId" | "collections">,
  { vendorId, productId, usagePage, usage }: HIDDeviceFilter,
): boolean {
  return (
    (vendorId === undefined || vendorId === device.vendorId) &&
    (productId === undefined || productId === device.productId) &&
    (usagePage === undefined ||
      device.collections.some(
        (collection) =>
          collection.usagePage === usagePage && (usage === undefined || usage === collection.usage),
      ))
  );
}

/** Throws for filters that the platform refuses. */
export function checkFilters(filters: readonly HIDDeviceFilter[]): void {
  for (const { vendorId, productId, usagePage, usage } of filters) {
    if (productId !== undefined && vendorId === undefined) {
      throw new TypeError("A filter containing a productId must also contain a vendorId.");
    }
    if (usage !== undefined && usagePage === undefined) {
      throw new TypeError("A filter containing a usage must also contain a usagePage.");
    }
    if (vendorId === undefined && usagePage === undefined) {
      throw new TypeError("A filter must provide a property to filter by.");
    }
  }
}
