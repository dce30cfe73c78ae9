/*
 * Builds the gamepad section's shortcuts from the current mode and from what the keyboard
 * supports. It is called for each drawing, and the shortcuts act on the values of that moment.
 */
import type { Studio } from "../../core/page";
import type { Shortcut, ShortcutStrip } from "./shortcut";

const MODES = [
  { label: "Xbox", mode: "xbox" },
  { label: "Classic", mode: "classical" },
] as const;

export function gamepadStrip({ state, page }: Studio): ShortcutStrip {
  const { gamepad } = page;
  const { gamepadMode } = state;
  const supported = gamepad?.supportsGamepad() ?? false;
  // Also counts as on while the user is choosing a mode, although the mode is still "disabled".
  // That makes the mode buttons appear.
  const powered = supported && (gamepadMode !== "disabled" || state.gamepadModeChoosing);
  const disabled = !supported || state.gamepadBusy;

  const power: Shortcut = {
    label: powered ? "Gamepad: On" : "Gamepad: Off",
    active: powered,
    disabled,
    run() {
      // Pressed while off, this starts the choice. Pressed while on, it ends the choice and turns
      // the gamepad off.
      state.gamepadModeChoosing = !powered;
      if (powered) return gamepad?.setGamepadMode("disabled");
      // Nothing changes on the keyboard until the user chooses one of the two modes.
      state.gamepadMessage = "";
      gamepad?.renderGamepadSurface();
    },
  };
  const modes = MODES.map(({ label, mode }): Shortcut => {
    const active = gamepadMode === mode;
    // Pressing the mode that is already active sends its command and preset again.
    const again = { forceModeCommand: active, forcePreset: active };
    return { label, active, disabled, run: () => gamepad?.setGamepadMode(mode, again) };
  });
  // Shown but disabled until a mode has been chosen.
  const preset: Shortcut = {
    label: "Preset",
    disabled: disabled || gamepadMode === "disabled",
    run: () => gamepad?.setGamepadMode(gamepadMode, { forcePreset: true, standard: true }),
  };
  const read: Shortcut = {
    label: "Read",
    disabled: disabled || !page.core.hasDevice(),
    run: () => gamepad?.readGamepadMappings(),
  };
  return {
    title: "Gamepad shortcuts",
    label: gamepad?.gamepadModeLabel(gamepadMode) ?? "Off",
    shortcuts: [power, ...(powered ? [...modes, preset] : []), read],
  };
}
