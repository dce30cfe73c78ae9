import { MICE_BY_KEY } from "../../registry/mice";
import {
  PB318_DISPLAY_NAME,
  PB318_MODEL_KEY,
  PB318_USB_FILTERS,
  PB318_USB_IDENTITIES,
  PB318_WIRED_PRODUCT_ID,
} from "../../registry/usb-identities";
import { PB318_REPORT_ID } from "./identity";
import type { MouseSpec } from "./mouse-spec";
import { PB318_VIEWER_CONFIG } from "./pb318-viewer-config";

/** The Garrow PRO. Its main buttons are optical switches. */
export const PB318_SPEC: MouseSpec = Object.freeze({
  modelKey: PB318_MODEL_KEY,
  factoryModel: "PB318",
  displayName: PB318_DISPLAY_NAME,
  family: "tormak-mouse",
  sensor: "3950",
  sensorCandidates: ["3950"],
  maxDpi: 60000,
  defaultDpiStages: 5,
  defaultDpiStage: 1,
  defaultDpiValues: [400, 800, 1600, 3200, 6400, 12000, 24000, 30000],
  defaultDpiColors: ["#ff0000", "#00ffff", "#00ff00", "#ffffff", "#ffff00", "#ffffff", "#ffffff", "#ffffff"],
  pollingRates: [1000, 2000, 4000, 8000],
  reportId: PB318_REPORT_ID,
  packetSize: 16,
  usbFilters: PB318_USB_FILTERS,
  usbIdentities: PB318_USB_IDENTITIES,
  cableProductId: PB318_WIRED_PRODUCT_ID,
  buttonCount: 16,
  buttons: [
    { index: 0, id: "left", label: "Left click" },
    { index: 1, id: "right", label: "Right click" },
    { index: 2, id: "wheel", label: "Wheel click" },
    { index: 3, id: "back", label: "Back side button" },
    { index: 4, id: "forward", label: "Forward side button" },
    { index: 5, id: "dpi", label: "DPI button" },
  ],
  dpiStages: 8,
  hardwareProfiles: 4,
  viewer: PB318_VIEWER_CONFIG,
  capabilities: MICE_BY_KEY.PB318.capabilities,
});
