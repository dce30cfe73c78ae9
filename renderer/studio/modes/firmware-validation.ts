import type { FirmwareTarget } from "../core/controllers";

/** A firmware image that the page's address names for a trial installation. */
export interface FirmwareValidation {
  localFirmwareValidationTarget(): FirmwareTarget | null;
  localFirmwareValidationIsEnabled(identity: { targetId?: string }): boolean;
  /** Shows the image's keyboard model; false when there is none. */
  applyLocalFirmwareValidationLayout(): Promise<boolean>;
  syncLocalFirmwareValidationTargetForLayout(modelKey: string): void;
}
