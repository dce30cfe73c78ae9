import type { FirmwareContext } from "./context";

export interface FirmwareOverlay {
  renderFirmwareOverlay(): void;
  /** What the dialog's buttons do depends on how far the update is. */
  handleFirmwarePrimaryAction(): Promise<void>;
  handleFirmwareSecondaryAction(): Promise<void>;
}

export function createFirmwareOverlay(_context: FirmwareContext): FirmwareOverlay {
  throw new Error("Not written yet.");
}
