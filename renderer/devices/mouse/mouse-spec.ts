import type { MouseCapabilities } from "../../registry/mice";
import type { DeviceFilter, UsbIdentity } from "../../registry/usb-identities";
import type { MouseViewerConfig } from "./viewer-config";

export interface MouseButton {
  /** Slot in the mouse's button table, from 0. */
  readonly index: number;
  /** The button's id. The primary button is always "left". */
  readonly id: string;
  readonly label: string;
  /** Selka: record in the receiver's button table, from 1. */
  readonly slot?: number;
  /** Selka: the control in the 3D view that shows the button. */
  readonly control?: string;
  /** Selka: shorter caption if several buttons share a control. */
  readonly tabLabel?: string;
}

/** The declaration of a mouse model. Sessions refer to it and never change it. */
export interface MouseSpec {
  readonly modelKey: string;
  /** The supplier's name for the board. */
  readonly factoryModel: string;
  readonly displayName: string;
  readonly family: "tormak-mouse";
  readonly sensor: string;
  /** Sensors that a session may find in the connected mouse. */
  readonly sensorCandidates?: readonly string[];
  /** The sensor's name. By default, "PAW" and its id. */
  readonly sensorName?: string;
  readonly maxDpi: number;
  /** The connection of models that can't report it. */
  readonly connection?: { readonly wired: boolean; readonly maxReportRate: number; readonly label: string };
  /** In Hz. By default, every rate up to the connection's highest. */
  readonly pollingRates?: readonly number[];
  readonly reportId?: number;
  /** Length of a configuration report without its id. */
  readonly packetSize?: number;
  readonly shortReportId?: number;
  readonly longReportId?: number;
  readonly dpiReportId?: number;
  readonly usbFilters: readonly DeviceFilter[];
  readonly usbIdentities?: readonly UsbIdentity[];
  /** Product id of the mouse itself, if its receivers have others. */
  readonly cableProductId?: number;
  readonly receiverModelId?: number;
  /** Number of entries in the settings' button lists, which is higher than the number of physical buttons. */
  readonly buttonCount: number;
  readonly buttons: readonly MouseButton[];
  readonly dpiStages: number;
  readonly defaultDpiStages: number;
  readonly defaultDpiStage?: number;
  readonly defaultDpiValues?: readonly number[];
  readonly defaultDpiColors?: readonly string[];
  readonly hardwareProfiles: number;
  readonly macroSlots?: number;
  readonly macroContextLimit?: number;
  readonly shortcutContextLimit?: number;
  readonly macroEventLimit?: number;
  readonly macroNameBytes?: number;
  /** In milliseconds. By default, 0 to 30 in steps of 1. */
  readonly debounce?: { readonly min: number; readonly max: number; readonly step: number };
  readonly releaseDebounce?: { readonly min: number; readonly max: number };
  readonly sleep?: { readonly minHalfMinutes: number; readonly maxHalfMinutes: number };
  /** In minutes. */
  readonly deepSleep?: { readonly min: number; readonly max: number };
  /** The settings of the 3D view. */
  readonly viewer: MouseViewerConfig;
  readonly capabilities: MouseCapabilities;
}
