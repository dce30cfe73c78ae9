/*
 * Turns events on the mode panel into calls on the controller. The handlers look at the shared
 * state when an event arrives and keep nothing between events, so a redraw of the panel doesn't
 * leave them out of date. The bindings, including those of the dialog, are made together at the
 * end.
 */
import { type Binding, bindAll } from "../../core/bind";
import { keepFocus } from "../../core/button-feedback";
import type { GamepadController } from "../../core/controllers";
import type { GamepadContext } from "./context";
import type { Overlay } from "./overlay";
import type { GamepadPanel } from "./panel";

/** Binds the panel of the game controller modes, and the dialog for a change of the USB mode. */
export function bindGamepad(
  context: GamepadContext,
  gamepad: GamepadController & Overlay & GamepadPanel,
): void {
  const { state, dom } = context;

  function switchPower(): unknown {
    const { checked } = dom.gamepadPowerToggle;
    // The browser has already flipped the switch when `change` fires, so a busy panel is drawn
    // again instead of starting a second change.
    if (state.gamepadBusy) return gamepad.renderGamepadControls();
    if (!checked) return gamepad.setGamepadMode("disabled");
    if (state.gamepadMode !== "disabled") return;
    // The keyboard changes only when the user chooses one of the modes.
    state.gamepadModeChoosing = true;
    state.gamepadMessage = "";
    gamepad.renderGamepadSurface();
  }

  function choose({ target }: MouseEvent): unknown {
    const button = target instanceof Element && target.closest("button");
    if (!button) return;
    const { gamepadMode: mode, gamepadTarget } = button.dataset;
    if (gamepadTarget) return gamepad.chooseGamepadTarget(gamepadTarget);
    if (mode !== "xbox" && mode !== "classical") return;
    // A click on the mode in use repeats its command and preset: from `xbox` to `xbox` both flags
    // are true, from `disabled` to `xbox` both are false.
    const again = state.gamepadMode === mode;
    return gamepad.setGamepadMode(mode, { forceModeCommand: again, forcePreset: again });
  }

  const closeBeside = ({ target }: MouseEvent) => {
    const closable = ["error", "approve", "done"].includes(state.gamepadOverlay.phase);
    // A click inside the dialog has an inner element as its target, so only the area around it
    // closes it.
    if (closable && target === dom.gamepadTransitionOverlay) gamepad.closeGamepadOverlay();
  };

  /** Binds a button. It is disabled during its task, and gets the focus back afterwards. */
  const press = (button: HTMLButtonElement, task: () => Promise<unknown>): Binding => [
    button,
    "click",
    async () => {
      // Runs before the task, because a button that gets disabled can lose the focus.
      const refocus = keepFocus(button);
      await task();
      if (!button.disabled) refocus();
    },
  ];

  // Several methods are handed over without their object, so they must work without `this`.
  bindAll(context, [
    [dom.gamepadPowerToggle, "change", switchPower],
    [dom.gamepadModeGroup, "click", choose],
    [dom.gamepadTargetGrid, "click", choose],
    press(dom.gamepadResetKeyButton, gamepad.restoreGamepadKeyDefault),
    press(dom.gamepadPresetButton, () =>
      gamepad.setGamepadMode(state.gamepadMode, { forcePreset: true, standard: true }),
    ),
    press(dom.gamepadReadButton, gamepad.readGamepadMappings),
    [dom.gamepadTransitionConnectButton, "click", gamepad.approveReturnedKeyboard],
    [dom.gamepadApprovalNoticeButton, "click", gamepad.approveReturnedKeyboard],
    [dom.gamepadTransitionCloseButton, "click", gamepad.closeGamepadOverlay],
    [dom.gamepadTransitionOverlay, "click", closeBeside],
  ]);
}
