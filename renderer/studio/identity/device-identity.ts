import type { ConnectionState } from "../core/state/connection";
import type { DeviceCardEntry } from "../discovery/device-memory";

/** Which model a device is, as far as that can be told before it is open. */
export interface DeviceIdentity {
  /** Empty for anything but the configuration interface of a mechanical keyboard. */
  mechanicalModelForConfigDevice(device: HIDDevice): string;
  isStudioConfigDevice(device: HIDDevice): boolean;
  studioConfigDeviceMatchesModel(device: HIDDevice, modelKey: string): boolean;
  pickConfigDevice(devices: readonly HIDDevice[], preferredModel?: string): HIDDevice | null;
  hidDeviceMatchesEntry(device: HIDDevice, entry: DeviceCardEntry): boolean;

  /** The open keyboard's firmware, when it is one of the two that decide where a 61-size board has its keys. */
  connectedFirmwareAddressModel(data?: ConnectionState["deviceData"]): string;
  /** Goes over to the model that the open keyboard turned out to be. Whether that changed the model. */
  applyDetectedDeviceLayout(
    device: HIDDevice,
    data: ConnectionState["deviceData"],
    source: string,
  ): Promise<boolean>;

  /** Without a device: the open keyboard. */
  deviceDisplayName(device?: HIDDevice | null): string;
  layoutDisplayName(modelKey?: string): string;
  /** For the log: each name once. */
  describeDevices(devices: readonly HIDDevice[]): string;
}
