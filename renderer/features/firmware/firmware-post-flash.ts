import type { GamepadMode } from "../../studio/core/state/gamepad";

export interface PostFlashPlan {
  readonly policy: "factory-safe-v1";
  readonly importHardwareProfile: false;
  readonly restoreLocalProfile: boolean;
  readonly restoreFields: readonly string[];
  readonly keepBackupForManualRecovery: boolean;
  readonly gamepadMode: GamepadMode;
  readonly modelChanged: boolean;
  readonly useStandardGamepadPreset: boolean;
}
