import type { FirmwareSession } from "../../studio/core/state/firmware";
import type { FirmwareContext } from "./context";

export interface FirmwareDialogs {
  firmwareResumePhase(session: FirmwareSession): string;
  openFirmwareUpdateDialog(): Promise<boolean>;
  openFirmwareRecoveryDialog(): void;
  /** False when none of them is a bootloader. */
  openFirmwareRecoveryForSelectedBootloader(devices: readonly HIDDevice[]): boolean;
}

export function createFirmwareDialogs(_context: FirmwareContext): FirmwareDialogs {
  throw new Error("Not written yet.");
}
