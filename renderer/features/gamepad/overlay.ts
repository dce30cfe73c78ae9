/*
 * Shows how far a mode switch has come, in a dialog with three steps, and falls back to a small
 * notice when the user closes it while approval is pending. Each call of setGamepadOverlayPhase
 * stores the phase and mode in state.gamepadOverlay and redraws the dialog from the text tables.
 * Whether the phase is new decides if focus moves and if a closed dialog opens again. The "done"
 * phase hides itself after a short delay.
 */
import type { GamepadOverlayPhase } from "../../core/state/gamepad";
import { setText } from "../../core/texts";
import type { GamepadMode } from "../../devices/he-keyboard/controller-modes";
import type { GamepadContext } from "./context";
import type { DeviceMode } from "./device-mode";

export interface Overlay {
  /** Shows the progress of a change of the USB mode. An empty phase hides it. Without `mode`, the last one is used. */
  setGamepadOverlayPhase(
    phase: GamepadOverlayPhase,
    options?: { mode?: GamepadMode; title?: string; detail?: string },
  ): void;
  /** Closes the dialog for the user. If the keyboard is waiting for permission, a notice stays. */
  closeGamepadOverlay(): void;
}

/**
 * Leaves out the empty phase, so the compiler demands texts for exactly the phases that can be
 * seen.
 */
type ShownPhase = Exclude<GamepadOverlayPhase, "">;

interface PhaseTexts {
  /**
   * May contain {mode}, which is replaced by the mode's label. The detail gets no such
   * replacement.
   */
  readonly title: string;
  readonly detail: string;
  /** Number of finished steps, of three in total. The next one is shown as running. */
  readonly done: number;
}

/**
 * The order matters: a phase's `done` number is the position of the running step in this list.
 */
const STEP_LABELS = ["Switch USB mode", "Reconnect keyboard", "Install & verify preset"];
const OFF_STEP_LABEL = "Restore keyboard keys";
const CLOSABLE: readonly GamepadOverlayPhase[] = ["error", "approve"];
const DONE_LINGERS_MS = 1600;

/**
 * The `done` of "error" has no effect, because showSteps keeps the marks of the phase before it.
 */
const PHASES: Readonly<Record<ShownPhase, PhaseTexts>> = {
  switching: {
    title: "Switching to {mode} mode…",
    detail: "The keyboard restarts its USB link. Leave it plugged in — this is expected.",
    done: 0,
  },
  reconnecting: {
    title: "Keyboard is reconnecting…",
    detail: "This takes a couple of seconds. Nothing is wrong.",
    done: 1,
  },
  approve: {
    title: "One click needed",
    detail:
      "Orvanta Studio asks for one-time approval of this USB mode. Press the button below and pick your keyboard from the list.",
    done: 1,
  },
  preset: {
    title: "Installing the {mode} preset…",
    detail: "The controls are being mapped onto your keys and verified.",
    done: 2,
  },
  done: {
    title: "{mode} preset installed",
    detail:
      "Mappings were written and read back. Native controller input still requires Windows and game testing.",
    done: 3,
  },
  error: {
    title: "Mode switch did not finish",
    detail: "The mode switch could not be completed.",
    done: 0,
  },
};

/** Texts that are different when controller mode is turned off. */
const OFF_PHASES: Partial<Record<ShownPhase, Partial<PhaseTexts>>> = {
  switching: { title: "Turning controller mode off…" },
  preset: {
    title: "Restoring keyboard keys…",
    detail: "Standard key legends are being written back to the keyboard.",
  },
  done: { title: "Keyboard mode restored", detail: "All keys type normally again." },
};

export function createOverlay({ state, dom }: GamepadContext, { gamepadModeLabel }: DeviceMode): Overlay {
  const { gamepadTransitionOverlay: overlay, gamepadTransitionSteps: list } = dom;
  const { gamepadTransitionConnectButton: approve, gamepadTransitionCloseButton: close } = dom;
  const { gamepadModeGroup: modes } = dom;
  const { gamepadApprovalNotice: notice } = dom;
  let hiding: ReturnType<typeof setTimeout> | undefined;
  /** Phase whose dialog the user has closed. */
  let closed: GamepadOverlayPhase = "";

  function showSteps(phase: ShownPhase, done: number, off: boolean): void {
    for (const [place, step] of [...list.children].entries()) {
      const active = place === done;
      // A failure turns the running step red-flagged in place and leaves finished steps as they
      // are. If "preset" fails, the first two stay done and the third gets the error mark.
      if (phase === "error") {
        if (step.classList.contains("is-active")) step.classList.replace("is-active", "is-error");
        continue;
      }
      step.classList.remove("is-error");
      // With done = 1, step 0 is finished, step 1 is running and step 2 is plain. With done = 3,
      // all three are finished and none is running.
      step.classList.toggle("is-done", place < done);
      step.classList.toggle("is-active", active);
      const label = off && place === 2 ? OFF_STEP_LABEL : STEP_LABELS[place];
      setText(step.lastElementChild, label);
    }
  }

  function showNotice(shown: boolean): void {
    notice.hidden = !shown;
    // The class follows one frame later, so that a CSS transition can start from the unhidden
    // state. It reads `hidden` at that moment, so the latest call wins if several come within a
    // frame.
    requestAnimationFrame(() => notice.classList.toggle("is-visible", !notice.hidden));
  }

  function focusOpener(): void {
    // The button that opened the dialog has been redrawn since.
    const opener = modes.querySelector<HTMLElement>('[aria-checked="true"]') ?? dom.gamepadPowerToggle;
    opener.focus({ preventScroll: true });
  }

  function setGamepadOverlayPhase(
    phase: GamepadOverlayPhase,
    { mode = state.gamepadOverlay.mode || state.gamepadMode, title = "", detail = "" } = {},
  ): void {
    const isNew = state.gamepadOverlay.phase !== phase;
    // Must be read before the dialog is hidden, which can take the focus away. Focus on the body
    // counts too, since no other control has it then.
    const held = overlay.contains(document.activeElement) || document.activeElement === document.body;
    state.gamepadOverlay = { phase, mode };
    if (isNew) closed = "";
    // Stops the timer of an earlier "done", which would otherwise hide the phase shown now.
    clearTimeout(hiding);
    overlay.dataset.phase = phase;
    // Covers two cases: the empty phase matches an empty `closed`, and a repeated "approve" stays
    // hidden after the user has closed it.
    overlay.hidden = phase === closed;
    showNotice(closed !== "");
    close.hidden = !CLOSABLE.includes(phase);
    approve.hidden = phase !== "approve";
    // Don't enable the button again while the browser's device list is open.
    if (isNew) approve.disabled = approve.hidden;
    if (phase === "") {
      // If the user has moved the focus elsewhere, it stays there.
      if (isNew && held) focusOpener();
      return;
    }

    const off = mode === "disabled";
    // Later entries win. For "switching" to "disabled", the title comes from OFF_PHASES, while the
    // detail and `done` come from PHASES.
    const shown = { ...PHASES[phase], ...(off && OFF_PHASES[phase]) };
    setText(dom.gamepadTransitionTitle, (title || shown.title).replace("{mode}", gamepadModeLabel(mode)));
    setText(dom.gamepadTransitionDetail, detail || shown.detail);
    showSteps(phase, shown.done, off);
    // In phases without a button, `close` is hidden and focusing it does nothing. A repeated phase
    // leaves the focus alone.
    if (isNew) (approve.hidden ? close : approve).focus({ preventScroll: true });
    if (phase === "done") hiding = setTimeout(() => setGamepadOverlayPhase(""), DONE_LINGERS_MS);
  }

  return {
    setGamepadOverlayPhase,

    closeGamepadOverlay() {
      const { phase } = state.gamepadOverlay;
      if (phase !== "approve") return setGamepadOverlayPhase("");
      // The phase in the state stays "approve", so a repeated call isn't new and doesn't open the
      // dialog again.
      closed = phase;
      overlay.hidden = true;
      showNotice(true);
      focusOpener();
    },
  };
}
