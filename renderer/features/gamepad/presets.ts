import type { KeyMapUpdate } from "../../core/state/keys";
import type { GamepadMode } from "../../devices/he-keyboard/controller-modes";
import {
  buildGamepadPreset,
  gamepadModeForMapping,
  gamepadTargetByCode,
  gamepadTargetForMapping,
} from "../../devices/he-keyboard/controller-modes";
import type { GamepadTarget } from "../../devices/he-keyboard/controller-targets";
import type { KeyLayer } from "../../devices/he-keyboard/sdk-types";
import { factoryKeyForLayer } from "../../he-workspace/keys/display";
import { layoutKeyByIndex } from "../../he-workspace/keys/layout";
import { layoutTargetKeys } from "../../he-workspace/keys/roles";
import type { GamepadContext } from "./context";

/** The keys that play controls in each mode: the standard ones, until the user changes them. */
export interface Presets {
  /** Returns the keys that play controls, on the layer on screen or the given one. */
  mappedGamepadEntries(layer?: KeyLayer): { index: number; target: GamepadTarget }[];
  /** Returns the updates that bring the Main layer into a mode. For "disabled" they remove all controls. */
  gamepadPresetUpdates(mode: GamepadMode, options?: { standard?: boolean }): KeyMapUpdate[];
  /** Returns the updates that give every key with a control on a layer its former action, or the factory's. */
  gamepadClearUpdates(layer: KeyLayer): KeyMapUpdate[];
  /** Returns the controls of a mode's standard preset, by key. */
  standardGamepadPresetEntries(mode: GamepadMode): Map<number, GamepadTarget>;
  /** Returns true if keys of the Main layer have controls of this mode. */
  playsControls(mode: GamepadMode): boolean;
  /** If a mode has no preset, creates one from the controls that the keys play now, or else from the standard ones. */
  ensureGamepadPresetSeed(mode: GamepadMode): void;
  /** Adds changes of the Main layer to a mode's preset. */
  recordGamepadPresetEntries(mode: GamepadMode, updates: readonly KeyMapUpdate[]): void;
  /** Like `recordGamepadPresetEntries`, but replaces the whole preset. */
  replaceGamepadPreset(mode: GamepadMode, updates: readonly KeyMapUpdate[]): void;
}

export function createPresets({ state, page }: GamepadContext): Presets {
  function mappedGamepadEntries(layer = state.layer): { index: number; target: GamepadTarget }[] {
    return [...state.keyMaps[layer]].flatMap(([index, action]) => {
      const target = gamepadTargetForMapping(action);
      return target ? [{ index, target }] : [];
    });
  }

  function resets(layer: KeyLayer, isKept: (index: number) => boolean = () => false): KeyMapUpdate[] {
    return mappedGamepadEntries(layer).flatMap(({ index }) => {
      const key = isKept(index) ? null : layoutKeyByIndex(state, index);
      if (!key) return [];
      const covered = page.keymap.coveredAction(index, layer);
      return [{ index, mapping: covered ?? factoryKeyForLayer(state, key, layer) }];
    });
  }

  function storedBindings(mode: GamepadMode): KeyMapUpdate[] {
    if (mode === "disabled") return [];
    const remappable = new Set(layoutTargetKeys(state).map(({ index }) => index));
    return [...state.gamepadPresets[mode]].flatMap(([index, code]) => {
      const target = gamepadTargetByCode(mode, code);
      return target && remappable.has(index) ? [{ index, mapping: { ...target } }] : [];
    });
  }

  function standardBindings(mode: GamepadMode): KeyMapUpdate[] {
    const { mappings, missingCodes } = buildGamepadPreset(layoutTargetKeys(state), mode);
    if (missingCodes.length > 0) {
      throw new Error(`Preset unavailable: ${missingCodes.join(", ")} missing from this layout.`);
    }
    return mappings.map(({ layoutKey, target }) => ({ index: layoutKey.index, mapping: target }));
  }

  function standardGamepadPresetEntries(mode: GamepadMode): Map<number, GamepadTarget> {
    const { mappings } = buildGamepadPreset(layoutTargetKeys(state), mode);
    return new Map(mappings.map(({ layoutKey, target }) => [layoutKey.index, target]));
  }

  const played = (mode: GamepadMode) =>
    mappedGamepadEntries("default").filter(({ target }) => target.gamepadMode === mode);

  function ensureGamepadPresetSeed(mode: GamepadMode): void {
    if (mode === "disabled" || state.gamepadPresets[mode].size > 0) return;
    const held = played(mode);
    const entries = held.length > 0 ? held.map(({ index, target }) => [index, target] as const) : null;
    for (const [index, target] of entries ?? standardGamepadPresetEntries(mode)) {
      state.gamepadPresets[mode].set(index, target.code);
    }
  }

  function record(mode: Exclude<GamepadMode, "disabled">, updates: readonly KeyMapUpdate[]): void {
    const preset = state.gamepadPresets[mode];
    for (const { index, mapping } of updates) {
      const target = gamepadModeForMapping(mapping) === mode ? gamepadTargetForMapping(mapping) : null;
      if (target) preset.set(index, target.code);
      else preset.delete(index);
    }
  }

  return {
    mappedGamepadEntries,
    standardGamepadPresetEntries,
    playsControls: (mode) => played(mode).length > 0,
    ensureGamepadPresetSeed,
    gamepadClearUpdates: (layer) => resets(layer),

    gamepadPresetUpdates(mode, { standard = false } = {}) {
      const stored = standard ? [] : storedBindings(mode);
      const bindings = stored.length > 0 ? stored : standardBindings(mode);
      const bound = new Set(bindings.map(({ index }) => index));
      return [...resets("default", (index) => bound.has(index)), ...bindings];
    },

    recordGamepadPresetEntries(mode, updates) {
      if (mode === "disabled") return;
      ensureGamepadPresetSeed(mode);
      record(mode, updates);
    },

    replaceGamepadPreset(mode, updates) {
      if (mode === "disabled") return;
      state.gamepadPresets[mode].clear();
      record(mode, updates);
    },
  };
}
