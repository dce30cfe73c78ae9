import type { FirmwareSession } from "../../core/state/firmware";
import type { GamepadMode } from "../../devices/he-keyboard/controller-modes";
import { normalizeFirmwareModel } from "../../devices/he-keyboard/firmware-manifest";

/** New firmware starts with factory settings. A backup of the old firmware's memory is never written to it. */
export const FIRMWARE_POST_FLASH_POLICY = "factory-safe-v1";

/** The parts of a profile, in the order in which they are restored. */
export const FIRMWARE_PROFILE_RESTORE_FIELDS: readonly string[] = Object.freeze([
  "key mappings",
  "trigger tuning",
  "lighting",
  "polling rate",
  "Game Lock",
]);

/** The settings that the keyboard gets back. */
export interface PostFlashPlan {
  readonly restoreLocalProfile: boolean;
  readonly restoreFields: readonly string[];
  readonly gamepadMode: GamepadMode;
  /** The keyboard ran another board's firmware before, which has its keys in other places. */
  readonly useStandardGamepadPreset: boolean;
}

export interface ControllerAction {
  readonly desiredMode: GamepadMode;
  readonly currentMode: GamepadMode;
  readonly capabilityMissing: boolean;
  readonly requiresModeInitialization: boolean;
  readonly requiresPresetVerification: boolean;
  readonly shouldRunControllerSetup: boolean;
}

type PlannedFrom = Pick<
  FirmwareSession,
  | "selectedLayout"
  | "appModelBefore"
  | "appProtocolModelBefore"
  | "targetBModel"
  | "gamepadModeBefore"
  | "localProfileSnapshot"
>;

export function firmwarePostFlashPlan(session: PlannedFrom): PostFlashPlan {
  const { selectedLayout, localProfileSnapshot: settings } = session;
  const restoreLocalProfile = settings?.layout === selectedLayout;
  const before = normalizeFirmwareModel(session.appModelBefore || session.appProtocolModelBefore);
  return {
    restoreLocalProfile,
    restoreFields: restoreLocalProfile ? FIRMWARE_PROFILE_RESTORE_FIELDS : [],
    gamepadMode: gamepadMode(session.gamepadModeBefore || settings?.gamepadMode),
    useStandardGamepadPreset: before !== "" && before !== normalizeFirmwareModel(session.targetBModel),
  };
}

export function firmwareControllerAction(facts: {
  desiredMode: unknown;
  currentMode: unknown;
  supportsGamepad: boolean;
}): ControllerAction {
  const desiredMode = gamepadMode(facts.desiredMode);
  const currentMode = gamepadMode(facts.currentMode);
  // Also needed if the keyboard is in that mode already, because its new firmware has no preset.
  const isWanted = desiredMode !== "disabled";
  const capabilityMissing = isWanted && !facts.supportsGamepad;
  return {
    desiredMode,
    currentMode,
    capabilityMissing,
    requiresModeInitialization: isWanted,
    requiresPresetVerification: isWanted,
    shouldRunControllerSetup: !capabilityMissing && (isWanted || currentMode !== desiredMode),
  };
}

function gamepadMode(value: unknown): GamepadMode {
  return value === "xbox" || value === "classical" ? value : "disabled";
}
