import type { FirmwareTarget, VerifiedImage } from "../../devices/he-keyboard/firmware-manifest";
import type { FirmwareSession } from "../../studio/core/state/firmware";
import type { FirmwareContext } from "./context";

export interface FirmwarePreparation {
  fetchVerifiedFirmware(target: FirmwareTarget): Promise<VerifiedImage>;
  /** Empty when an update may start now. */
  firmwarePreflightError(): string;
  prepareNormalFirmwareUpdate(): Promise<FirmwareSession>;
  prepareRecoveryFirmwareUpdate(): Promise<void>;
}

export function createFirmwarePreparation(_context: FirmwareContext): FirmwarePreparation {
  throw new Error("Not written yet.");
}
