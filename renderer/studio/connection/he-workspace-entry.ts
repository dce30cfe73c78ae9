/*
 * Takes a Hall-effect keyboard from opened to usable. Entry first settles the layout and the
 * controller mode, then reads the settings and reconciles them with the profile, and finally shows
 * the page. It can stop early, after an unfinished cleanup or when a firmware completion doesn't
 * let it go on. The controller mode found at the start is used again at the end, when leftover or
 * missing mappings are put right.
 */
import type { Studio } from "../../core/page";
import { errorMessage } from "../../core/texts";
import type { GamepadMode } from "../../devices/he-keyboard/controller-modes";
import { isVo61Layout, layoutFromDeviceIdentityText } from "../../devices/he-keyboard/layout-detection";
import type { HeSdkManager } from "../../devices/he-keyboard/sdk-types";
import { type Session, showKeyboardPage, type WhileOpen, whileOpen } from "./session";

/**
 * Time after which reading counts as slow. A healthy keyboard takes a second; each unanswered request takes
 * five.
 */
const SLOW_MS = 6000;

/**
 * Identifies an opened Hall-effect keyboard, reads it, reconciles it with its profile and shows its
 * workspace.
 */
export async function enterHeWorkspace(
  studio: Studio,
  session: Session,
  manager: HeSdkManager,
): Promise<void> {
  const { state, page } = studio;
  const { device } = session;
  const stillOpen = whileOpen(studio, session);
  const { firmware, gamepad, profiles } = page;
  // Counted from here, so identification uses up part of the time. If the steps before the read
  // take two seconds, the slow message appears four seconds into the read.
  const slowFrom = Date.now() + SLOW_MS;

  if (!state.connectedPhysicalLayout) {
    const named = layoutFromDeviceIdentityText(device.productName, "");
    // A name that isn't a Vo61 layout leaves the field empty.
    state.connectedPhysicalLayout = isVo61Layout(named) ? named : "";
  }
  page.navigation.writeAppRoute("/", { replace: true });
  page.core.syncSdkDeviceIdentity();
  // The keyboard needs a pause between requests, which is enough time to look for a saved update.
  const unknown = firmware?.unknownFirmwareSession();
  await stillOpen(firmware?.probeConnectedFirmwareProtocolIdentity(device));
  await stillOpen(page.identity.applyDetectedDeviceLayout(device, "USB descriptor"));

  // An empty string means that no mode was found, and the state stays as it was. "disabled" is a
  // mode of its own and passes the check below.
  const mode = gamepad?.gamepadModeFromDevice(device) ?? "";
  if (gamepad && mode) {
    gamepad.rememberApprovedMode(mode);
    state.gamepadMode = mode;
    state.gamepadMessage =
      mode === "disabled"
        ? "Off · normal keyboard mode connected"
        : `${gamepad.gamepadModeLabel(mode)} active · device reconnected`;
  }
  manager.setLayout(page.core.makeSdkLayout());
  page.gate.updateConnectionStatus();
  page.core.log("Device connected", page.identity.deviceDisplayName());

  // If recovery reports false, the page is shown but the keyboard is neither read nor reconciled
  // with a profile.
  if (page.cleanup && !(await stillOpen(page.cleanup.recoverCleanupModeIfNeeded()))) {
    await showKeyboardPage(studio, stillOpen);
    page.gate.setGateState("error", "Use Restore in Clean up mode before changing settings");
    return;
  }

  const transition = gamepad?.activeGamepadTransition() ?? null;
  if (mode && transition?.mode === mode) gamepad?.setGamepadOverlayPhase("preset", { mode });
  // A running mode change skips the firmware check. In that case, and when there is no firmware
  // part, the completion counts as not pending.
  const completion = transition
    ? { pending: false }
    : ((await stillOpen(firmware?.prepareFirmwareCompletionAfterAppConnect(unknown))) ?? { pending: false });

  // The read comes first because the profile is then reconciled with what the keyboard holds. A
  // pending firmware completion ends this step after the read, so no profile is activated or
  // reconciled before the completion has run.
  await page.readIn.whileSettingsAreMixed(async () => {
    await stillOpen(readKeyboard(studio, slowFrom));
    if (completion.pending || !profiles) return;
    await stillOpen(page.workspaces.refreshCloudProfilesBeforeDeviceApply());
    const profile = await stillOpen(profiles.activateProfileForLayout(state.layoutName, { apply: false }));
    await stillOpen(profiles.reconcileActiveProfileAfterHydration(profile));
  });
  // Some models can only be distinguished once they have been read.
  void profiles?.rememberConnectedPeripheral();

  // Entry ends here if the completion started a controller transition or didn't complete. An
  // undefined result, as without a firmware part, goes on.
  const finished = await stillOpen(firmware?.completeFirmwareUpdateAfterHydration(completion));
  if (finished && (finished.gamepadTransitionStarted || !finished.completed)) return;

  if (gamepad) await settleGamepadMode(studio, mode, stillOpen);
  offerBootloaderRestart(studio);
  await showKeyboardPage(studio, stillOpen);
  page.hardwareProfile.reportUnfinishedImport();
}

/** Reads the keyboard. If it doesn't respond, shows what to do and still requests every setting. */
async function readKeyboard({ page }: Studio, slowFrom: number): Promise<boolean> {
  // The delay is what remains of the allowance. If identification has already used it up, the
  // value is negative and the message appears almost at once.
  const timer = setTimeout(() => {
    const name = page.identity.deviceDisplayName();
    page.gate.setGateState("connecting", `${name} is responding slowly. Unplug it and plug it in again.`);
  }, slowFrom - Date.now());
  // Clears the timer on failure too, so that a late message can't replace a newer gate state.
  return page.readIn.hydrateFromDevice().finally(() => clearTimeout(timer));
}

/** Follows the controller mode that the keyboard is in, and restores the mappings of that mode. */
async function settleGamepadMode(
  { state, page }: Studio,
  mode: GamepadMode | "",
  stillOpen: WhileOpen,
): Promise<void> {
  const { gamepad } = page;
  if (!gamepad) return;
  // Looked up again, since the transition may have changed during the read. The first matching
  // case wins: "disabled" with a matching transition finishes that transition, while "disabled"
  // without one goes on to the check for leftover mappings.
  const transition = gamepad.activeGamepadTransition();
  if (mode && transition?.mode === mode) {
    await stillOpen(gamepad.finishGamepadTransition(transition));
  } else if (mode && mode !== "disabled") {
    await stillOpen(gamepad.restoreGamepadMappingsAfterReconnect(mode));
  } else if ((["default", "fn"] as const).some((layer) => gamepad.mappedGamepadEntries(layer).length > 0)) {
    state.gamepadBusy = true;
    gamepad.renderGamepadControls();
    try {
      // The state changes to off only if the mappings were really cleared. Otherwise the mode and
      // message stay, and the finally block still ends the busy state.
      if (await stillOpen(gamepad.clearLingeringGamepadMappings())) {
        state.gamepadMode = "disabled";
        state.gamepadMessage = "Off · keyboard keys restored";
        page.core.log("Keyboard keys restored", "Leftover controller mappings were reset to standard keys.");
      }
    } finally {
      state.gamepadBusy = false;
      gamepad.renderGamepadSurface();
    }
  } else if (state.gamepadMode !== "disabled") {
    state.gamepadMode = "disabled";
    state.gamepadModeChoosing = false;
    state.gamepadMessage = "Off · normal keyboard mode connected";
    gamepad.renderGamepadSurface();
  }

  // These phases belong to a transition. Once none is active, an overlay still showing one of them
  // is closed; other phases are left alone.
  const passing = ["switching", "reconnecting", "approve", "preset"];
  if (passing.includes(state.gamepadOverlay.phase) && !gamepad.activeGamepadTransition()) {
    gamepad.setGamepadOverlayPhase("");
  }
}

/** Offers another try if the keyboard was asked to restart into its bootloader and came back unchanged. */
function offerBootloaderRestart({ state, page }: Studio): void {
  const { firmware } = page;
  const { session, phase } = state.firmwareUpdate;
  // The user has already started another try.
  if (phase === "switching") return;
  if (!session || session.mode === "recovery" || !firmware?.firmwareUpdateClaims(state.manager?.hidDevice))
    return;
  if (!firmware.firmwareStageNeedsBootloader(session.stage) || !firmware.activeFirmwareAppDevice()) return;
  // Not awaited: if saving fails, this is logged and the retry is offered all the same.
  firmware
    .updateFirmwareSession({
      lastError: "The normal keyboard is connected and ready to retry the protected bootloader restart.",
    })
    .catch((error: unknown) => page.core.log("Firmware session not saved", errorMessage(error)));
  firmware.clearFirmwareReconnectTimer();
  firmware.setFirmwareRuntime({
    phase: "bootloader-entry-error",
    busy: false,
    error: "The keyboard is still in normal APP mode. No firmware was written. Retry the protected restart.",
    diagnostic: "",
    message: "",
  });
}
