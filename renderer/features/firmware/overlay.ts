/*
 * Draws the firmware update dialog and runs its buttons. Each render gathers facts from the
 * update's state, lets the current phase turn them into texts and button actions, and writes these
 * to the page; an empty phase hides the dialog. The buttons carry their action's name in a data
 * attribute, which the handlers look up when pressed. Between renders, only the last drawn phase
 * and the element focused before opening are remembered, both to place the focus. The confirmation
 * has to be drawn before the buttons, because its result can block the main one.
 */
import type { FirmwarePhase } from "../../core/state/firmware";
import { setText } from "../../core/texts";
import type { FirmwareContext } from "./context";
import { createDialogActions } from "./dialog-actions";
import { neverStarts } from "./image-repeats";
import {
  type DialogCopy,
  type DialogFacts,
  firmwarePhaseStepStates,
  PHASES,
  type PrimaryAction,
  type SecondaryAction,
} from "./phases";

export interface FirmwareOverlay {
  renderFirmwareOverlay(): void;
  /** Runs the action of the dialog's main button, which depends on the update's progress. */
  handleFirmwarePrimaryAction(): Promise<void>;
  handleFirmwareSecondaryAction(): Promise<void>;
  discardFirmwareUpdate(): Promise<void>;
}

/**
 * Compared with a phase's `stepsDone`: at 2 the bar follows the transfer, above 2 it is full, and
 * below 2 it is empty.
 */
const TRANSFERRING = 2;

/**
 * Creates the dialog of an update. It keeps no state of its own, and is always drawn in full from the update's state.
 */
export function createFirmwareOverlay(context: FirmwareContext): FirmwareOverlay {
  const { state, dom, page, manifest, parts } = context;
  const {
    firmwareUpdateOverlay: overlay,
    firmwareUpdatePrimaryButton: primaryButton,
    firmwareUpdateSecondaryButton: secondaryButton,
    firmwareUpdateCloseButton: closeButton,
    firmwareModelConfirmationToggle: confirmationToggle,
  } = dom;
  const dialog = overlay.querySelector<HTMLElement>('[role="dialog"]');
  const track = dom.firmwareUpdateProgress.parentElement;
  const actions = createDialogActions(context);
  // Empty while the dialog is hidden, so that reopening it in the same phase places the focus
  // again.
  let shownPhase = "";
  // Had the focus when the dialog opened, and may get it back when the dialog closes.
  let opener: Element | null = null;

  // Without a session, `waitsFor` is empty, `runsAgain` and `neverStarts` are false, and
  // `isUnwritten` is true. With one, the keyboard is awaited either as a running app or, at any
  // other stage, as a bootloader.
  function dialogFacts(): DialogFacts {
    const { mode, validationMode, error, diagnostic, message, session, identity } = state.firmwareUpdate;
    return {
      mode,
      validationMode,
      error,
      message,
      target: parts.activeFirmwareTarget(),
      restorableModel: state.firmwareUpdate.restorableModel,
      // After a failed restart, the dialog has more to say.
      runsAgain: session !== null && session.stage !== "prepared" && !diagnostic,
      isUnwritten: !session?.bootloaderModel,
      neverStarts: session !== null && neverStarts(session),
      isCorrection: identity?.status === "model-migration",
      needsLinuxSetup: context.needsLinuxSetup(diagnostic),
      waitsFor: !session ? "" : parts.firmwareStageNeedsApp(session.stage) ? "app" : "bootloader",
      hasKeyboard: page.core.hasDevice(),
      verifiedTarget: parts.verifiedConnectedFirmwareTarget(),
    };
  }

  function showHead(phase: FirmwarePhase, { eyebrow, title, detail }: DialogCopy): void {
    setText(dom.firmwareUpdateEyebrow, eyebrow);
    setText(dom.firmwareUpdateTitle, title);
    setText(dom.firmwareUpdateDetail, detail);
    // The detail often repeats the dialog's text.
    const isNews = phase.endsWith("error") && !detail.includes(state.firmwareUpdate.diagnostic);
    // Blank outside the error phases, which also hides the line, so a diagnostic left in the state
    // doesn't show up in a later phase.
    const diagnostic = isNews ? state.firmwareUpdate.diagnostic : "";
    setText(dom.firmwareUpdateDiagnostic, diagnostic);
    dom.firmwareUpdateDiagnostic.title = diagnostic;
    dom.firmwareUpdateDiagnostic.hidden = !diagnostic;
    // Visible while the user is asked to confirm and as long as the update is busy.
    dom.firmwareUpdateWarning.hidden = phase !== "confirm" && !parts.firmwareUpdateBusy();
  }

  function showModels({ target }: DialogFacts): void {
    const { session, bootloaderModel } = state.firmwareUpdate;
    // The session's model comes first, because the keyboard may be in its bootloader by now and no
    // longer report the model it ran as.
    const current = session?.appModelBefore || parts.firmwareAppModel() || bootloaderModel;
    const name = current ? manifest.firmwareDisplayNameForBModel(current) : "Bootloader recovery";
    setText(dom.firmwareUpdateCurrentModel, name);
    setText(dom.firmwareUpdateTargetModel, target?.displayName ?? "Select below");
  }

  function showProgress(phase: FirmwarePhase, { detail }: DialogCopy): void {
    const { progress, packetIndex, totalPackets, attempt, maxAttempts, message } = state.firmwareUpdate;
    const { stepsDone } = PHASES[phase];
    const isTransferring = stepsDone === TRANSFERRING;
    // With `stepsDone` 1 this gives 0, with 2 the transfer's own progress, and with 3 it gives
    // 100. Phases without `stepsDone` give 0, and their bar and steps are hidden.
    const percent = isTransferring ? progress : (stepsDone ?? 0) > TRANSFERRING ? 100 : 0;
    if (track) {
      track.ariaValueNow = String(percent);
      track.hidden = stepsDone === undefined;
    }
    dom.firmwareUpdateProgress.style.width = `${percent}%`;
    setText(dom.firmwareUpdatePercent, percent);
    const packets = `Packet ${packetIndex.toLocaleString()} of ${totalPackets.toLocaleString()} · attempt ${attempt}/${maxAttempts}`;
    // The dialog's text above often says the same.
    const isReady = !PHASES[phase].busy && !phase.endsWith("error");
    // An idle phase without a message reads "Ready" if it has a detail text. Busy and error phases
    // stay blank instead.
    const news = message === detail ? "" : message || (isReady ? "Ready" : "");
    setText(dom.firmwareUpdatePacket, isTransferring ? packets : news);

    // Typed with plain string keys, because the step names come from the page's `data-step`
    // attributes. A name that the phase doesn't know loses both classes.
    const states: Readonly<Record<string, string>> = firmwarePhaseStepStates(phase);
    dom.firmwareUpdateSteps.hidden = stepsDone === undefined;
    for (const step of dom.firmwareUpdateSteps.querySelectorAll<HTMLElement>("[data-step]")) {
      // This is the step's state, not the transfer's percentage of the same name above.
      const progress = states[step.dataset.step ?? ""];
      step.classList.toggle("is-active", progress === "active");
      step.classList.toggle("is-done", progress === "done");
    }
  }

  /** Returns true while the user still has to say which keyboard it is. */
  function showConfirmation(
    phase: FirmwarePhase,
    { target, isCorrection, validationMode }: DialogFacts,
  ): boolean {
    // Recovery always asks. The confirm phase asks only for a test update or a change of model.
    const isNeeded = phase === "recovery-select" || (phase === "confirm" && (validationMode || isCorrection));
    dom.firmwareModelConfirmation.hidden = !isNeeded;
    // Clears the tick as soon as it isn't needed, so that it can't answer a later question.
    if (!isNeeded) confirmationToggle.checked = false;
    const name = target?.displayName;
    // If the update is both a correction and a test, the correction's text wins.
    const text = isCorrection
      ? `I confirm this is physically a ${name ?? "VO61 keyboard"}, as printed on the keyboard.`
      : validationMode
        ? `I confirm only this physical ${name ?? "OV HE keyboard"} is connected and authorize this test update.`
        : "I confirm the physical keyboard is the target model shown above.";
    setText(dom.firmwareModelConfirmationText, text);
    return isNeeded && !confirmationToggle.checked;
  }

  function showHelp({ help = [] }: DialogCopy, facts: DialogFacts): void {
    dom.firmwareRecoveryModelField.hidden = !help.includes("model choice");
    dom.firmwareUpdateIdentities.hidden = !help.includes("models");
    if (help.includes("models")) showModels(facts);

    const isAwaitingBootloader = help.includes("chooser hint");
    dom.firmwareDeviceChooserHint.hidden = !isAwaitingBootloader;
    // Runs on every render that doesn't wait for the device chooser, so leaving such a phase in
    // any direction settles the beacon.
    if (!isAwaitingBootloader) page.gate.settleFirmwareHidChooserBeacon();

    const offersBackup = help.includes("profile backup");
    dom.firmwareProfileBackup.hidden = !offersBackup;
    // Works from what the page already knows and doesn't ask the keyboard, so it can be repeated
    // on each render.
    if (offersBackup) parts.showOnBoardNote();
    dom.firmwareDownloadProfileButton.disabled = !offersBackup;
    setText(
      dom.firmwareDownloadProfileButton,
      state.firmwareUpdate.profileDownloaded ? "Profile downloaded" : "Download profile JSON",
    );
    dom.firmwareRecoveryHelp.hidden = !help.includes("forced recovery");
  }

  /** Shows the other buttons for a saved update: ways to continue it, and to discard it. */
  function showWaysBack(phase: FirmwarePhase, { primary }: DialogCopy, facts: DialogFacts): void {
    // Phases that ask something are left out: there the user answers the dialog first.
    const isWaiting = facts.waitsFor !== "" && !parts.firmwareUpdateBusy() && !PHASES[phase].asks;
    const canSend = isWaiting && facts.waitsFor === "bootloader";
    // If the main button already connects the bootloader, a second button for it would be a
    // duplicate.
    const isMainWay = primary[1] === "connect-bootloader";
    dom.firmwareUpdateRecoveryButton.hidden = !canSend || isMainWay || facts.neverStarts;
    dom.firmwareUpdateRecoveryButton.disabled = !canSend;
    // The backup can be downloaded only while a bootloader is awaited and the session holds one.
    dom.firmwareUpdateDownloadBackupButton.hidden = !(canSend && state.firmwareUpdate.session?.backupBlob);
    // If the settings can't be restored, the user can finish the update with factory settings.
    const endsOtherwise = phase === "restore-error" && facts.hasKeyboard;
    dom.firmwareUpdateDiscardButton.hidden = !isWaiting || endsOtherwise;
  }

  function showButtons({ primary, secondary, close, help }: DialogCopy, isBlocked: boolean): void {
    // A label without an action means that work is going on: the button is disabled and marked as
    // busy. `isBlocked` also disables it, but without the busy look.
    const [label, action = ""] = primary;
    setText(primaryButton, label);
    primaryButton.dataset.action = action;
    primaryButton.disabled = !action || isBlocked;
    primaryButton.classList.toggle("is-loading", !action);
    primaryButton.ariaBusy = String(!action);
    primaryButton.classList.toggle("is-chooser-action", help?.includes("chooser hint"));

    secondaryButton.hidden = !secondary;
    setText(secondaryButton, secondary?.[0]);
    secondaryButton.dataset.action = secondary?.[1] ?? "";

    // `close` is both the label and the permission: without it, the phase offers no close button.
    closeButton.hidden = !close;
    closeButton.ariaLabel = close ?? "Close";
    closeButton.title = close ?? "Close";
  }

  /** Moves the focus to the button to press next, for users who work with the keyboard alone. */
  function moveFocus(phase: FirmwarePhase): void {
    const { activeElement } = document;
    // The focus may be moved if it is nowhere useful: on nothing visible, on the body, on a
    // disabled control, on the dialog itself or outside the overlay. A control that the user has
    // reached inside the dialog keeps it.
    const isFree =
      !activeElement?.checkVisibility() ||
      activeElement === document.body ||
      activeElement.matches(":disabled") ||
      activeElement === dialog ||
      !overlay.contains(activeElement);
    if (!isFree) return;
    // If the phase asks something, the focus goes to the close button, so that a stray Enter
    // doesn't run the main action.
    const asksFirst = PHASES[phase].asks || primaryButton.disabled;
    const next = asksFirst ? closeButton : primaryButton;
    // While Studio is busy, there is nothing to press.
    (next.hidden ? dialog : next)?.focus({ preventScroll: true });
  }

  function hide(): void {
    // Comes before the early return, so the beacon is settled even if the dialog is already
    // hidden.
    page.gate.settleFirmwareHidChooserBeacon();
    if (overlay.hidden) return;
    // The confirmation was for the dialog's earlier text.
    confirmationToggle.checked = false;
    // Has to be read before hiding, which can take the focus away. If the user is already
    // elsewhere on the page, the focus stays there.
    const held = overlay.contains(document.activeElement) || document.activeElement === document.body;
    overlay.hidden = true;
    shownPhase = "";
    if (held && opener instanceof HTMLElement) opener.focus({ preventScroll: true });
  }

  return {
    renderFirmwareOverlay() {
      const { phase } = state.firmwareUpdate;
      if (!phase) return hide();
      const facts = dialogFacts();
      const copy = PHASES[phase].copy(facts);
      showHead(phase, copy);
      showProgress(phase, copy);
      showHelp(copy, facts);
      showWaysBack(phase, copy, facts);
      const isUnconfirmed = showConfirmation(phase, facts);
      // In recovery, a model must be chosen. If a keyboard is connected, its target must also be
      // verified; with none connected, the choice is enough.
      const isUnknown =
        phase === "recovery-select" && (!facts.target || (facts.hasKeyboard && !facts.verifiedTarget));
      showButtons(copy, isUnconfirmed || isUnknown);

      // Taken only when the dialog opens, and before the focus moves. Later renders would find one
      // of the dialog's own buttons here.
      if (overlay.hidden) opener = document.activeElement;
      overlay.hidden = false;
      // Redraws within a phase, such as for each bit of progress, leave the focus alone. The
      // overlay must be visible by now, or nothing in it could take the focus.
      if (phase !== shownPhase) moveFocus(phase);
      shownPhase = phase;
    },

    discardFirmwareUpdate: () => actions.discard(),
    async handleFirmwarePrimaryAction() {
      // Runs what the button showed at the last render. An empty name, as on a busy button,
      // matches no action and does nothing.
      await actions.primary[primaryButton.dataset.action as PrimaryAction]?.();
    },
    async handleFirmwareSecondaryAction() {
      await actions.secondary[secondaryButton.dataset.action as SecondaryAction]?.();
    },
  };
}
