import type { FirmwareContext } from "./context";

export interface FirmwareBootloader {
  approvedFirmwareBootloaders(): Promise<HIDDevice[]>;
  approvedFirmwareApps(): Promise<HIDDevice[]>;
  scheduleFirmwareBootloaderReconnect(): void;
  /** Without `auto` the person may choose the device. True when the image was sent. */
  connectFirmwareBootloader(auto?: boolean): Promise<boolean>;
}

export function createFirmwareBootloader(_context: FirmwareContext): FirmwareBootloader {
  throw new Error("Not written yet.");
}
