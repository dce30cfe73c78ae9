import type { DeviceCardEntry } from "./device-memory";

export const DEVICE_DISCOVERY_MESSAGE = "Finding your devices";

/** What the start found plugged in, for the device library. */
export interface DeviceDiscoveryRecord {
  /** A mouse or a headset. */
  readonly peripheralsFound: boolean;
  /** A keyboard is plugged in, and its turn to be connected hasn't come yet. */
  readonly keyboardSearching: boolean;
  readonly keyboardEntry: DeviceCardEntry | null;
  /** Mice and headsets that are connecting without a click. */
  readonly peripheralEntries: readonly DeviceCardEntry[];
}

export interface Discovery {
  readonly deviceDiscovery: DeviceDiscoveryRecord;
  /** Looks at the approved devices, once a page. */
  startDeviceDiscovery(): Promise<void> | null;
  /** Opens the device list when only a mouse or a headset is connecting. Whether it did. */
  showLaunchDeviceList(): Promise<boolean>;
  finishLaunchKeyboardDiscovery(): void;
  /** One background connection a family: a second one gets the result of the first. */
  connectPeripheralInBackground(
    entry: DeviceCardEntry,
    task: (entry: DeviceCardEntry) => unknown,
    options?: { listed?: boolean },
  ): Promise<boolean>;
  connectMouseInBackground(modelKey: string, skin?: string): Promise<boolean>;
  connectOvCordaInBackground(skin?: string): Promise<boolean>;
  peripheralConnectSettled(family: string): Promise<void>;
  /** Never changes the model under a running connection. */
  selectMouseModel(modelKey: string): Promise<boolean>;
  /** The desktop app was started for an automated run. */
  automationSkipsAutoConnect(): boolean;
  /** A local test page opens a device of its own: it neither looks for others nor remembers them. */
  deviceDiscoveryDisabled(): boolean;
}
