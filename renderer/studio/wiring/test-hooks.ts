/*
 * Gathers in one flat object what a test needs to drive and inspect a running studio page: its
 * state and DOM, chosen methods of its controllers, and helpers and constants from the profile and
 * keyboard modules. The state is passed on as it is, not copied, so the hooks and the page see
 * each other's changes. Controller methods are chosen by name through pick, while the few arrow
 * functions fill in the state or look up a controller at the moment of the call.
 */
import type { GamepadController } from "../../core/controllers";
import type { Studio } from "../../core/page";
import { pick } from "../../core/stored";
import { ADVANCED_REMAPS } from "../../devices/he-keyboard/advanced-remaps";
import { GAMEPAD_TARGET_SETS } from "../../devices/he-keyboard/controller-targets";
import { CUSTOM_LIGHT_MODE } from "../../devices/he-keyboard/light-effects";
import { CLOUD_PROFILES_TABLE } from "../../features/profiles/cloud/calls";
import { cloudRowForProfile } from "../../features/profiles/cloud/rows";
import type { ProfileParts } from "../../features/profiles/context";
import { DEFAULT_PROFILE_LIGHTING, DEFAULT_PROFILE_WIN_LOCK } from "../../features/profiles/he-profile";
import { cloneProfileValue, profileIsDefault } from "../../features/profiles/records";
import {
  cloudProfileKey,
  cloudSignatureDigest,
  profileCloudSignature,
  rememberCloudBaseline,
} from "../../features/profiles/signatures";
import { LOCAL_PROFILE_STORAGE_KEY } from "../../features/profiles/store";
import { keymapTargetKeys, lightingTargetKeys } from "../../he-workspace/keys/roles";
import { modelLayoutFiles, OV_CORDA_MODEL_KEY } from "../../registry";
import type { LayoutKey } from "../../registry/key-records";

/**
 * Derived from the returned object, so adding or renaming a hook there changes this type without a
 * second edit.
 */
export type TestHooksContext = ReturnType<typeof wireTestHooks>;

/** Returns the parts of the running page that the test hooks use. */
export function wireTestHooks({ state, dom, page }: Studio) {
  // The cast changes only the type and loads nothing. A gamepad controller comes with the first
  // model of the he-keyboard family, through ensureControllerForModel.
  const gamepad = page.gamepad as GamepadController;
  // Going through unknown switches off the comparison of the two types, so the compiler checks the
  // names picked below against ProfileParts and not against the declared type of page.profiles.
  const profiles = page.profiles as unknown as ProfileParts;
  // All hooks share one namespace. If two entries had the same name, the later one would silently
  // replace the earlier one.
  return {
    state,
    dom,

    ...pick(page.readIn, "setLayout"),
    ...pick(page.workspaces, "ensureControllerForModel", "openHeKeyboardWorkspace"),
    ...pick(page.navigation, "appRoutePath", "writeAppRoute", "syncAppRoute"),
    ...pick(page.gate, "updateConnectionStatus"),
    ...pick(page.identity, "deviceDisplayName", "layoutDisplayName"),
    ...pick(page.connection, "persistActiveKeyboardProfileBeforeDisconnect"),
    ...pick(page.heWorkspace, "renderKeyboard", "updateSelectionInfo"),
    ...pick(page.view, "setRiloSkin"),
    ...pick(page.trigger, "setTriggerModeDraft"),
    ...pick(page.advanced, "renderAdvancedRemapAvailability"),
    ...pick(page.keymap, "selectPendingKey", "applyKeyMapping"),
    ...pick(page.gameLock, "applyWinLock", "renderWinLockControls"),
    ...pick(page.socd, "renderSocdSummary"),
    ...pick(page.lighting, "renderLightingControls", "setActiveLightingState"),
    ...pick(
      gamepad,
      "setGamepadOverlayPhase",
      "setGamepadMode",
      "mappedGamepadEntries",
      "renderGamepadSurface",
      "restoreGamepadKeyDefault",
    ),
    ...pick(
      profiles,
      "activateProfileForLayout",
      "applyProfileSnapshot",
      "confirmDeleteProfile",
      "confirmFactoryReset",
      "defaultProfileRecord",
      "deleteLocalProfile",
      "firmwareDerivedFieldsRestored",
      "forgetCloudSync",
      "handleProfileAuthSession",
      "legacyDefaultProfileNeedsDeviceSeed",
      "persistProfiles",
      "profileIsCloudSynced",
      "refreshProfileAvatarUrls",
      "rememberVerifiedHardwareProfile",
      "renameLocalProfile",
      "renderAccountAvatars",
      "renderProfileAuthState",
      "renderProfileLists",
      "saveActiveProfile",
      "setProfileSwitchBusy",
      "showActiveProfile",
      "snapshotProfileState",
      "syncProfileToHardware",
      "synchronizeCloudProfiles",
      "verifiedHardwareSignatures",
      "writeProfileKeyAxisSnapshot",
      "writeProfileLightingSnapshot",
      "writeProfileTriggerSnapshot",
      "writeProfileWinLockSnapshot",
    ),
    // Looks up page.firmware on each call, so a controller that is set after the wiring is still
    // found. Without one, the call does nothing and returns undefined.
    renderFirmwarePanel: () => page.firmware?.renderFirmwarePanel(),

    // Fills in the live state, so a caller passes only the keys. Keys that are left out are handed
    // on as undefined.
    keymapTargetKeys: (keys?: LayoutKey[]) => keymapTargetKeys(state, keys),
    lightingTargetKeys: (keys?: LayoutKey[]) => lightingTargetKeys(state, keys),
    /** Returns what Apply would write to these keys. */
    triggerPayloadFor: (keys: readonly LayoutKey[]) =>
      keys.map(({ index }) => ({ index, ...page.trigger.stagedTriggerSettings(index) })),

    cloneProfileValue,
    cloudProfileKey,
    cloudRowForProfile,
    cloudSignatureDigest,
    profileCloudSignature,
    profileIsDefault,
    rememberCloudBaseline,

    ADVANCED_REMAPS,
    LAYOUT_FILES: modelLayoutFiles(),
    LOCAL_PROFILE_STORAGE_KEY,
    CLOUD_PROFILES_TABLE,
    CUSTOM_LIGHT_MODE,
    DEFAULT_PROFILE_LIGHTING,
    DEFAULT_PROFILE_WIN_LOCK,
    GAMEPAD_TARGET_SETS,
    OV_CORDA_MODEL_KEY,
  };
}
