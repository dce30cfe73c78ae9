/*
 * Checks which route a set of HID records leads to, one table row per case. The expected routes
 * name the exact record to open, so a row fails if another interface of the same mouse is chosen.
 */
import { expect, test } from "vitest";
import type { HidRecord } from "../identity/config-interfaces";
import { routeDevices } from "./device-routing";

const device = (vendorId: number, productId: number, rest: Partial<HidRecord> = {}): HidRecord => ({
  vendorId,
  productId,
  productName: "",
  collections: [],
  ...rest,
});

const headset = device(0x291d, 0x385d);
const keyboard = device(0x2e3c, 0xc365);
const garrow = device(0x3554, 0xf5f7);
/**
 * Differs from garrow in its collections alone. It comes second in its row, so taking the first
 * matching record would give the wrong device there.
 */
const garrowSettings = device(0x3554, 0xf5f7, {
  collections: [{ inputReports: [{ reportId: 8 }], outputReports: [{ reportId: 8 }] }],
});
const shared = device(0x1d57, 0xfa60, { productName: "2.4G Mouse" });

test.each([
  ["a headset beside a keyboard", [keyboard, headset], false, { to: "headset", device: headset }],
  ["the keyboard that was asked for", [keyboard, headset], true, { to: "keyboard" }],
  [
    "a mouse by its settings",
    [garrow, garrowSettings],
    false,
    { to: "mouse", device: garrowSettings, modelKey: "PB318" },
  ],
  ["a mouse without them", [garrow], false, { to: "mouse", device: garrow, modelKey: "PB318" }],
  ["another brand's receiver", [shared], false, { to: "foreign-receiver" }],
  ["nothing", [], false, { to: "keyboard" }],
])("%s", (_case, devices, keyboardWanted, route) => {
  expect(routeDevices(devices, keyboardWanted)).toEqual(route);
});
