import { MICE_BY_KEY } from "../../registry/mice";
import { SELKA_DISPLAY_NAME, SELKA_MODEL_KEY, SELKA_USB_FILTER } from "../../registry/usb-identities";
import type { MouseSpec } from "./mouse-spec";
import { SELKA_VIEWER_CONFIG } from "./selka-viewer-config";

/** Lengths in bytes, including the report id. A read requests exactly this many. */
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

/** Length of every feature report that the receiver accepts, without the id. */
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
  capabilities: MICE_BY_KEY.SELKA.capabilities,
});
