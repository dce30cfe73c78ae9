/*
 * Defines the one object that the profile code receives: a narrowed view of the page's state, its
 * DOM, some of the page's function groups, and the functions of the profile parts themselves.
 * Creators such as `createProfileDefaults` take it and reach their siblings through `profiles`
 * instead of importing them, so two parts can call each other without an import cycle. Its imports
 * are types, so it adds nothing at run time.
 */
import type { StudioDom } from "../../core/dom";
import type { PageFunctions } from "../../core/page";
import type { StudioState } from "../../core/state";
import type { HeSettingsState } from "../../core/state/he-settings";
import type { Account } from "./account";
import type { ProfileActivation } from "./activation";
import type { CloudSync } from "./cloud";
import type { ProfileDefaults } from "./defaults";
import type { FactoryReset } from "./factory-reset";
import type { ProfileFiles } from "./files";
import type { ProfileHardware } from "./hardware";
import type { ProfileLists } from "./lists";
import type { ProfileWork } from "./profile-work";
import type { ProfileRecords } from "./records";
import type { ProfileSnapshots } from "./snapshot";
import type { ProfileStaging } from "./staging";
import type { StorageNotice } from "./storage-notice";
import type { ProfileStore } from "./store";
import type { StoreMerge } from "./store-merge";
import type { ProfileSwitching } from "./switching";

/**
 * The parts of the page that the profiles use, and the functions of all their parts. Look functions up only
 * when you call them.
 */
export interface ProfileContext {
  /**
   * The narrowing exists only in the types. Profile code that needs another member of
   * `StudioState` doesn't compile until its name is added here.
   */
  readonly state: HeSettingsState &
    Pick<
      StudioState,
      | "activeProfileId"
      | "activeProfileIds"
      | "activeTab"
      | "auth"
      | "cleanupModeActive"
      | "cleanupModeBusy"
      | "cleanupModeBackupOf"
      | "cleanupModeIsElsewhere"
      | "connected"
      | "deviceInfo"
      | "deviceLibrary"
      | "firmwareUpdate"
      | "fixedFnIndexes"
      | "fixedGroups"
      | "gamepadMode"
      | "gamepadPresets"
      | "hardwareProfile"
      | "keyboardRecords"
      | "keyboardView"
      | "layer"
      | "layout"
      | "layoutName"
      | "manager"
      | "otherLayerColors"
      | "profileApplyingId"
      | "profileBusy"
      | "profileKeyMaps"
      | "profiles"
      | "rawLayouts"
      | "riloLegendsVisible"
      | "riloSkin"
      | "settingsAfterRefusal"
      | "shownProfileIds"
    >;
  readonly dom: StudioDom;
  /**
   * Some groups can be missing, such as `mouse`, `headset` and `gamepad`, so callers test them or
   * use `?.`, while `core` is called directly.
   */
  readonly page: Pick<
    PageFunctions,
    | "advanced"
    | "connection"
    | "core"
    | "firmware"
    | "gameLock"
    | "gamepad"
    | "headset"
    | "heWorkspace"
    | "hub"
    | "identity"
    | "keymap"
    | "lighting"
    | "live"
    | "mechanical"
    | "mouse"
    | "navigation"
    | "performance"
    | "ranges"
    | "readIn"
    | "selection"
    | "sidePanel"
    | "socd"
    | "trigger"
    | "view"
  >;
  readonly profiles: ProfileParts;
}

/**
 * Merges the parts into one flat set of names. A name that two parts declare with different types
 * doesn't compile, but with identical types it passes unnoticed, so keep the names distinct.
 */
export interface ProfileParts
  extends ProfileRecords,
    ProfileDefaults,
    ProfileStore,
    StoreMerge,
    StorageNotice,
    ProfileSnapshots,
    ProfileStaging,
    ProfileActivation,
    ProfileWork,
    ProfileSwitching,
    ProfileFiles,
    ProfileHardware,
    FactoryReset,
    ProfileLists,
    CloudSync,
    Account {}
