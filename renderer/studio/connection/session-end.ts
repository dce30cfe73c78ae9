import type { Studio } from "../../core/page";
import { emptyCalibrationState } from "../../core/state/he-settings";
import { unverifiedHardwareProfile } from "../../core/state/profiles";
import { errorMessage } from "../../core/texts";
import { isHeSdkManager } from "../../devices/he-keyboard/sdk-types";
import { pause } from "../../devices/hid/pause";
import type { KeyboardManager } from "../../devices/keyboard-manager";
import { keyboardModelsShareHardware, peripheralModel } from "../../registry";
import { refusesModel } from "./refuses-model";
import { forgetKeyboard } from "./session";

/** Longest wait for the latest changes of a keyboard that is left. A wireless one may be asleep. */
const LAST_CHANGES_MS = 1000;

export interface SessionEnd {
  handleHeKeyboardDisconnect(): void;
  /** Returns false if the page didn't hold the profile's settings, so that nothing was saved. */
  persistActiveKeyboardProfileBeforeDisconnect(): boolean;
  /** Returns why the keyboard can't be disconnected right now, or "" if it can. */
  keyboardSwitchBlockedReason(): string;
  /**
   * Ends Studio's session. The keyboard stays plugged in and keeps typing. Returns true if none is connected
   * now.
   */
  disconnectCurrentKeyboard(): Promise<boolean>;
  switchKeyboardTo(family: string, modelKey: string, skin?: string): Promise<boolean>;
}

/**
 * Handles the disconnect of a mechanical keyboard. Managers that were replaced in the meantime are ignored.
 */
export type MechanicalDisconnect = (manager: KeyboardManager, modelName: string) => void;

export function createSessionEnd(
  studio: Studio,
): SessionEnd & { handleMechanicalKeyboardDisconnect: MechanicalDisconnect } {
  const { state, page } = studio;

  function persistActiveKeyboardProfileBeforeDisconnect(): boolean {
    const { profiles } = page;
    const holdsProfile =
      state.connected &&
      state.deviceInfo !== null &&
      state.auth.localProfilesReady &&
      !state.profileBusy &&
      !state.profileApplyingId &&
      state.deviceLibrary.profileModelKey === state.layoutName &&
      state.shownProfileIds.keyboard !== "";
    if (!profiles || !holdsProfile) return false;
    // The page shows an edit before it is written, so this also saves what didn't reach the keyboard.
    const changed = profiles.saveActiveProfile({ persist: false });
    profiles.persistProfiles({ syncCloud: changed });
    return true;
  }

  function endHeSession(): void {
    persistActiveKeyboardProfileBeforeDisconnect();
    forgetKeyboard(studio);
    state.hardwareProfile = unverifiedHardwareProfile();
    state.calibration = emptyCalibrationState();
    page.gameLock.syncGameLockActivationPolling();
    page.firmware?.hideFirmwareAvailableNotice({ immediate: true });
    page.cleanup?.handleDisconnect();
    page.performance.renderCalibrationStatus();
    void page.live.stopLiveTriggerTest();
    page.live.clearLiveDepths();
    page.gate.updateConnectionStatus();
    page.view.syncKeyboardView();
    page.advanced.renderAdvancedRemapAvailability();
  }

  function endMechanicalSession(): void {
    persistActiveKeyboardProfileBeforeDisconnect();
    forgetKeyboard(studio);
    state.manager = null;
    page.mechanical?.detachManager();
    page.gate.updateConnectionStatus();
  }

  /**
   * Waits for a keyboard that comes back by itself, in another USB mode or with new firmware. Returns false
   * if it won't.
   */
  function awaitReturn(): boolean {
    const { gamepad, firmware } = page;
    const transition = gamepad?.activeGamepadTransition();
    const { session } = state.firmwareUpdate;
    if (gamepad && transition) {
      const { mode } = transition;
      const label = gamepad.gamepadModeLabel(mode);
      state.gamepadMessage =
        mode === "disabled"
          ? "Off · reconnecting in normal keyboard mode…"
          : `${label} active · USB mode changed, reconnecting…`;
      gamepad.setGamepadOverlayPhase("reconnecting", { mode });
      gamepad.renderGamepadControls();
      page.core.log("USB mode changed", `${label} firmware mode is active.`);
      gamepad.scheduleGamepadReconnect();
      return true;
    }
    if (!session || !firmware) return false;
    // The update's dialog was closed, and this was a different keyboard.
    const isUpdateKeyboard = keyboardModelsShareHardware(state.layoutName, session.selectedLayout);
    if (!isUpdateKeyboard && !firmware.firmwareUpdateClaims()) return false;
    // Any keyboards that are still connected are different ones.
    if (isUpdateKeyboard) void firmware.ignoreRunningKeyboards();
    if (firmware.firmwareStageNeedsApp(session.stage)) {
      const message = "Waiting for the normal keyboard APP after firmware installation.";
      firmware.setFirmwareRuntime({ phase: "rebooting", busy: true, message });
      firmware.scheduleFirmwareAppReconnect();
    } else if (state.firmwareUpdate.phase !== "switching") {
      // Otherwise, the update has restarted the keyboard itself, and is still saving that.
      const message = "Waiting for the protected bootloader USB device.";
      firmware.setFirmwareRuntime({ phase: "awaiting-bootloader", busy: false, message });
      firmware.scheduleFirmwareBootloaderReconnect();
    }
    page.core.log("Firmware USB mode changed", "The saved recovery session remains active.");
    return true;
  }

  async function leaveKeyboardPage(reason = "Keyboard disconnected"): Promise<void> {
    const { family, category } = state.deviceLibrary;
    // The keyboard's keys stay disabled until Studio has restored them.
    const message = state.cleanupModePhase === "recovery" ? state.cleanupModeMessage : reason;
    // This also replaces the status of a connection that the disconnect has ended.
    page.gate.setGateState("idle", message);
    if (family === "tormak-mouse" || family === "headset") page.hub.renderDeviceHub();
    else if (page.hub.deviceHubIsAccessible()) {
      await page.hub.openDeviceHub(category, { historyMode: "replace", promptAuth: false });
      // Opening the device list has changed the status, unless the keyboard has come back.
      if (document.body.dataset.gatePhase === "connected" && !state.connected) {
        page.gate.setGateState("idle", message);
      }
    } else page.navigation.showLandingRoute(message, { replace: true });
  }

  /** Releases the devices, unless another connection is in progress. */
  function releaseKeyboard(): void {
    if (page.connection.keyboardConnectionsInFlight() === 0) page.connection.releaseHidTabLock("keyboard");
  }

  function keyboardSwitchBlockedReason(): string {
    if (page.gamepad?.activeGamepadTransition()) return "Finish the controller mode change first.";
    if (page.firmware?.firmwareUpdateClaims() || page.firmware?.firmwareUpdateBusy()) {
      return "Finish the firmware update first.";
    }
    return state.profileBusy ? "Wait for the profile to finish loading." : "";
  }

  async function disconnectCurrentKeyboard(): Promise<boolean> {
    if (!state.connected) return true;
    const reason = keyboardSwitchBlockedReason();
    if (reason) {
      page.core.log("Keyboard switch unavailable", reason);
      return false;
    }
    const { manager } = state;
    const device = manager?.hidDevice;
    const event = isHeSdkManager(manager)
      ? "Device disconnected"
      : `${page.identity.layoutDisplayName()} disconnected`;
    try {
      if (isHeSdkManager(manager)) {
        // Stop these while the keyboard can still receive commands.
        if (state.calibration.active) await page.performance.stopCalibration();
        await page.live.stopLiveTriggerTest();
        if (!state.connected) return true;
        endHeSession();
        await manager.hidProtocol.disconnect();
      } else {
        // What the user has just changed with the keyboard's own keys belongs to its profile.
        await Promise.race([page.mechanical?.profileDriver.settled?.(), pause(LAST_CHANGES_MS)]);
        if (state.manager !== manager) return !state.connected;
        endMechanicalSession();
        await manager?.close?.();
      }
    } catch (error) {
      page.core.log("Keyboard session closed", errorMessage(error));
    }
    // Close the device even if the SDK failed to, because another tab or program may need it.
    if (device?.opened) await device.close();
    page.core.log(event);
    releaseKeyboard();
    return !state.connected;
  }

  return {
    persistActiveKeyboardProfileBeforeDisconnect,
    keyboardSwitchBlockedReason,
    disconnectCurrentKeyboard,

    handleHeKeyboardDisconnect() {
      endHeSession();
      if (awaitReturn()) return;
      void leaveKeyboardPage();
      page.core.log("Device disconnected");
      releaseKeyboard();
    },

    handleMechanicalKeyboardDisconnect(manager, modelName) {
      if (state.manager !== manager) return;
      endMechanicalSession();
      const advice = manager.isOutOfReach
        ? "Keyboard out of reach. Set it to 2.4 GHz and press a key to wake it."
        : "";
      void leaveKeyboardPage(advice || undefined);
      page.core.log(`${modelName} disconnected`, advice);
      releaseKeyboard();
    },

    async switchKeyboardTo(family, modelKey, skin = "") {
      // Check this before the working keyboard is disconnected.
      if (refusesModel(page, modelKey)) return false;
      const connectedName = page.hub.connectedDeviceDisplayName();
      const { layoutName: formerModel, riloSkin: formerSkin } = state;
      const formerDevice = state.manager?.hidDevice ?? null;
      if (!(await disconnectCurrentKeyboard())) {
        // The page with the cards doesn't show the activity log.
        page.gate.setGateState(
          "error",
          keyboardSwitchBlockedReason() || "The keyboard could not be disconnected",
        );
        return false;
      }
      page.core.log(
        "Switching keyboard",
        `${connectedName} → ${peripheralModel(modelKey)?.displayName ?? modelKey}`,
      );
      let opened = false;
      try {
        opened =
          family === "he-keyboard"
            ? await page.workspaces.openHeKeyboardWorkspace(modelKey, skin)
            : await page.workspaces.openMechanicalKeyboardWorkspace(modelKey, skin);
        return opened;
      } finally {
        // If the user only looked at another model, reconnect this keyboard. A firmware recovery needs the
        // devices for itself.
        const isFree = page.connection.keyboardConnectionsInFlight() === 0 && !state.firmwareUpdate.phase;
        if (!opened && !state.connected && isFree && [modelKey, formerModel].includes(state.layoutName)) {
          await page.workspaces.returnToKeyboard(formerModel, formerSkin, formerDevice);
        }
      }
    },
  };
}
