import type { FirmwareIdentity } from "../../devices/he-keyboard/firmware-manifest";
import type { FirmwareContext } from "./context";

export interface FirmwarePanel {
  renderFirmwarePanel(): void;
  syncFirmwareRailNotification(identity?: FirmwareIdentity | null): void;
  hideFirmwareAvailableNotice(options?: { immediate?: boolean }): void;
  /** Until a newer version is there. */
  dismissFirmwareAvailableNotice(): void;
  openFirmwarePanelFromNotice(): void;
}

export function createFirmwarePanel(_context: FirmwareContext): FirmwarePanel {
  throw new Error("Not written yet.");
}
