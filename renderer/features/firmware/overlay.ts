import type { FirmwareContext } from "./context";
import { createDialogActions } from "./dialog-actions";
import {
  type DialogCopy,
  type DialogFacts,
  firmwareDialogCopy,
  firmwarePhaseStepStates,
  type PrimaryAction,
  type SecondaryAction,
} from "./dialog-copy";

export interface FirmwareOverlay {
  renderFirmwareOverlay(): void;
  /** What the dialog's buttons do depends on how far the update is. */
  handleFirmwarePrimaryAction(): Promise<void>;
  handleFirmwareSecondaryAction(): Promise<void>;
  giveUpFirmwareUpdate(): Promise<void>;
}

/** Nothing is under way in these. */
const WITHOUT_PROGRESS = [
  "confirm",
  "recovery-select",
  "availability-error",
  "bootloader-entry-error",
  "error",
  "done",
];
/** These put a question, which an Enter key that is still held must not answer. */
const QUESTIONS = ["confirm", "recovery-select"];

/** The dialog of an update: drawn in full from the update's state, of which it keeps none. */
export function createFirmwareOverlay(context: FirmwareContext): FirmwareOverlay {
  const { state, dom, page, manifest, texts, parts } = context;
  const { setText } = texts;
  const {
    firmwareUpdateOverlay: overlay,
    firmwareUpdatePrimaryButton: primaryButton,
    firmwareUpdateSecondaryButton: secondaryButton,
    firmwareUpdateCloseButton: closeButton,
    firmwareModelConfirmationToggle: confirmationToggle,
  } = dom;
  const track = dom.firmwareUpdateProgress.parentElement;
  const actions = createDialogActions(context);
  let shownPhase = "";
  let opener: Element | null = null;

  function dialogFacts(): DialogFacts {
    const { mode, validationMode, error, diagnostic, message, session, identity } = state.firmwareUpdate;
    return {
      mode,
      validationMode,
      error,
      message,
      target: parts.activeFirmwareTarget(),
      // A restart that failed has more to say.
      runsAgain: Boolean(session?.bootloaderModel) && page.core.hasDevice() && !diagnostic,
      isCorrection: identity?.status === "model-migration",
      waitsFor: !session ? "" : parts.firmwareStageNeedsApp(session.stage) ? "app" : "bootloader",
      hasKeyboard: page.core.hasDevice(),
      verifiedTarget: parts.verifiedConnectedFirmwareTarget(),
    };
  }

  function showHead(phase: string, { eyebrow, title, detail }: DialogCopy): void {
    setText(dom.firmwareUpdateEyebrow, eyebrow);
    setText(dom.firmwareUpdateTitle, title);
    setText(dom.firmwareUpdateDetail, detail);
    // Often it is what the dialog says anyway.
    const isNews = /(^|-)error$/.test(phase) && state.firmwareUpdate.diagnostic !== detail;
    const diagnostic = isNews ? state.firmwareUpdate.diagnostic : "";
    setText(dom.firmwareUpdateDiagnostic, diagnostic);
    dom.firmwareUpdateDiagnostic.title = diagnostic;
    dom.firmwareUpdateDiagnostic.hidden = !diagnostic;
    dom.firmwareUpdateWarning.hidden = phase === "done";
  }

  function showModels({ target }: DialogFacts): void {
    const { session, bootloaderModel } = state.firmwareUpdate;
    const current = session?.appModelBefore || parts.firmwareAppModel() || bootloaderModel;
    const name = current ? manifest.firmwareDisplayNameForBModel(current) : "Bootloader recovery";
    setText(dom.firmwareUpdateCurrentModel, name);
    setText(dom.firmwareUpdateTargetModel, target?.displayName ?? "Select below");
  }

  function showProgress(phase: string): void {
    const update = state.firmwareUpdate;
    const percent = Math.min(100, Math.max(0, Number(update.progress) || 0));
    if (track) {
      track.ariaValueNow = String(percent);
      track.hidden = WITHOUT_PROGRESS.includes(phase);
    }
    dom.firmwareUpdateProgress.style.width = `${percent}%`;
    setText(dom.firmwareUpdatePercent, percent);
    const { packetIndex, totalPackets, attempt, maxAttempts, message } = update;
    const packets = `Packet ${packetIndex.toLocaleString()} of ${totalPackets.toLocaleString()} · attempt ${attempt}/${maxAttempts}`;
    setText(dom.firmwareUpdatePacket, totalPackets > 0 ? packets : message || "Ready");

    const states: Readonly<Record<string, string>> = firmwarePhaseStepStates(phase);
    dom.firmwareUpdateSteps.hidden = WITHOUT_PROGRESS.includes(phase);
    for (const step of dom.firmwareUpdateSteps.querySelectorAll<HTMLElement>("[data-step]")) {
      const progress = states[step.dataset.step ?? ""];
      step.classList.toggle("is-active", progress === "active");
      step.classList.toggle("is-done", progress === "done");
    }
  }

  /** True while the person still has to say which keyboard it is. */
  function showConfirmation(phase: string, { target, isCorrection, validationMode }: DialogFacts): boolean {
    const isNeeded = phase === "recovery-select" || (phase === "confirm" && (validationMode || isCorrection));
    dom.firmwareModelConfirmation.hidden = !isNeeded;
    if (!isNeeded) confirmationToggle.checked = false;
    const name = target?.displayName;
    const text = isCorrection
      ? `I confirm this is physically a ${name ?? "VO61 keyboard"}, as printed on the keyboard.`
      : validationMode
        ? `I confirm only this physical ${name ?? "OV HE keyboard"} is connected and authorize this test update.`
        : "I confirm the physical keyboard is the target model shown above.";
    setText(dom.firmwareModelConfirmationText, text);
    return isNeeded && !confirmationToggle.checked;
  }

  /** What helps in this phase only. */
  function showHelp(phase: string, facts: DialogFacts): void {
    const { mode, profileDownloaded, session } = state.firmwareUpdate;
    const isBusy = parts.firmwareUpdateBusy();
    const isChoosing = phase === "recovery-select";
    dom.firmwareUpdateIdentities.hidden = !isChoosing;
    dom.firmwareRecoveryModelField.hidden = !isChoosing;
    if (isChoosing) showModels(facts);

    const isAwaitingBootloader = phase === "awaiting-bootloader";
    dom.firmwareDeviceChooserHint.hidden = !isAwaitingBootloader;
    if (!isAwaitingBootloader) page.gate.settleFirmwareHidChooserBeacon();

    const offersBackup = phase === "confirm" && mode === "update";
    dom.firmwareProfileBackup.hidden = !offersBackup;
    if (offersBackup) parts.showOnBoardNote();
    dom.firmwareDownloadProfileButton.disabled = !offersBackup || isBusy;
    setText(
      dom.firmwareDownloadProfileButton,
      profileDownloaded ? "Profile downloaded" : "Download profile JSON",
    );

    const needsForce =
      ["bootloader-entry-error", "awaiting-bootloader"].includes(phase) ||
      (phase === "error" && (mode === "recovery" || facts.waitsFor !== ""));
    dom.firmwareRecoveryHelp.hidden = !needsForce;

    const canReconnect = facts.waitsFor === "bootloader" && phase !== "done";
    dom.firmwareUpdateRecoveryButton.hidden = !canReconnect;
    dom.firmwareUpdateRecoveryButton.disabled = !canReconnect || isBusy;
    // Factory settings end an update whose settings can't be restored.
    const canGiveUp =
      facts.waitsFor !== "" &&
      !isBusy &&
      phase !== "done" &&
      !(phase === "restore-error" && facts.hasKeyboard);
    dom.firmwareUpdateGiveUpButton.hidden = !canGiveUp;
    dom.firmwareUpdateDownloadBackupButton.hidden = !(canReconnect && session?.backupBlob);
  }

  function showButtons(phase: string, { primary, secondary, close }: DialogCopy, isBlocked: boolean): void {
    const [label, action = ""] = primary;
    setText(primaryButton, label);
    primaryButton.dataset.action = action;
    primaryButton.disabled = !action || isBlocked;
    primaryButton.classList.toggle("is-loading", !action);
    primaryButton.ariaBusy = String(!action);
    primaryButton.classList.toggle("is-chooser-action", phase === "awaiting-bootloader");

    secondaryButton.hidden = !secondary;
    setText(secondaryButton, secondary?.[0]);
    secondaryButton.dataset.action = secondary?.[1] ?? "";

    closeButton.hidden = !close;
    closeButton.ariaLabel = close ?? "Close";
    closeButton.title = close ?? "Close";
  }

  /** Who uses the keyboard alone finds what to press next. */
  function moveFocus(phase: string): void {
    const { activeElement } = document;
    const isFree =
      !activeElement?.checkVisibility() ||
      activeElement === document.body ||
      activeElement.matches(":disabled") ||
      !overlay.contains(activeElement);
    if (!isFree) return;
    const asksFirst = QUESTIONS.includes(phase) || primaryButton.disabled;
    (asksFirst ? closeButton : primaryButton).focus({ preventScroll: true });
  }

  function hide(): void {
    page.gate.settleFirmwareHidChooserBeacon();
    if (overlay.hidden) return;
    // Confirmed was what the dialog said then.
    confirmationToggle.checked = false;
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
      const copy = firmwareDialogCopy(phase, facts);
      showHead(phase, copy);
      showProgress(phase);
      showHelp(phase, facts);
      const isUnconfirmed = showConfirmation(phase, facts);
      const isUnknown = phase === "recovery-select" && facts.hasKeyboard && !facts.verifiedTarget;
      showButtons(phase, copy, isUnconfirmed || isUnknown);

      if (overlay.hidden) opener = document.activeElement;
      overlay.hidden = false;
      if (phase !== shownPhase) moveFocus(phase);
      shownPhase = phase;
    },

    giveUpFirmwareUpdate: () => actions.giveUp(),
    async handleFirmwarePrimaryAction() {
      await actions.primary[primaryButton.dataset.action as PrimaryAction]?.();
    },
    async handleFirmwareSecondaryAction() {
      await actions.secondary[secondaryButton.dataset.action as SecondaryAction]?.();
    },
  };
}
