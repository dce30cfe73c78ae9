/** A device as its card in the device library names it. */
export interface DeviceCardEntry {
  family: string;
  modelKey: string;
  /** Finish; empty when the card names none. */
  skin: string;
}

export interface DeviceMemory {
  /** Devices that were connected before, the latest first. */
  readConnectedDeviceMemory(): DeviceCardEntry[];
  /** `cards` are those of the connected devices. */
  rememberConnectedDeviceCards(cards: readonly HTMLElement[]): void;
}
