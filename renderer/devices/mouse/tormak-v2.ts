/*
 * Declares what the rest of the program needs to know about this mouse: its identity, report ids,
 * limits, buttons and 3D view, along with the messages for a mouse that can't be configured.
 * Names, USB filters and capabilities come from the registry, so they are changed there.
 */
import { MICE_BY_KEY } from "../../registry/mice";
import {
  TORMAK_V2_DISPLAY_NAME,
  TORMAK_V2_MODEL_KEY,
  TORMAK_V2_USB_FILTERS,
} from "../../registry/usb-identities";
import { TORMAK_V2_DPI_REPORT_ID, TORMAK_V2_LONG_REPORT_ID, TORMAK_V2_SHORT_REPORT_ID } from "./identity";
import type { MouseSpec } from "./mouse-spec";
import { TORMAK_V2_VIEWER_CONFIG } from "./tormak-v2-viewer-config";

/** All commands that a short report may read: access code, onboard profile, release debounce and sensor values. */
export const TORMAK_V2_SHORT_READ_COMMANDS: readonly number[] = Object.freeze([0x01, 0x02, 0x1a, 0x1b]);

/**
 * The capture returns this without opening the device if the configuration collection is absent.
 */
export const TORMAK_V2_FIRMWARE_MESSAGE =
  "OV TORMAK V2 detected. This firmware does not expose the configuration interface required by Studio. Contact Orvanta for compatible TORMAK V2 firmware.";
/**
 * Unlike the message above, this one is for a mouse that has the collection but whose settings
 * can't be read.
 */
export const TORMAK_V2_BROWSER_READ_MESSAGE =
  "This browser can't read OV TORMAK V2's settings. Use the Orvanta Studio desktop app to configure it.";

/**
 * The button ids must equal the keys of the viewer's controls. The indexes don't follow the order
 * on the mouse: back is 3, forward is 4. Object.freeze covers only the top level, not the lists
 * and objects inside.
 */
export const TORMAK_V2_SPEC: MouseSpec = Object.freeze({
  modelKey: TORMAK_V2_MODEL_KEY,
  factoryModel: "PB540",
  displayName: TORMAK_V2_DISPLAY_NAME,
  family: "tormak-mouse",
  sensor: "3327",
  sensorName: "PAW3327",
  maxDpi: 12000,
  connection: { wired: true, maxReportRate: 1000, label: "USB" },
  releaseDebounce: { min: 1, max: 255 },
  reportId: TORMAK_V2_SHORT_REPORT_ID,
  shortReportId: TORMAK_V2_SHORT_REPORT_ID,
  longReportId: TORMAK_V2_LONG_REPORT_ID,
  dpiReportId: TORMAK_V2_DPI_REPORT_ID,
  usbFilters: TORMAK_V2_USB_FILTERS,
  buttonCount: 20,
  buttons: [
    { index: 0, id: "left", label: "Left click" },
    { index: 1, id: "right", label: "Right click" },
    { index: 2, id: "wheel", label: "Wheel click" },
    { index: 3, id: "back", label: "Back side button" },
    { index: 4, id: "forward", label: "Forward side button" },
    { index: 5, id: "dpi-up", label: "DPI up button" },
    { index: 6, id: "dpi-down", label: "DPI down button" },
  ],
  dpiStages: 8,
  defaultDpiStages: 5,
  hardwareProfiles: 2,
  macroSlots: 12,
  macroContextLimit: 169,
  shortcutContextLimit: 1,
  viewer: TORMAK_V2_VIEWER_CONFIG,
  capabilities: MICE_BY_KEY.TORMAK_V2.capabilities,
});
