import type { KeyMapUpdate } from "../../core/state/keys";
import type { GamepadMode } from "../../devices/he-keyboard/controller-modes";
import type { KeyLayer } from "../../devices/he-keyboard/sdk-types";
import { gamepadMappingMismatches } from "../../he-workspace/keymap/mapped-keys";
import { factoryKeyForLayer } from "../../he-workspace/keys/display";
import { keymapTargetKeys } from "../../he-workspace/keys/roles";
import type { GamepadContext } from "./context";
import type { DeviceMode } from "./device-mode";
import type { Presets } from "./presets";

/** Milliseconds after which the keyboard is read again to check that it has kept a preset. */
const PERSISTENCE_DELAY_MS = 900;

/** Writes the controls that keys play. Each function returns whether the keyboard confirmed the change. */
export interface Mappings {
  /** Writes a mode's preset and saves it as the user's own. */
  applyGamepadPresetMappings(
    mode: GamepadMode,
    options?: { persist?: boolean; standard?: boolean },
  ): Promise<boolean>;
  /**
   * Checks the keys of a keyboard that connects in a controller mode. Writes nothing if they already have their
   * controls.
   */
  restoreGamepadMappingsAfterReconnect(mode: GamepadMode): Promise<boolean>;
  /** Removes the controls that keys still play, on both layers. */
  clearLingeringGamepadMappings(): Promise<boolean>;
  /**
   * Gives the selected keys the mode's standard controls, or their factory action if they have none. Changes only the
   * layer on screen.
   */
  restoreGamepadKeyDefault(): Promise<boolean>;
  readGamepadMappings(): Promise<boolean>;
}

export function createMappings(
  { state, page }: GamepadContext,
  { gamepadModeLabel }: DeviceMode,
  presets: Presets,
  render: () => void,
): Mappings {
  /** Runs a task and disables the panel's controls until it ends. */
  async function whileBusy(message: string, task: () => Promise<boolean>): Promise<boolean> {
    state.gamepadBusy = true;
    state.gamepadMessage = message;
    render();
    try {
      return await task();
    } finally {
      state.gamepadBusy = false;
      render();
    }
  }

  /** Writes key actions. If the keyboard doesn't confirm them, the page shows what it has. */
  async function write(...change: Parameters<typeof page.keymap.writeKeyMappingsVerified>): Promise<boolean> {
    const written = await page.keymap.writeKeyMappingsVerified(...change);
    if (!written) await page.keymap.reloadKeyMap(change[2] ?? state.layer);
    return written;
  }

  async function applyGamepadPresetMappings(
    mode: GamepadMode,
    { persist = true, standard = false } = {},
  ): Promise<boolean> {
    if (mode === "disabled") return true;
    const label = gamepadModeLabel(mode);
    const updates = presets.gamepadPresetUpdates(mode, { standard });
    const options = { persistenceDelayMs: PERSISTENCE_DELAY_MS };
    if (!(await write(`${label} preset`, updates, "default", options))) {
      state.gamepadMessage = "Preset write was not confirmed by the keyboard";
      return false;
    }
    presets.replaceGamepadPreset(mode, updates);
    state.gamepadMode = mode;
    // Presets are on the Main layer. On the Fn layer they would seem to be missing.
    if (state.layer !== "default") page.selection.setLayer("default");
    if (state.pendingKey?.gamepadMode && state.pendingKey.gamepadMode !== mode) state.pendingKey = null;
    if (persist) page.profiles?.saveActiveProfile();
    state.gamepadMessage = `${label} configured · preset verified; test native controller input`;
    return true;
  }

  function standardUpdates(mode: GamepadMode, layer: KeyLayer): KeyMapUpdate[] {
    const standard = layer === "default" ? presets.standardGamepadPresetEntries(mode) : null;
    return keymapTargetKeys(state).map((key) => ({
      index: key.index,
      mapping: standard?.get(key.index) ?? factoryKeyForLayer(state, key, layer),
    }));
  }

  return {
    applyGamepadPresetMappings,

    async restoreGamepadMappingsAfterReconnect(mode) {
      if (mode === "disabled" || !page.core.hasDevice()) return true;
      const label = gamepadModeLabel(mode);
      // If the user has no preset, the controls on the keyboard stay. They aren't saved yet, because a profile mustn't
      // change only because its keyboard connects.
      const hasPreset = state.gamepadPresets[mode].size > 0;
      const updates = hasPreset || !presets.playsControls(mode) ? presets.gamepadPresetUpdates(mode) : [];
      if (gamepadMappingMismatches(state, state.keyMaps.default, updates, "default").length === 0) {
        state.gamepadMode = mode;
        state.gamepadMessage = `${label} active · saved mappings in place`;
        render();
        return true;
      }
      return whileBusy(`${label} connected · restoring mappings…`, () => applyGamepadPresetMappings(mode));
    },

    async clearLingeringGamepadMappings() {
      const layers = (["default", "fn"] as const).map(
        (layer) => [layer, presets.gamepadClearUpdates(layer)] as const,
      );
      let cleared = true;
      for (const [layer, updates] of layers) {
        const written = await write("Keyboard keys restore", updates, layer);
        cleared &&= written;
      }
      return cleared;
    },

    async restoreGamepadKeyDefault() {
      const { gamepadMode: mode, gamepadBusy, layer } = state;
      const selected = keymapTargetKeys(state);
      const [first, ...others] = selected;
      if (gamepadBusy || mode === "disabled" || !first) return false;
      const updates = standardUpdates(mode, layer);
      const name = others.length > 0 ? `${selected.length} keys` : first.name || first.code;
      const staged = page.core.hasDevice() ? "" : " · staged";
      return whileBusy(state.gamepadMessage, async () => {
        if (!(await write("Gamepad key reset", updates, layer))) {
          state.gamepadMessage = "Key reset was not confirmed by the keyboard";
          return false;
        }
        if (layer === "default") presets.recordGamepadPresetEntries(mode, updates);
        page.profiles?.saveActiveProfile();
        state.gamepadMessage = `${name} reset to the ${gamepadModeLabel(mode)} default${staged}`;
        return true;
      });
    },

    async readGamepadMappings() {
      if (state.gamepadBusy || !page.core.hasDevice()) return false;
      const { layer } = state;
      return whileBusy("Reading mappings from keyboard…", async () => {
        if (!(await page.readIn.changesChecked())) return false;
        const read = await page.core.writeHardware("Gamepad read", () =>
          page.keymap.readFirmwareKeyMap(layer),
        );
        if (read) page.keymap.ingestKeyMap(read, layer);
        const label = gamepadModeLabel(state.gamepadMode);
        state.gamepadMessage = read ? `${label} mappings read` : "Could not read gamepad mappings";
        return read !== null;
      });
    },
  };
}
