/*
 * Moves the keyboard between normal typing and a controller mode, and puts the matching controls
 * on its keys. With no keyboard connected, the change is only staged in local state. With one
 * connected, a change of USB mode has two halves: setGamepadMode arms a transition and sends the
 * mode command, and finishGamepadTransition writes the keys once the keyboard reports the new
 * mode. Both halves set state.gamepadBusy while they work and leave their status in
 * state.gamepadMessage, which the overlay shows as the detail of an error.
 */
import type { GamepadTransition } from "../../core/state/gamepad";
import { errorMessage } from "../../core/texts";
import type { GamepadMode } from "../../devices/he-keyboard/controller-modes";
import { applyLocalKeyUpdates } from "../../he-workspace/keymap/mapped-keys";
import type { GamepadContext } from "./context";
import type { DeviceMode } from "./device-mode";
import type { Mappings } from "./mappings";
import type { Overlay } from "./overlay";
import type { Presets } from "./presets";
import type { Transitions } from "./transition";

export interface ModeOptions {
  /** Sends the mode command even if the keyboard is already in the mode. */
  forceModeCommand?: boolean;
  /** Writes the preset even if the keyboard is already in the mode. */
  forcePreset?: boolean;
  /**
   * Saves the active profile with the change. setGamepadMode fills in true if the caller leaves it
   * out.
   */
  persist?: boolean;
  /** Uses the standard preset instead of the user's own. */
  standard?: boolean;
}

export interface ModeSwitch {
  /** Turns the keyboard into a controller or back. Returns true if that is done or in progress. */
  setGamepadMode(mode: GamepadMode, options?: ModeOptions): Promise<boolean>;
  /** Writes what is left to do after the keyboard has reconnected and been read in full. */
  finishGamepadTransition(transition: GamepadTransition): Promise<boolean>;
}

interface Parts extends DeviceMode, Presets, Mappings, Overlay, Transitions {
  renderGamepadSurface(): void;
}

export function createModeSwitch({ state, page }: GamepadContext, parts: Parts): ModeSwitch {
  const { gamepadModeFromDevice, gamepadModeLabel, setGamepadOverlayPhase, renderGamepadSurface } = parts;

  function stage(mode: GamepadMode, { persist, standard = false }: ModeOptions): boolean {
    // Planned first because this throws when the layout lacks keys for the standard preset. The
    // key map, the preset and the mode are then still untouched.
    const updates = parts.gamepadPresetUpdates(mode, { standard });
    applyLocalKeyUpdates(state, updates, "default");
    // The standard preset replaces the user's own, so that no key of the old one stays in it.
    // Other updates are merged in. For "disabled" neither call changes a preset, so the presets
    // survive switching off.
    if (standard) parts.replaceGamepadPreset(mode, updates);
    else parts.recordGamepadPresetEntries(mode, updates);
    state.gamepadMode = mode;
    if (persist) page.profiles?.saveActiveProfile();
    state.gamepadMessage =
      mode === "disabled" ? "Off · keyboard keys restored" : `${gamepadModeLabel(mode)} preset staged`;
    return true;
  }

  /** Runs a task. If it fails, logs the error and shows it in the status. */
  async function attempt(failure: string, task: () => Promise<boolean>): Promise<boolean> {
    try {
      // The await keeps a rejected promise inside this try block. Returning the bare promise would
      // bypass the catch.
      return await task();
    } catch (error) {
      state.gamepadMessage = errorMessage(error);
      page.core.log(failure, state.gamepadMessage);
      return false;
    }
  }

  function showOutcome(mode: GamepadMode, succeeded: boolean): void {
    if (succeeded) setGamepadOverlayPhase("done", { mode });
    else setGamepadOverlayPhase("error", { mode, detail: state.gamepadMessage });
  }

  // Writes the preset again in the mode the keyboard already has. The USB link doesn't restart, so
  // no transition is armed and the overlay goes straight to its last step.
  async function reinstall(mode: GamepadMode, options: ModeOptions): Promise<boolean> {
    state.gamepadMessage = `Restoring the ${gamepadModeLabel(mode)} preset…`;
    renderGamepadSurface();
    setGamepadOverlayPhase("preset", { mode });
    const installed = await attempt("Gamepad preset failed", () =>
      parts.applyGamepadPresetMappings(mode, options),
    );
    showOutcome(mode, installed);
    return installed;
  }

  async function changeUsbMode(mode: GamepadMode, options: ModeOptions): Promise<boolean> {
    const { persist = true, standard = false } = options;
    const label = gamepadModeLabel(mode);
    setGamepadOverlayPhase("switching", { mode });
    // After an update, which doesn't save the mode, the settings were just checked.
    if (persist) await page.readIn.changesChecked();
    // Needed to go back if the keyboard refuses, and to store the controls of the mode being left
    // while the keys still have them.
    const former = state.gamepadMode;
    const save = () => persist && page.profiles?.saveActiveProfile();
    // The keys lose their controls now.
    parts.ensureGamepadPresetSeed(former);
    state.gamepadMode = mode;
    state.gamepadMessage =
      mode === "disabled" ? "Switching back to normal keyboard mode…" : `Switching to ${label} USB mode…`;
    save();
    // Armed before the command is sent, because the keyboard can reconnect before that call
    // returns and the plan must exist by then.
    parts.armGamepadTransition(mode, { applyPreset: mode !== "disabled", persist, standard });
    renderGamepadSurface();

    if (await parts.writeGamepadHardwareMode(mode)) {
      const then = mode === "disabled" ? "keyboard reconnecting…" : "reconnecting before preset write…";
      state.gamepadMessage = `${label} selected · ${then}`;
      // The keyboard may have reconnected already.
      if (state.gamepadOverlay.phase === "switching") setGamepadOverlayPhase("reconnecting", { mode });
      // True means in progress here: the keys are written later, by finishGamepadTransition.
      return true;
    }
    // The command was refused, so the plan is dropped and the former mode is put back and saved
    // over the new one.
    parts.clearGamepadTransition();
    state.gamepadMode = former;
    save();
    state.gamepadMessage = [`Could not switch to ${label} mode`, parts.gamepadModeRefusal()]
      .filter(Boolean)
      .join(". ");
    setGamepadOverlayPhase("error", { mode, detail: state.gamepadMessage });
    // Not awaited, so the caller gets its answer without waiting for the live test.
    void page.live.syncLiveTriggerTest();
    return false;
  }

  async function change(mode: GamepadMode, options: ModeOptions): Promise<boolean> {
    if (mode !== "disabled") {
      // As a game controller, the keyboard needs its sensors for itself.
      await page.live.stopLiveTriggerTest();
      page.live.clearLiveDepths();
    }
    if (!page.core.hasDevice()) return stage(mode, options);
    // The mode the keyboard reports wins over the stored one, which only serves when it reports
    // none.
    const current = gamepadModeFromDevice() || state.gamepadMode;
    if (mode !== current || options.forceModeCommand) return changeUsbMode(mode, options);
    // Example: if "xbox" is asked for and already active, the result is true and nothing is
    // written, unless forcePreset is set.
    return mode === "disabled" || !options.forcePreset ? true : reinstall(mode, options);
  }

  /** Writes what was planned when the change began. */
  async function complete(transition: GamepadTransition): Promise<boolean> {
    const { mode, applyPreset, updates, layer, persist, standard } = transition;
    const label = gamepadModeLabel(mode);
    if (mode !== "disabled" && applyPreset) {
      return parts.applyGamepadPresetMappings(mode, { persist, standard });
    }
    let written = true;
    if (mode === "disabled") {
      written = await parts.clearLingeringGamepadMappings();
      if (written) state.gamepadMessage = "Off · keyboard keys restored";
      // A control that is still staged has no mode to play in any more. A staged keyboard key is
      // kept.
      if (written && state.pendingKey?.gamepadMode) state.pendingKey = null;
    } else if (updates.length > 0) {
      written = await page.keymap.writeKeyMappingsVerified("Gamepad mapping", updates, layer);
      if (!written) {
        // Reloads the layer after a write that could not be verified, and stops before the preset
        // or the profile takes over the failed updates.
        await page.keymap.reloadKeyMap(layer);
        return false;
      }
      // Presets describe the Main layer only, so updates of another layer are not recorded.
      if (layer === "default") parts.recordGamepadPresetEntries(mode, updates);
      state.gamepadMessage = `${label} configured · custom mapping verified; test native input`;
    }
    if (persist) page.profiles?.saveActiveProfile();
    return written;
  }

  return {
    async setGamepadMode(mode, options = {}) {
      if (state.gamepadBusy || !parts.supportsGamepad()) return false;
      const running = parts.activeGamepadTransition();
      if (running && !page.core.hasDevice()) {
        // The keyboard still has to be found.
        setGamepadOverlayPhase("approve", { mode: running.mode });
        return false;
      }
      // Set before the first await, so a second call made meanwhile returns false at the check
      // above.
      state.gamepadBusy = true;
      state.gamepadModeChoosing = false;
      try {
        return await change(mode, { persist: true, ...options });
      } finally {
        state.gamepadBusy = false;
        renderGamepadSurface();
      }
    },

    async finishGamepadTransition(transition) {
      const { mode, firmwareFinalize } = transition;
      // Too early or the wrong mode: the transition stays armed and no state changes.
      if (!page.core.hasDevice() || gamepadModeFromDevice() !== mode) return false;
      // Remembered to notice a reconnect during the writes. A new device object counts as having
      // left, even if a keyboard is connected again by then.
      const device = state.manager?.hidDevice;
      state.gamepadBusy = true;
      state.gamepadMode = mode;
      state.gamepadMessage =
        mode === "disabled"
          ? "Off · normal keyboard mode connected"
          : `${gamepadModeLabel(mode)} connected · applying preset…`;
      renderGamepadSurface();
      setGamepadOverlayPhase("preset", { mode });

      const finished = await attempt("Gamepad transition failed", () => complete(transition));
      state.gamepadBusy = false;
      const left = !page.core.hasDevice() || state.manager?.hidDevice !== device;
      // If the cable was pulled, the change continues when the keyboard reconnects.
      if (!left) {
        parts.clearGamepadTransition();
        showOutcome(mode, finished);
        if (firmwareFinalize) await endFirmwareUpdate(finished);
      }
      renderGamepadSurface();
      // False if the keyboard left, even if the writes had succeeded, because the transition is
      // still armed and runs again.
      return finished && !left;
    },
  };

  /** Reports to a firmware update that was waiting for the controls. */
  async function endFirmwareUpdate(finished: boolean): Promise<void> {
    const { firmware } = page;
    try {
      if (finished) await firmware?.finalizeFirmwareUpdateAfterController();
      else await firmware?.markFirmwareControllerSetupError(state.gamepadMessage);
    } catch (error) {
      await firmware?.markFirmwareControllerSetupError(errorMessage(error));
    }
  }
}
