/*
 * Checks the functions that recognize the mice, first by USB ids and product name, then by the
 * reports in their HID collections. Each table row holds an invented device and the words expected
 * for it. The test joins the words of the checks that returned true, so a row also proves that the
 * other checks in its list returned false.
 */
import { expect, test } from "vitest";
import {
  hasPb318ConfigCollection,
  hasSelkaConfigCollection,
  hasSelkaEventCollection,
  hasTormakV2ConfigCollection,
  isPb318Identity,
  isSelkaIdentity,
  isSelkaUsbIdentity,
  isTormakV2Identity,
} from "./identity";

// An id pair can be enough, as for 0xf50f with an empty name, but 0xf517 also needs a matching
// name. "Garrowing" and "Tormaker" must fail, so part of a longer word doesn't count. The ids
// "7511" and "64096" are 0x1d57 and 0xfa60 as decimal strings.
test.each<[vendorId: number | string, productId: number | string, productName: string | undefined, string]>([
  [0x3554, 0xf5f7, undefined, "garrow"],
  [0x3554, 0xf50f, "", "garrow"],
  [0x3554, 0xf517, "OV GARROW PRO Dongle", "garrow"],
  [0x3554, 0xf517, "Wireless Receiver", ""],
  [0x3554, 0xf517, "Garrowing", ""],
  [0x258a, 0x1007, "OV TORMAK V2", "tormak"],
  [0x258a, 0x1007, "Tormaker", ""],
  [0x30fa, 0x1040, "USB Mouse", "tormak"],
  ["7511", "64096", "ov selka 2.4G", "selka shared"],
  [0x1d57, 0xfa60, "Selkas", "shared"],
  [0x1d57, 0xfa60, undefined, "shared"],
])("%s:%s named %s", (vendorId, productId, productName, expected) => {
  // An undefined name leaves the property out, so those rows test a device without any name.
  const device = { vendorId, productId, ...(productName === undefined ? {} : { productName }) };
  const found = [
    isPb318Identity(device) && "garrow",
    isTormakV2Identity(device) && "tormak",
    isSelkaIdentity(device) && "selka",
    isSelkaUsbIdentity(device) && "shared",
  ];
  expect(found.filter(Boolean).join(" ")).toBe(expected);
});

test("a missing device, or one without collections, isn't a mouse", () => {
  expect([isPb318Identity(null), isTormakV2Identity(undefined), isSelkaIdentity(null)]).not.toContain(true);
  expect([
    hasPb318ConfigCollection({}),
    hasTormakV2ConfigCollection({}),
    hasSelkaConfigCollection({}),
  ]).not.toContain(true);
});

const report = (reportId: number) => ({ reportId });

// The Garrow's input and output report 8 must share one top-level collection, while the Tormak's
// features 4 and 5 may be split between a parent and its child.
test.each<[string, HIDCollectionInfo[], string]>([
  ["a pair", [{ inputReports: [report(8)], outputReports: [report(8)] }], "garrow"],
  ["a pair in two collections", [{ inputReports: [report(8)] }, { outputReports: [report(8)] }], ""],
  ["a nested pair", [{ children: [{ inputReports: [report(8)], outputReports: [report(8)] }] }], ""],
  [
    "nested features",
    [{ featureReports: [report(4)], children: [{ featureReports: [report(5)] }] }],
    "tormak",
  ],
  ["one feature of two", [{ featureReports: [report(5)], inputReports: [report(4)] }], ""],
  ["a nested request", [{ children: [{ usagePage: 0x0b, featureReports: [report(0xa0)] }] }], "selka"],
  ["a request elsewhere", [{ usagePage: 0x0c, featureReports: [report(0xa0)] }], ""],
  ["events", [{ children: [{ inputReports: [report(3)] }] }], "events"],
])("configuration interface: %s", (_name, collections, expected) => {
  const found = [
    hasPb318ConfigCollection({ collections }) && "garrow",
    hasTormakV2ConfigCollection({ collections }) && "tormak",
    hasSelkaConfigCollection({ collections }) && "selka",
    hasSelkaEventCollection({ collections }) && "events",
  ];
  expect(found.filter(Boolean).join(" ")).toBe(expected);
});
