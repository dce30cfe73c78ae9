import type { FirmwareContext } from "./context";

export interface FirmwareResume {
  /** Goes on with an update that was interrupted. Never fails. */
  restorePendingFirmwareSession(): Promise<boolean>;
  downloadFirmwareBackup(): void;
}

export function createFirmwareResume(_context: FirmwareContext): FirmwareResume {
  throw new Error("Not written yet.");
}
