import type { FirmwareSession } from "../../studio/core/state/firmware";
import type { PostFlashPlan } from "./firmware-post-flash";

export interface RestoreResult {
  readonly restored: boolean;
  readonly fields: readonly string[];
  readonly error?: string;
}

import type { FirmwareContext } from "./context";

export interface FirmwareProfileRestore {
  restorePortableProfileAfterFirmware(session: FirmwareSession, plan?: PostFlashPlan): Promise<RestoreResult>;
  retryFirmwareProfileRestore(): Promise<void>;
  /** The person goes on with factory settings. */
  discardFirmwareProfileRestore(): Promise<boolean>;
}

export function createFirmwareProfileRestore(_context: FirmwareContext): FirmwareProfileRestore {
  throw new Error("Not written yet.");
}
