/*
 * Builds the one object through which a program drives the page. Groups of hooks are created from
 * the same context, merged, and then reduced to a fixed list of names. A new hook thus needs two
 * steps: its group must return it, and the list at the end must name it.
 */
import type { TestHooksContext } from "./studio/wiring/test-hooks";
import { accountHooks } from "./test-hooks/account";
import { cloudSyncHooks } from "./test-hooks/cloud-sync";
import { controllerModeHooks } from "./test-hooks/controller-mode";
import { firmwareHooks } from "./test-hooks/firmware";
import { gameLockHooks } from "./test-hooks/game-lock";
import { heldProfileHooks } from "./test-hooks/held-profile";
import { lightingHooks } from "./test-hooks/lighting";
import { panelHooks } from "./test-hooks/panels";
import { pick } from "./test-hooks/pick";
import { profileListHooks } from "./test-hooks/profile-list";
import { routeHooks } from "./test-hooks/route";
import { triggerHooks } from "./test-hooks/triggers";

/**
 * What a program that drives the page can do in it without a keyboard and without an account. Scenarios run the page's
 * own functions on keyboards and accounts of their own, and tell what came of it; await one before the next.
 */
export function createTestHooks(context: TestHooksContext) {
  // Later groups replace members of the same name from earlier ones, so names must be unique
  // across groups unless that is intended. Spreading also reads a getter once, here, and keeps its
  // value: a hook that reports changing state has to be a function. setLayout comes straight from
  // the context, not from a group.
  const hooks = {
    ...pick(context, "setLayout"),
    ...controllerModeHooks(context),
    ...firmwareHooks(context),
    ...panelHooks(context),
    ...gameLockHooks(context),
    ...triggerHooks(context),
    ...lightingHooks(context),
    ...heldProfileHooks(context),
    ...profileListHooks(context),
    ...accountHooks(context),
    ...cloudSyncHooks(context),
    ...routeHooks(context),
  };
  // The list decides what callers can reach and gives the result its type. A member that groups
  // return for other uses stays inside unless it is named here.
  return pick(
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
    "verifyPerKeyLayerPolicy",
    "verifyCustomLightingMode",
    "verifyLightingIntentSurvivesSync",
    "verifyHardwareProfileSkip",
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
}
