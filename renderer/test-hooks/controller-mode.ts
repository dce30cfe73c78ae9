/*
 * Drives the game controller modes through the page's own functions and returns plain values that
 * a test can compare. The selection comes first: `selectKeyByCode` picks one key, and
 * `mapSelectedTo` then assigns a target to whatever is selected, in the current mode. `presets`
 * and `snapshot` only read the state.
 */
import type { GamepadOverlayPhase } from "../core/state/gamepad";
import type { GamepadMode } from "../devices/he-keyboard/controller-modes";
import type { TestHooksContext } from "../studio/wiring/test-hooks";

/** Test hooks for the game controller modes and their controls. */
export function controllerModeHooks(context: TestHooksContext) {
  const { state, GAMEPAD_TARGET_SETS, cloneProfileValue } = context;

  // A preset stores only codes by key index; the full target is looked up in the mode's set.
  function presetOf(mode: keyof typeof GAMEPAD_TARGET_SETS) {
    const targetOf = (code: string) => GAMEPAD_TARGET_SETS[mode].find((target) => target.code === code);
    return [...state.gamepadPresets[mode]].map(
      ([index, code]) => [index, cloneProfileValue(targetOf(code))] as const,
    );
  }

  return {
    setMode: context.setGamepadMode,
    resetSelectedKey: context.restoreGamepadKeyDefault,

    showGamepadOverlay(phase: GamepadOverlayPhase, mode: GamepadMode = "xbox", detail = ""): void {
      context.setGamepadOverlayPhase(phase, { mode, detail });
    },

    snapshot: () => ({
      layout: state.layoutName,
      mode: state.gamepadMode,
      busy: state.gamepadBusy,
      mappings: context
        .mappedGamepadEntries(state.layer)
        .map(({ index, target: { code, shortLabel } }) => ({ index, code, label: shortLabel })),
    }),

    presets: () => ({ xbox: presetOf("xbox"), classical: presetOf("classical") }),

    selectKeyByCode(code: string): boolean {
      const key = state.layout?.keys.find((each) => each.code === code);
      if (!key) return false;
      // An unknown code has returned already, so it leaves the old selection in place.
      state.selected.clear();
      state.selected.add(key.index);
      state.selectionAnchorIndex = key.index;
      context.renderGamepadSurface();
      return true;
    },

    async mapSelectedTo(code: string): Promise<boolean> {
      const { gamepadMode: mode } = state;
      // The disabled mode has no targets, so the result is false and nothing becomes pending.
      const targets = mode === "disabled" ? [] : GAMEPAD_TARGET_SETS[mode];
      const target = targets.find((each) => each.code === code);
      if (!target) return false;
      context.selectPendingKey({ ...target });
      return context.applyKeyMapping();
    },
  };
}
