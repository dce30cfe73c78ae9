import {
  buildGamepadPreset,
  gamepadModeForMapping,
  gamepadTargetByCode,
  gamepadTargetForMapping,
} from "../../devices/he-keyboard/controller-modes";
import type { GamepadTarget } from "../../devices/he-keyboard/controller-targets";
import type { KeyLayer } from "../../devices/he-keyboard/sdk-types";
import type { GamepadMode } from "../../studio/core/state/gamepad";
import type { KeyMapUpdate } from "../../studio/core/state/keys";
import type { GamepadContext } from "./context";

/** Which keys play which controls in a mode: the standard ones, until the person has chosen others. */
export interface Presets {
  /** Without a layer: the one that is shown. */
  mappedGamepadEntries(layer?: KeyLayer): { index: number; target: GamepadTarget }[];
  /** What brings the Main layer into a mode; none of its controls stays for the keyboard's own mode. */
  gamepadPresetUpdates(mode: GamepadMode, options?: { standard?: boolean }): KeyMapUpdate[];
  /** Gives every key of a layer that plays a control its factory action back. */
  gamepadClearUpdates(layer: KeyLayer): KeyMapUpdate[];
  /** The control that each key plays as long as nobody has chosen another. */
  standardGamepadPresetEntries(mode: GamepadMode): Map<number, GamepadTarget>;
  /** A mode without a preset takes over the controls that the keys play by now, else the standard ones. */
  ensureGamepadPresetSeed(mode: GamepadMode): void;
  /** Keeps changes of the Main layer in the preset of a mode. */
  recordGamepadPresetEntries(mode: GamepadMode, updates: readonly KeyMapUpdate[]): void;
  /** The same, but nothing of the former preset stays. */
  replaceGamepadPreset(mode: GamepadMode, updates: readonly KeyMapUpdate[]): void;
}

export function createPresets({ state, keys }: GamepadContext): Presets {
  function mappedGamepadEntries(layer = state.layer): { index: number; target: GamepadTarget }[] {
    return [...state.keyMaps[layer]].flatMap(([index, action]) => {
      const target = gamepadTargetForMapping(action);
      return target ? [{ index, target }] : [];
    });
  }

  function resets(layer: KeyLayer, isKept: (index: number) => boolean = () => false): KeyMapUpdate[] {
    return mappedGamepadEntries(layer).flatMap(({ index }) => {
      const key = isKept(index) ? null : keys.layoutKeyByIndex(index);
      return key ? [{ index, mapping: keys.factoryKeyForLayer(key, layer) }] : [];
    });
  }

  function storedBindings(mode: GamepadMode): KeyMapUpdate[] {
    if (mode === "disabled") return [];
    const remappable = new Set(keys.layoutTargetKeys().map(({ index }) => index));
    return [...state.gamepadPresets[mode]].flatMap(([index, code]) => {
      const target = gamepadTargetByCode(mode, code);
      return target && remappable.has(index) ? [{ index, mapping: { ...target } }] : [];
    });
  }

  function standardBindings(mode: GamepadMode): KeyMapUpdate[] {
    const { mappings, missingCodes } = buildGamepadPreset(keys.layoutTargetKeys(), mode);
    if (missingCodes.length > 0) {
      throw new Error(`Preset unavailable: ${missingCodes.join(", ")} missing from this layout.`);
    }
    return mappings.map(({ layoutKey, target }) => ({ index: layoutKey.index, mapping: target }));
  }

  function standardGamepadPresetEntries(mode: GamepadMode): Map<number, GamepadTarget> {
    const { mappings } = buildGamepadPreset(keys.layoutTargetKeys(), mode);
    return new Map(mappings.map(({ layoutKey, target }) => [layoutKey.index, target]));
  }

  function ensureGamepadPresetSeed(mode: GamepadMode): void {
    if (mode === "disabled" || state.gamepadPresets[mode].size > 0) return;
    const held = mappedGamepadEntries("default").filter(({ target }) => target.gamepadMode === mode);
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
