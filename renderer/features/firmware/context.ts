/*
 * Sets how much of the program the firmware update code can reach. `FirmwareContext` is the object
 * that the feature's functions receive: a narrowed view of the state and of the page's functions,
 * plus the page's elements and the firmware manifest. Its `parts` member joins the functions of
 * the feature's own modules, so that one module can call another through the context. There is
 * nothing to run here: the imports are type-only and vanish when compiled, so modules that import
 * each other's types cause no loading cycle.
 */
import type { GamepadController, ProfileController } from "../../core/controllers";
import type { StudioDom } from "../../core/dom";
import type { PageFunctions } from "../../core/page";
import type { StudioState } from "../../core/state";
import type { FirmwareManifest } from "../../devices/he-keyboard/firmware-manifest";
import type { FirmwareAppReturn } from "./app-return";
import type { FirmwareBoard } from "./board";
import type { FirmwareBootloader } from "./bootloader";
import type { FirmwareCompletion } from "./completion";
import type { FirmwareDialogs } from "./dialogs";
import type { FirmwareIdentities } from "./identity";
import type { FirmwareKeyboards } from "./keyboards";
import type { FirmwareOnBoardRestore } from "./on-board-restore";
import type { FirmwareOverlay } from "./overlay";
import type { FirmwarePanel } from "./panel";
import type { FirmwarePreparation } from "./preparation";
import type { FirmwareProfileRestore } from "./profile-restore";
import type { FirmwareRestart } from "./restart";
import type { FirmwareResume } from "./resume";
import type { FirmwareRetries } from "./retries";
import type { FirmwareRuntime } from "./runtime";

/** The parts of the page that firmware updates use. */
export interface FirmwareContext {
  /**
   * Using a state field that isn't in this list is a compile error, so a new need has to be added
   * here first. `readonly` fixes only the reference: `dialogs.ts` still writes
   * `firmwareUpdate.bootloaderDevice` through it.
   */
  readonly state: Pick<
    StudioState,
    | "activeProfileId"
    | "advancedKeys"
    | "cleanupModeActive"
    | "cleanupModeBackupOf"
    | "cleanupModeBusy"
    | "cleanupModeIsElsewhere"
    | "connected"
    | "customLightLayer"
    | "connectedPhysicalLayout"
    | "deviceData"
    | "deviceInfo"
    | "firmwareProtocolIdentity"
    | "firmwareUpdate"
    | "fixedGroups"
    | "gamepadBusy"
    | "gamepadMode"
    | "keyMaps"
    | "layout"
    | "layoutName"
    | "lighting"
    | "macros"
    | "manager"
    | "profileBusy"
    | "rawLayouts"
  >;
  readonly dom: StudioDom;
  readonly page: FirmwarePage;
  readonly manifest: FirmwareManifest;
  /** Returns true if a keyboard's page is on screen, not the gate or another device. */
  isKeyboardPageOpen(): boolean;
  /** Returns true if the device couldn't be opened because Linux needs a set-up first. */
  needsLinuxSetup(error: unknown): boolean;
  /** The functions of all parts of the controller. Each part calls the others through this. */
  readonly parts: FirmwareParts;
}

/**
 * Makes an object type with one group of page functions, cut down to the named members.
 * `Room<"rail", "button">` becomes `{ readonly rail: Pick<PageFunctions["rail"], "button"> }`. As
 * `Member` has to be a key of that group, renaming a listed function in `PageFunctions` stops the
 * build here.
 */
type Room<Name extends keyof PageFunctions, Member extends keyof PageFunctions[Name]> = {
  readonly [name in Name]: Pick<PageFunctions[Name], Member>;
};

/**
 * The intersection merges the groups into one object, so that a call reads
 * `page.gate.setGateState(...)`. A function missing from these lists can't be called through
 * `page`, even if the page has it.
 */
export type FirmwarePage = Room<
  "core",
  "hasDevice" | "log" | "makeSdkLayout" | "sdkExports" | "syncSdkDeviceIdentity" | "writeHardware"
> &
  Room<
    "connection",
    | "acquireHidTabLock"
    | "autoConnectApprovedDevice"
    | "connectDevice"
    | "disconnectCurrentKeyboard"
    | "handleHeKeyboardDisconnect"
    | "keyboardConnectionsSettled"
    | "releaseHidTabLock"
  > &
  Room<
    "identity",
    "describeDevices" | "isStudioConfigDevice" | "layoutDisplayName" | "studioConfigDeviceMatchesModel"
  > &
  Room<
    "readIn",
    | "changesChecked"
    | "hydrateFromDevice"
    | "readDevice"
    | "readSettings"
    | "setLayout"
    | "settingsAreMixed"
    | "whileSettingsAreMixed"
  > &
  Room<
    "gate",
    | "setGateState"
    | "settleFirmwareHidChooserBeacon"
    | "showFirmwareHidChooserBeacon"
    | "updateConnectionStatus"
  > &
  Room<"keymap", "bindKeysVerified" | "coveredAction" | "inDeviceTurn" | "inKeyMapTurn" | "reloadKeyMap"> &
  Room<"advanced", "readAdvancedKeys" | "readMacros"> &
  Room<"lighting", "customLightingMapFromData" | "customLightingPayloadFromState" | "sdkLightPayload"> &
  Room<"live", "clearLiveDepths" | "stopLiveTriggerTest" | "syncLiveTriggerTest"> &
  Room<"linuxSetup", "closeLinuxSetup" | "openLinuxSetup"> &
  Room<
    "modes",
    | "applyLocalFirmwareValidationLayout"
    | "localFirmwareValidationIsEnabled"
    | "localFirmwareValidationTarget"
  > &
  Room<"navigation", "familySwitchSettled" | "setTab" | "syncAppRoute"> &
  Room<"workspaces", "openHeKeyboardWorkspace" | "showStudioWorkspace"> &
  Room<"rail", "button"> &
  Room<"selects", "refresh"> & {
    /**
     * This group can be absent, so callers have to check for it first.
     */
    readonly gamepad?: Pick<
      GamepadController,
      | "activeGamepadTransition"
      | "gamepadModeFromDevice"
      | "gamepadModeLabel"
      | "setGamepadMode"
      | "setGamepadOverlayPhase"
      | "supportsGamepad"
    >;
    /**
     * Can be absent too. The profile download in `controls.ts` uses `?.` for this reason, and its
     * click then does nothing.
     */
    readonly profiles?: FirmwareProfiles;
  };

/**
 * The signatures come from `ProfileController`, so a change there reaches the firmware code
 * without an edit here.
 */
export type FirmwareProfiles = Pick<
  ProfileController,
  | "activateProfileForLayout"
  | "currentProfile"
  | "downloadFirmwareProfileBackup"
  | "persistProfiles"
  | "reconcileActiveProfileAfterHydration"
  | "resetDefaultProfileAfterFirmware"
  | "saveActiveProfile"
  | "snapshotProfileState"
  | "waitForLastEdits"
  | "writeProfileKeyMapSnapshot"
  | "writeProfileLightingSnapshot"
  | "writeProfilePollRateSnapshot"
  | "writeProfileTriggerSnapshot"
  | "writeProfileWinLockSnapshot"
>;

/**
 * The modules' functions share one flat set of names. Two modules that declare the same name with
 * incompatible types fail to compile, but identical declarations merge without a warning, so a new
 * function needs a name that no other module uses.
 */
export interface FirmwareParts
  extends FirmwareRuntime,
    FirmwareIdentities,
    FirmwarePanel,
    FirmwareBoard,
    FirmwareDialogs,
    FirmwarePreparation,
    FirmwareRestart,
    FirmwareKeyboards,
    FirmwareBootloader,
    FirmwareOverlay,
    FirmwareAppReturn,
    FirmwareCompletion,
    FirmwareProfileRestore,
    FirmwareRetries,
    FirmwareOnBoardRestore,
    FirmwareResume {}
