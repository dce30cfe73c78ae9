import type { FirmwareIdentity } from "../../devices/he-keyboard/firmware-manifest";
import type { AdvancedKeySlot, KeyLayer, MacroStep } from "../../devices/he-keyboard/sdk-types";
import type { ProfileData } from "./profiles";

/**
 * Stages of a saved update, and what the keyboard has to run for it to continue. From "awaiting-app" on, the
 * keyboard has the whole image.
 */
export const FIRMWARE_STAGES = Object.freeze({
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
});

export type FirmwareStage = keyof typeof FIRMWARE_STAGES;

/** Steps of the update's dialog. */
export type FirmwarePhase =
  | "confirm"
  | "recovery-select"
  | "preparing"
  | "checking-availability"
  | "availability-error"
  | "switching"
  | "bootloader-entry-error"
  | "awaiting-bootloader"
  | "querying"
  | "flashing"
  | "rebooting"
  | "awaiting-app"
  | "finalizing"
  | "restoring"
  | "restore-error"
  | "factory-settings-reset"
  | "controller-error"
  | "error"
  | "done";

/** A combo, a macro or an advanced key, with everything that the keyboard reports for setting it up again. */
export interface OnBoardAction {
  /** Name for the user, such as "Macro S on Q" */
  name: string;
  /** The key that triggers it. If missing, no key does. */
  key?: { layer: KeyLayer; index: number };
  /** Usages that are pressed together. */
  combo?: number[];
  macro?: { steps: MacroStep[]; type: number; count: number };
  slot?: AdvancedKeySlot;
}

export interface KeyColorLayer {
  layer: 0 | 1;
  /** Colors by key index, without black ones. */
  colors: [index: number, color: string][];
}

/** Everything that is needed to finish an update after a crash, without the network. */
export interface FirmwareSession {
  id: string;
  schemaVersion: number;
  createdAt: number;
  updatedAt: number;
  mode: "update" | "recovery";
  stage: FirmwareStage;
  targetId: string;
  targetBModel: string;
  targetVersion: string;
  targetSha256: string;
  targetSize: number;
  selectedLayout: string;
  identityStatus: "exact" | "model-migration" | "manual-recovery";
  factoryValidation?: boolean;
  appModelBefore: string;
  versionBefore: string;
  productIdBefore: number;
  gamepadModeBefore?: string;
  firmwareBytes: ArrayBuffer;
  backupBlob: Blob | null;
  backupError?: string;
  localProfileId?: string;
  localProfileName?: string;
  localProfileSnapshot: ProfileData | null;
  onBoardActions?: OnBoardAction[];
  /** Colors of the keys on the keyboard's two layers. The active layer comes last. */
  keyColors?: KeyColorLayer[];
  /** Names of the actions that the new firmware lacks, once that is known. */
  lostActions?: string[];
  postFlashPolicy: string;
  restoreSettings: boolean;
  settingsRestored: boolean;
  restoredProfileFields: string[];
  lastError: string;
  appProtocolModelBefore?: string;
  bootloaderModel?: string;
  /** How often the keyboard had the whole image but returned to its bootloader. */
  failedStarts?: number;
}

/** The values for a new session. The store adds the rest. */
export type NewFirmwareSession = Omit<FirmwareSession, "id" | "schemaVersion" | "updatedAt">;

export interface FirmwareUpdateState {
  session: FirmwareSession | null;
  identity: FirmwareIdentity | null;
  mode: "" | "update" | "recovery";
  /** "" while the dialog is closed. */
  phase: FirmwarePhase | "";
  /** True while something runs that must not be interrupted. */
  busy: boolean;
  progress: number;
  packetIndex: number;
  totalPackets: number;
  attempt: number;
  maxAttempts: number;
  message: string;
  error: string;
  diagnostic: string;
  bootloaderModel: string;
  bootloaderDevice: HIDDevice | null;
  bootloaderConnecting: boolean;
  appConnecting: boolean;
  reconnectTimer: ReturnType<typeof setTimeout> | null;
  reconnectAttempts: number;
  validationMode: boolean;
  /**
   * Model that a recovery can restore macros, combos and advanced keys for, because an unfinished update has saved
   * them. "" for none, null if it isn't known yet.
   */
  restorableModel: string | null;
  profileDownloaded: boolean;
  noticeKey: string;
  noticeDismissedKey: string;
  noticeHideTimer: ReturnType<typeof setTimeout> | null;
}

export function firmwareUpdateState(): FirmwareUpdateState {
  return {
    session: null,
    identity: null,
    mode: "",
    phase: "",
    busy: false,
    progress: 0,
    packetIndex: 0,
    totalPackets: 0,
    attempt: 1,
    maxAttempts: 1,
    message: "",
    error: "",
    diagnostic: "",
    bootloaderModel: "",
    bootloaderDevice: null,
    bootloaderConnecting: false,
    appConnecting: false,
    reconnectTimer: null,
    reconnectAttempts: 0,
    validationMode: false,
    restorableModel: null,
    profileDownloaded: false,
    noticeKey: "",
    noticeDismissedKey: "",
    noticeHideTimer: null,
  };
}
