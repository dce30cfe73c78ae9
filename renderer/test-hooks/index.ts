/*
 * Joins the hooks of all scenario groups into one object for a program that drives the page. Each
 * factory gets the same context, so the groups act on one shared page state, and a scenario can
 * see what an earlier one left there. The joined object is then passed through a list of names
 * that fixes which hooks are handed out and in what order.
 */
import { pick } from "../core/stored";
import type { TestHooksContext } from "../studio/wiring/test-hooks";
import { accountHooks } from "./account";
import { cloudSyncHooks } from "./cloud-sync";
import { controllerModeHooks } from "./controller-mode";
import { firmwareHooks } from "./firmware";
import { gameLockHooks } from "./game-lock";
import { heldProfileHooks } from "./held-profile";
import { lightingHooks } from "./lighting";
import { modelProfileHooks } from "./model-profiles";
import { panelHooks } from "./panels";
import { profileFieldHooks } from "./profile-fields";
import { profileListHooks } from "./profile-list";
import { routeHooks } from "./route";
import { triggerHooks } from "./triggers";

/**
 * Creates the functions with which a program can test the page without a keyboard or an account. Each
 * scenario runs the page's own functions with its own keyboards and accounts, and returns the result. Await
 * one before you start the next.
 */
export function createTestHooks(context: TestHooksContext) {
  // The factories run here, once each, and several take members out of context at this point.
  // Those members must therefore be ready before the call, and replacing one on context later
  // doesn't reach the hooks that already hold it. If two groups used the same name, the later
  // spread would silently win, so names must be unique across groups.
  const hooks = {
    ...pick(context, "setLayout"),
    ...controllerModeHooks(context),
    ...firmwareHooks(context),
    ...panelHooks(context),
    ...gameLockHooks(context),
    ...triggerHooks(context),
    ...lightingHooks(context),
    ...heldProfileHooks(context),
    ...modelProfileHooks(context),
    ...profileFieldHooks(context),
    ...profileListHooks(context),
    ...accountHooks(context),
    ...cloudSyncHooks(context),
    ...routeHooks(context),
  };
  // The compiler names any hook that is missing in this list.
  const inOrder: typeof hooks = pick(
    hooks,
    "setLayout",
    "showGamepadOverlay",
    "seedFirmwareUpdateButtonFlow",
    "closeFirmwareUpdateTestHandle",
    "firmwareUpdateTestHandleState",
    "seedSocdUi",
    "advancedRemapUi",
    "gameLockUi",
    "verifyGameLockRoundTrip",
    "verifyGameLockWrite",
    "setMode",
    "snapshot",
    "presets",
    "profile",
    "applyProfile",
    "profileStore",
    "verifyFnDisconnectPersistence",
    "verifyHeadsetReturnKeepsKeyboardProfile",
    "switchProfileLayout",
    "legacyNeedsDeviceSeed",
    "showProfileSwitch",
    "hideProfileSwitch",
    "setProfileCloudState",
    "setProfileCloudSyncing",
    "moveDefaultProfileLast",
    "verifyThreeModeTriggerEditing",
    "verifySparseProfileTriggerSync",
    "verifyCloudSyncRoundTrip",
    "verifyPartialTriggerWriteEscalates",
    "verifyOfflineEditKeepsDeviceSeed",
    "verifyDefaultProfileIsolation",
    "verifyPerKeyLayerPolicy",
    "verifyCustomLightingMode",
    "verifyLightingIntentSurvivesSync",
    "verifyHardwareProfileSkip",
    "verifyProfileFieldIsolation",
    "verifyProfileLightingRetry",
    "showFactoryResetConfirm",
    "showDeleteProfileConfirm",
    "selectKeyByCode",
    "setProfileAvatar",
    "setAccountAvatar",
    "replayAuthSession",
    "persistProfileStore",
    "cloudSyncScheduled",
    "refreshAvatarUrls",
    "renameProfile",
    "deleteProfile",
    "setProfileCloudUpdatedAt",
    "cancelScheduledCloudSync",
    "setProfileAuthClient",
    "mapSelectedTo",
    "resetSelectedKey",
    "setRouteState",
  );
  // Callers get the listed object, not hooks itself. A new hook therefore needs two changes: the
  // function in its group's factory and its name in the list above.
  return inOrder;
}
