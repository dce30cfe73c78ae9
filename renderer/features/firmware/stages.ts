import type { FirmwareStage } from "../../studio/core/state/firmware";

/** What the keyboard has to run for an update to go on. From "awaiting-app" on it has the whole image. */
export const STAGES: Readonly<Record<FirmwareStage, "bootloader" | "app">> = {
  prepared: "bootloader",
  "awaiting-bootloader": "bootloader",
  flashing: "bootloader",
  "transfer-error": "bootloader",
  "awaiting-app": "app",
  finalizing: "app",
  restoring: "app",
  "restore-error": "app",
  controller: "app",
  "controller-error": "app",
  "verify-error": "app",
};
