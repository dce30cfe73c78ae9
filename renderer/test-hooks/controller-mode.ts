import type { GamepadMode, GamepadOverlayPhase } from "../studio/core/state/gamepad";
import type { TestHooksContext } from "../studio/wiring/test-hooks";

/** The keyboard as a game controller, and the controls of its keys. */
export function controllerModeHooks(context: TestHooksContext) {
  const { state } = context;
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

    presets: () => ({
      xbox: [...state.gamepadPresets.xbox],
      classical: [...state.gamepadPresets.classical],
    }),

    selectKeyByCode(code: string): boolean {
      const key = state.layout?.keys.find((each) => each.code === code);
      if (!key) return false;
      state.selected.clear();
      state.selected.add(key.index);
      state.selectionAnchorIndex = key.index;
      context.renderGamepadSurface();
      return true;
    },

    async mapSelectedTo(code: string): Promise<boolean> {
      const { gamepadMode: mode } = state;
      const targets = mode === "disabled" ? [] : context.GAMEPAD_TARGET_SETS[mode];
      const target = targets.find((each) => each.code === code);
      if (!target) return false;
      context.selectPendingKey({ ...target });
      return context.applyKeyMapping();
    },
  };
}
