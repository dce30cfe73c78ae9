/*
 * Puts a controller's controls on keys by one of two routes. If the keyboard is already in the
 * control's mode, the keys are written with verification, and the mode, presets and profile follow
 * only after success. Otherwise the page takes on the new actions and mode first, hands the
 * updates to a transition, and then switches the hardware. A refused switch puts the former mode
 * and actions back.
 */
import type { GamepadController } from "../../core/controllers";
import type { Studio } from "../../core/page";
import type { KeyMapUpdate, MappedKey } from "../../core/state/keys";
import type { KeyLayer } from "../../devices/he-keyboard/sdk-types";
import { cleanupHoldsKeys } from "../cleanup/holds-keys";
import { layoutKeyByIndex } from "../keys/layout";
import { applyLocalKeyUpdates } from "./mapped-keys";

type ControllerMode = NonNullable<MappedKey["gamepadMode"]>;

/**
 * Assigns a game controller's control to keys. The control only works in its own USB mode, so the keyboard switches to
 * that mode first and is written when it has reconnected. Returns whether the control is assigned or will be.
 */
export async function writeControllerTarget(
  studio: Studio,
  target: MappedKey,
  updates: readonly KeyMapUpdate[],
  layer: KeyLayer,
): Promise<boolean> {
  const { state, page } = studio;
  const { gamepad } = page;
  const mode = target.gamepadMode;
  if (!gamepad || !mode) return false;
  // While Clean up holds the keys, or without a device, no switch is started, and the result of
  // the write below decides.
  if (state.gamepadMode !== mode && page.core.hasDevice() && !cleanupHoldsKeys(state)) {
    return changeModeFor(studio, gamepad, mode, updates, layer);
  }

  if (!(await page.keymap.writeKeyMappingsVerified("Gamepad mapping", updates, layer))) {
    await page.keymap.reloadKeyMap(layer, updates);
    state.gamepadMessage = "Mapping was not confirmed by the keyboard";
    gamepad.renderGamepadSurface();
    return false;
  }
  state.gamepadMessage = `${describeKeys(studio, updates)} → ${target.shortLabel} · verified`;
  state.gamepadMode = mode;
  if (layer === "default") gamepad.recordGamepadPresetEntries(mode, updates);
  page.profiles?.saveActiveProfile();
  page.heWorkspace.renderKeyboard();
  return true;
}

async function changeModeFor(
  { state, page }: Studio,
  gamepad: GamepadController,
  mode: ControllerMode,
  updates: readonly KeyMapUpdate[],
  layer: KeyLayer,
): Promise<boolean> {
  const formerMode = state.gamepadMode;
  // Copied before the next step overwrites these entries. A key without an action gives undefined
  // here, which the rollback turns into a deletion.
  const formerKeys = updates.map(({ index }) => [index, state.keyMaps[layer].get(index)] as const);
  applyLocalKeyUpdates(state, updates, layer);
  state.gamepadMode = mode;
  await page.live.stopLiveTriggerTest();
  page.live.clearLiveDepths();
  page.profiles?.saveActiveProfile();
  // The updates are handed over before the hardware write, because nothing after a successful
  // switch passes them on.
  gamepad.armGamepadTransition(mode, { updates, layer });
  state.gamepadMessage = `${gamepad.gamepadModeLabel(mode)} selected · reconnecting before mapping…`;
  gamepad.renderGamepadSurface();
  gamepad.setGamepadOverlayPhase("switching", { mode });
  if (await gamepad.writeGamepadHardwareMode(mode)) {
    gamepad.setGamepadOverlayPhase("reconnecting", { mode });
    // True means that the switch was accepted. The keys haven't been written yet.
    return true;
  }

  // The keyboard has kept its keys, so the page must too. Profiles don't store controls, so they couldn't restore
  // these.
  gamepad.clearGamepadTransition();
  for (const [index, action] of formerKeys) {
    if (action) state.keyMaps[layer].set(index, action);
    else state.keyMaps[layer].delete(index);
  }
  state.gamepadMode = formerMode;
  state.gamepadMessage = "Could not switch controller mode";
  gamepad.setGamepadOverlayPhase("error", { mode, detail: state.gamepadMessage });
  // The profile was already saved with the new mode, so it must be saved again after the rollback.
  page.profiles?.saveActiveProfile();
  gamepad.renderGamepadSurface();
  return false;
}

function describeKeys({ state }: Studio, updates: readonly KeyMapUpdate[]): string {
  const [first, ...others] = updates;
  // Three updates give "3 keys". A single one gives the key's name, or its code if the name is
  // empty.
  if (others.length > 0) return `${updates.length} keys`;
  const key = layoutKeyByIndex(state, first?.index ?? -1);
  return key?.name || key?.code || "Key";
}
