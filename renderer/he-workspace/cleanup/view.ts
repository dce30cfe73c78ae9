/*
 * Turns the Clean up mode fields of the studio state into texts and flags, then puts them on the
 * toggle, the status note and the page. The first step derives a plain object, so the precedence
 * between busy, active, another keyboard's backup and recovery is settled in one place; the second
 * step does the DOM writes. Nothing is remembered between calls, so the display has to be drawn
 * again after one of these fields changes.
 */
import { inUserWords } from "../../core/error-words";
import type { Studio } from "../../core/page";
import type { StudioState } from "../../core/state";
import { setText } from "../../core/texts";
import { backupOfAnother } from "./holds-keys";

interface CleanupView {
  readonly toggleText: "Wait" | keyof typeof TOGGLE_LABELS;
  readonly toggleLabel: string;
  readonly enabled: boolean;
  readonly isRecovery: boolean;
  readonly hasStatus: boolean;
  readonly title: string;
  readonly detail: string;
}

/** Returns what the switch and the note over the keyboard say. */
function cleanupView(state: StudioState): CleanupView {
  const { cleanupModeActive: active, cleanupModeBusy: busy } = state;
  // An active mode can be switched off without a connection, but switching it on or restoring
  // needs one. While busy, neither is possible.
  const enabled = !busy && (state.connected || active);
  // There is room for one backup, and another keyboard's is using it. This keyboard works as usual.
  const another = !busy && backupOfAnother(state) !== null;
  // Leave out the usual advice, because the user can try again with "Restore".
  const silence = /\w+ timed out \(\d+ms\)/g;
  // The timeout is replaced before the general translation sees it: "sendCommand timed out
  // (5000ms)" becomes "The keyboard didn't answer."
  const message = inUserWords(state.cleanupModeMessage.replace(silence, "The keyboard didn't answer."));
  const isRecovery = state.cleanupModeRecoveryPending && !active && !another;
  // The order decides. With a recovery pending and another keyboard's backup stored, the toggle
  // says "Delete backup", because `isRecovery` is already false then.
  const resting = active ? "On" : another ? "Delete backup" : isRecovery ? "Restore" : "Off";
  const working = state.cleanupModePhase === "restoring" ? "Restoring keys" : "Preparing keys";
  const settled = active ? "Keys paused" : isRecovery ? "Recovery needed" : "Clean up mode";
  const advice = active ? "Use the mouse toggle to restore them" : "Connect the keyboard and try again";
  return {
    toggleText: busy ? "Wait" : resting,
    toggleLabel: TOGGLE_LABELS[resting],
    enabled,
    isRecovery,
    hasStatus: active || busy || isRecovery || message !== "",
    title: busy ? working : settled,
    detail: message ? message + (isRecovery && enabled ? " Use Restore to try again." : "") : advice,
  };
}

/**
 * The keys double as the toggle's visible text. "Wait" has no entry, so a busy toggle keeps the
 * label of the state underneath.
 */
const TOGGLE_LABELS = {
  On: "Disable Clean up mode with the mouse and restore keyboard mappings",
  Restore: "Restore the saved keyboard mappings",
  "Delete backup": "Another keyboard's keys are still paused. Delete its backup to use Clean up mode here",
  Off: "Enable Clean up mode",
} as const;

export function showCleanupMode({ state, dom, page }: Studio): void {
  const { cleanupModeActive: active, cleanupModeBusy: busy } = state;
  const { toggleText, toggleLabel, enabled, isRecovery, hasStatus, title, detail } = cleanupView(state);
  const { cleanupModeToggle: toggle, cleanupModeStatus: status } = dom;

  toggle.classList.toggle("is-active", active);
  toggle.classList.toggle("is-recovery", isRecovery);
  toggle.ariaPressed = String(active);
  toggle.ariaBusy = String(busy);
  toggle.ariaLabel = toggleLabel;
  toggle.title = toggleLabel;
  toggle.disabled = !enabled;
  setText(toggle.querySelector(".keyboard-3d-toggle-state"), toggleText);

  status.hidden = !hasStatus;
  status.classList.toggle("is-recovery", isRecovery);
  status.classList.toggle("is-busy", busy);
  setText(dom.cleanupModeStatusTitle, title);
  setText(dom.cleanupModeStatusDetail, detail);
  // Keys that couldn't be restored are still paused.
  const paused = active || (isRecovery && state.connected);
  for (const element of [dom.keyboardWrap, document.body]) {
    element.classList.toggle("is-cleanup-mode", paused);
  }
  page.keymap.renderRemapPalette();
}
