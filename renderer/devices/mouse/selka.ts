import {
  SELKA_CONFIG_USAGE_PAGE,
  SELKA_DISPLAY_NAME,
  SELKA_MODEL_KEY,
  SELKA_PRODUCT_NAME_PATTERN,
  SELKA_USB_FILTER,
  SELKA_USB_IDENTITIES,
} from "../../registry/usb-identities";
import { declaresReport, nestedCollections, type WithCollections } from "../hid/hid-device";
import { matchesUsbIdentity, type UsbDescriptor } from "../hid/usb-identity";
import { type MouseSpec, mouseCapabilities } from "./mouse-spec";
import { SELKA_VIEWER_CONFIG } from "./selka-viewer-config";

/** All of them feature reports of the configuration collection, except `event`. */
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

/** In bytes, the report id included. A read asks for exactly this many. */
export const SELKA_FRAME_LENGTHS = Object.freeze({
  dpi: 52,
  preferences: 13,
  polling: 9,
  buttons: 59,
  /** A macro is written in three pages and read back whole. */
  macroPage: 64,
  macroRead: 131,
  version: 8,
  profiles: 6,
});

/** The receiver takes only feature reports of this full length, their id not counted. */
export const SELKA_FEATURE_PAYLOAD_BYTES = 131;

export const SELKA_SPEC: MouseSpec = Object.freeze({
  modelKey: SELKA_MODEL_KEY,
  factoryModel: "CompX 1D57 / model 0x07",
  displayName: SELKA_DISPLAY_NAME,
  family: "tormak-mouse",
  sensor: "selka",
  sensorName: "16K optical",
  maxDpi: 16000,
  connection: { wired: false, maxReportRate: 1000, label: "2.4 GHz" },
  pollingRates: [125, 250, 500, 1000],
  usbFilters: [SELKA_USB_FILTER],
  receiverModelId: 0x07,
  buttonCount: 8,
  // The other slots of the receiver's table belong to no button of this mouse.
  buttons: [
    { index: 0, id: "left", label: "Left click", slot: 1, control: "left" },
    { index: 1, id: "right", label: "Right click", slot: 2, control: "right" },
    { index: 2, id: "wheel", label: "Wheel click", slot: 3, control: "wheel", tabLabel: "Click" },
    { index: 3, id: "back", label: "Back side button", slot: 4, control: "back" },
    { index: 4, id: "forward", label: "Forward side button", slot: 5, control: "forward" },
    { index: 5, id: "dpi", label: "DPI button", slot: 9, control: "dpi" },
    { index: 6, id: "scroll-up", label: "Scroll up", slot: 17, control: "wheel" },
    { index: 7, id: "scroll-down", label: "Scroll down", slot: 18, control: "wheel" },
  ],
  dpiStages: 6,
  defaultDpiStages: 6,
  defaultDpiStage: 1,
  defaultDpiValues: [800, 1600, 2400, 4800, 8000, 16000],
  defaultDpiColors: ["#ff0000", "#00ff00", "#0000ff", "#00ffff", "#ffff00", "#ff00ff"],
  hardwareProfiles: 1,
  macroEventLimit: 50,
  macroNameBytes: 20,
  debounce: { min: 4, max: 50, step: 2 },
  sleep: { minHalfMinutes: 1, maxHalfMinutes: 60 },
  deepSleep: { min: 1, max: 60 },
  viewer: SELKA_VIEWER_CONFIG,
  capabilities: mouseCapabilities({
    has: [
      "activeDpiStageRequired",
      "advancedActions",
      "angleSnapping",
      "debouncePress",
      "deepSleep",
      "dpiColors",
      "independentDpiStageEnable",
      "motionSync",
      "namedKeys",
      "rippleControl",
      "softwareSleep",
    ],
    lacks: [
      "angleTune",
      "buttonOperations",
      "buttonTriggers",
      "configurableDpiStages",
      "debounceRelease",
      "decorationLighting",
      "dpiLighting",
      "dongleLighting",
      "extendedLighting",
      "factoryReset",
      "flywheel",
      "hardwareProfiles",
      "haptics",
      "independentDpiAxes",
      "lighting",
      "lod",
      "longDistance",
      "motor",
      "oled",
      "password",
      "performance",
      "sensorFps20k",
      "sensorMode",
      "virtualCenter",
      "wheelDebounce",
    ],
  }),
});

/** The receiver's platform: mice of other brands answer to it too. */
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
