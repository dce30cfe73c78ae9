import type { FirmwareSession } from "../../studio/core/state/firmware";
import type { FirmwareContext } from "./context";

export interface FirmwareRestart {
  beginNormalFirmwareUpdate(): Promise<void>;
  startPreparedFirmwareUpdate(session: FirmwareSession): Promise<void>;
  showFirmwareBootloaderEntryError(error: unknown): Promise<void>;
  retryFirmwareBootloaderEntry(): Promise<boolean>;
  handshakeFirmwareAppWithRetry(device: HIDDevice): Promise<void>;
}

export function createFirmwareRestart(_context: FirmwareContext): FirmwareRestart {
  throw new Error("Not written yet.");
}
