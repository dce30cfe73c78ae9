import type { StudioState } from "../../core/state";
import type { FirmwareSession } from "../../core/state/firmware";
import { errorMessage } from "../../core/texts";
import { FirmwareProtocolError } from "../../devices/he-keyboard/firmware-error";
import {
  compareFirmwareVersions,
  type FirmwareTarget,
  normalizeFirmwareModel,
} from "../../devices/he-keyboard/firmware-manifest";
import { queryFirmwareProductInfo } from "../../devices/he-keyboard/firmware-updater";
import { isHeSdkManager } from "../../devices/he-keyboard/sdk-types";
import type { FirmwareContext } from "./context";
import {
  FIRMWARE_POST_FLASH_POLICY,
  firmwareControllerAction,
  firmwarePostFlashPlan,
} from "./firmware-post-flash";
import { outcomeText } from "./outcome";

export interface VerifiedIdentity {
  readonly target: FirmwareTarget;
  readonly model: string;
  readonly version: string;
}

export interface Completion {
  /** An update was verified, and still has to be finished. */
  readonly pending: boolean;
}

export interface CompletionResult {
  /** The update has ended, or will end when the USB mode changes. */
  readonly completed: boolean;
  readonly gamepadTransitionStarted: boolean;
}

/** Finishes an update, from the moment the keyboard reconnects with its new firmware. */
export interface FirmwareCompletion {
  /** Returns a saved update that this page doesn't know yet. Never throws. */
  unknownFirmwareSession(): Promise<FirmwareSession | null>;
  /**
   * Throws if the connected keyboard doesn't run the session's image. Callers that have already called
   * `unknownFirmwareSession` pass its result as `unknown`.
   */
  prepareFirmwareCompletionAfterAppConnect(unknown?: Promise<FirmwareSession | null>): Promise<Completion>;
  /** Finishes the update after the keyboard was read in full. Returns false if no update is pending. */
  completeFirmwareUpdateAfterHydration(completion: Completion): Promise<false | CompletionResult>;
  /** Throws if the keyboard doesn't run the session's firmware. */
  validateFirmwareAfterReconnect(
    data: StudioState["deviceData"],
    session: Pick<FirmwareSession, "targetId" | "targetVersion">,
  ): VerifiedIdentity;
  /** Shows the model that the image is for, and returns its key. */
  applyVerifiedFirmwareSessionLayout(
    session: Pick<FirmwareSession, "targetId">,
    source?: string,
  ): Promise<string>;
  /** Returns false if there is no update to finish. */
  finalizeFirmwareUpdateAfterController(): Promise<boolean>;
  markFirmwareControllerSetupError(reason: string): Promise<void>;
}

const STOPPED: CompletionResult = { completed: false, gamepadTransitionStarted: false };
const LONGEST_DIAGNOSTIC = 180;
const NO_ANSWER = "The keyboard didn't answer. Unplug it, then plug it in again.";
const WRONG_KEYBOARD =
  "If this isn't the keyboard that was updated, unplug it and plug in the right one. If it is, press Choose recovery model to install the firmware again.";

export function createFirmwareCompletion(context: FirmwareContext): FirmwareCompletion {
  const { state, page, manifest, parts } = context;

  async function unknownFirmwareSession(): Promise<FirmwareSession | null> {
    const { session, phase } = state.firmwareUpdate;
    if (session || phase === "factory-settings-reset") return null;
    try {
      return await parts.savedFirmwareSession();
    } catch (error) {
      page.core.log("Firmware recovery storage unavailable", errorMessage(error));
      return null;
    }
  }

  async function readProtocolIdentity(device: HIDDevice, targetBModel: string): Promise<void> {
    await parts.handshakeFirmwareAppWithRetry(device);
    const info = await queryFirmwareProductInfo(device);
    state.firmwareProtocolIdentity = parts.firmwareProtocolIdentityFromProductInfo(info);
    const [expected, received] = [targetBModel, info.bModel].map(normalizeFirmwareModel);
    if (expected && expected !== received) {
      throw new Error(
        `Post-flash APP identity verification failed: expected ${expected}, received ${received || "unknown"}. ${WRONG_KEYBOARD}`,
      );
    }
  }

  /** Opens the keyboard's page, because the gate or another device's page may be behind the dialog. */
  async function openStudio(message: string): Promise<void> {
    if (!page.core.hasDevice()) return;
    await page.navigation.familySwitchSettled();
    await page.workspaces.showStudioWorkspace(message);
  }

  /** Restores the rest of the profile, as after every connection. From then on, its changes are saved. */
  async function bringProfileTogether({ settingsRestored }: FirmwareSession): Promise<void> {
    const { profiles } = page;
    if (!profiles) return;
    const profile = await profiles.activateProfileForLayout(state.layoutName, { apply: false });
    // Other connections keep the keyboard's own polling rate, but the update has reset it. The profile may contain
    // another keyboard's rate by now, so use it only if the session has none.
    if (!settingsRestored) {
      await profiles
        .writeProfilePollRateSnapshot(profile.data)
        .catch((error) => page.core.log("Polling rate not restored", errorMessage(error)));
    }
    await profiles.reconcileActiveProfileAfterHydration(profile);
  }

  async function setUpController(session: FirmwareSession): Promise<CompletionResult> {
    await bringProfileTogether(session);
    // If the cable was pulled, here or below, the update continues when the keyboard is back.
    if (!page.core.hasDevice()) return STOPPED;
    const { gamepad } = page;
    const plan = firmwarePostFlashPlan(session);
    const action = firmwareControllerAction({
      desiredMode: plan.gamepadMode,
      currentMode: gamepad?.gamepadModeFromDevice() || "disabled",
      supportsGamepad: gamepad?.supportsGamepad() ?? false,
    });
    if (action.capabilityMissing) {
      await markFirmwareControllerSetupError("The installed firmware did not report Gamepad capability.");
      return STOPPED;
    }
    state.gamepadMode = action.currentMode;
    await parts.updateFirmwareSession({ stage: "controller", lastError: "" });
    if (!gamepad || !action.shouldRunControllerSetup) {
      return { completed: await finalizeFirmwareUpdateAfterController(), gamepadTransitionStarted: false };
    }

    const { target, version } = parts.validateFirmwareAfterReconnect(state.deviceData, session);
    const mode = gamepad.gamepadModeLabel(action.desiredMode);
    parts.setFirmwareRuntime({ phase: "", busy: false, progress: 100, message: "", error: "" });
    page.core.log("Firmware verified", `${target.displayName} ${version} · rebuilding ${mode} state`);
    await openStudio("Firmware updated · verifying controller mode");
    const isSet = await gamepad.setGamepadMode(action.desiredMode, {
      forceModeCommand: action.requiresModeInitialization,
      forcePreset: action.requiresPresetVerification,
      persist: false,
      standard: plan.useStandardGamepadPreset,
    });
    if (!isSet && !(await parts.connectedFirmwareAppDevice())) {
      gamepad.setGamepadOverlayPhase("");
      return STOPPED;
    }
    if (!isSet) {
      await markFirmwareControllerSetupError(
        "The firmware is installed, but controller mode or its preset could not be verified.",
      );
      return STOPPED;
    }
    const transition = gamepad.activeGamepadTransition();
    if (!transition) {
      return { completed: await finalizeFirmwareUpdateAfterController(), gamepadTransitionStarted: false };
    }
    transition.firmwareFinalize = true;
    return { completed: true, gamepadTransitionStarted: true };
  }

  function validateFirmwareAfterReconnect(
    data: StudioState["deviceData"],
    { targetId, targetVersion }: Pick<FirmwareSession, "targetId" | "targetVersion">,
  ): VerifiedIdentity {
    const target = manifest.firmwareTargetById(targetId);
    if (!target) throw new Error("Saved firmware target is unsupported.");
    const model = parts.firmwareAppModel(data);
    const version = parts.installedFirmwareVersion(data);
    const mismatch = (what: string, expected: string, received: string) =>
      new Error(
        `Firmware ${what} verification failed: expected ${expected}, received ${received || "unknown"}. ${received ? WRONG_KEYBOARD : NO_ANSWER}`,
      );
    if (model !== normalizeFirmwareModel(target.bModel)) throw mismatch("model", target.bModel, model);
    // Studio may have received a newer image since.
    if (compareFirmwareVersions(version, targetVersion) !== 0) {
      throw mismatch("version", targetVersion, version);
    }
    return { target, model, version };
  }

  async function applyVerifiedFirmwareSessionLayout(
    { targetId }: Pick<FirmwareSession, "targetId">,
    source = "Firmware session",
  ): Promise<string> {
    const layout = manifest.firmwareTargetById(targetId)?.layout ?? "";
    if (!state.rawLayouts.has(layout)) {
      throw new Error("The verified firmware session does not have a supported keyboard layout.");
    }
    if (layout !== state.layoutName) {
      await page.readIn.setLayout(layout);
      // Otherwise, saving would overwrite the model's profile with the empty page.
      await page.profiles?.activateProfileForLayout(layout);
    }
    page.core.log("Physical layout confirmed", `${source}: ${page.identity.layoutDisplayName(layout)}`);
    return layout;
  }

  async function completeFirmwareUpdateAfterHydration({
    pending,
  }: Completion): Promise<false | CompletionResult> {
    const { session } = state.firmwareUpdate;
    if (!pending || !session) return false;
    parts.validateFirmwareAfterReconnect(state.deviceData, session);
    const { error } = await parts.restorePortableProfileAfterFirmware(session);
    if (error) {
      await openStudio("Firmware installed · saved profile needs attention");
      return STOPPED;
    }
    await parts.restoreOnBoardActionsAfterFirmware(state.firmwareUpdate.session ?? session);
    if (!page.core.hasDevice()) return STOPPED;
    return setUpController(state.firmwareUpdate.session ?? session);
  }

  async function finalizeFirmwareUpdateAfterController(): Promise<boolean> {
    const { session } = state.firmwareUpdate;
    if (!session) return false;
    const { target, version } = parts.validateFirmwareAfterReconnect(state.deviceData, session);
    await parts.clearFirmwareSession();
    // This profile has the controls that were set up. If the user has chosen another profile since, that has its own.
    const { localProfileId } = session;
    if (!localProfileId || localProfileId === state.activeProfileId) page.profiles?.saveActiveProfile();
    const outcome = session.settingsRestored ? " · profile restored" : "";
    parts.showFirmwareOutcome(
      outcomeText(version, session),
      `${target.displayName} ${version} installed and verified${outcome}.`,
    );
    return true;
  }

  async function markFirmwareControllerSetupError(reason: string): Promise<void> {
    const failure = reason || "The active controller preset did not pass firmware read-back.";
    try {
      await parts.updateFirmwareSession({ stage: "controller-error", lastError: failure });
    } catch (error) {
      // The dialog shows the outcome anyway.
      page.core.log("Firmware session not saved", errorMessage(error));
    }
    page.gamepad?.setGamepadOverlayPhase("");
    await openStudio("Firmware installed · controller setup needs attention");
    parts.setFirmwareRuntime({
      phase: "controller-error",
      busy: false,
      progress: 100,
      message: "",
      error: failure,
      diagnostic: failure.slice(0, LONGEST_DIAGNOSTIC),
    });
    page.core.log("Firmware controller setup stopped", failure);
  }

  return {
    unknownFirmwareSession,
    validateFirmwareAfterReconnect,
    applyVerifiedFirmwareSessionLayout,
    completeFirmwareUpdateAfterHydration,
    finalizeFirmwareUpdateAfterController,
    markFirmwareControllerSetupError,

    async prepareFirmwareCompletionAfterAppConnect(unknown = unknownFirmwareSession()) {
      const saved = await unknown;
      const session = state.firmwareUpdate.session ?? saved;
      if (!session || !parts.firmwareStageNeedsApp(session.stage)) return { pending: false };
      state.firmwareUpdate.session = session;
      // The update's dialog is closed, and the user has connected another keyboard.
      if (!parts.firmwareUpdateClaims(state.manager?.hidDevice)) return { pending: false };
      void parts.acquireFirmwareWakeLock();
      parts.setFirmwareRuntime({
        phase: "finalizing",
        busy: true,
        error: "",
        message: "Verifying the installed model and clean post-flash configuration…",
      });
      await parts.updateFirmwareSession({
        stage: "finalizing",
        postFlashPolicy: FIRMWARE_POST_FLASH_POLICY,
        lastError: "",
      });
      const device = parts.activeFirmwareAppDevice();
      if (!device) {
        throw new FirmwareProtocolError(
          "firmware-sdk-transport-unavailable",
          "The SDK firmware interface does not match the reconnected OV keyboard.",
        );
      }
      await readProtocolIdentity(device, session.targetBModel);
      state.deviceData = await readDeviceData(state.manager);
      validateFirmwareAfterReconnect(state.deviceData, session);
      await applyVerifiedFirmwareSessionLayout(session, "Installed firmware verification");
      return { pending: true };
    },
  };
}

/** Reads the device data, and asks a second time if the answer gets lost. */
export async function readDeviceData(manager: StudioState["manager"]): Promise<StudioState["deviceData"]> {
  if (!isHeSdkManager(manager)) throw new Error("Reconnect the updated keyboard.");
  return manager.initData().catch(() => manager.initData());
}
