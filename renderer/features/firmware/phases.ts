/*
 * Turns each phase of a firmware update into what the dialog shows: texts, buttons, whether it can
 * be closed and how far the progress steps are. PHASES holds one entry per phase, and its copy
 * function builds the words from DialogFacts alone, so the same facts give the same dialog. Longer
 * choices live in functions below the table, such as failure for the error phase. Buttons carry
 * action names, not callbacks, so whoever shows the dialog has to carry them out.
 * firmwarePhaseStepStates reads the same table to mark steps as done or active.
 */
import type { FirmwarePhase, FirmwareUpdateState } from "../../core/state/firmware";
import type { FirmwareTarget } from "../../devices/he-keyboard/firmware-manifest";

export type PrimaryAction =
  | "prepare-update"
  | "prepare-recovery"
  | "connect-bootloader"
  | "retry-enter-bootloader"
  | "connect-app"
  | "new-recovery"
  | "retry-profile-restore"
  | "retry-preparation"
  | "retry-update-dialog"
  | "retry-controller"
  | "linux-setup"
  | "close";
export type SecondaryAction = "new-recovery" | "restart-normal-update" | "discard-profile-restore";

/** The facts that decide what the dialog says. */
export interface DialogFacts
  extends Pick<FirmwareUpdateState, "mode" | "validationMode" | "error" | "message" | "restorableModel"> {
  /**
   * Can be null, so a text that names the keyboard needs a fallback.
   */
  readonly target: FirmwareTarget | null;
  /** The keyboard runs the firmware of the other 61-size board. */
  readonly isCorrection: boolean;
  /** A keyboard runs normally, although the update's own was restarted into its bootloader. It may be another one. */
  readonly runsAgain: boolean;
  /** The update hasn't sent anything to its keyboard yet. */
  readonly isUnwritten: boolean;
  /** The keyboard got the whole image more than once, and always returned to its bootloader. */
  readonly neverStarts: boolean;
  /** Linux doesn't let Studio open the keyboard yet. */
  readonly needsLinuxSetup: boolean;
  /** Where the update continues: in the bootloader, or with the keyboard running normally. */
  readonly waitsFor: "" | "bootloader" | "app";
  readonly hasKeyboard: boolean;
  /** The firmware that the connected keyboard can be recovered with. */
  readonly verifiedTarget: FirmwareTarget | null;
}

export interface DialogCopy {
  readonly eyebrow: string;
  readonly title: string;
  readonly detail: string;
  /** The main button. Without an action, Studio itself is busy. */
  readonly primary: readonly [label: string, action?: PrimaryAction];
  /**
   * May be given as undefined outright, so that an entry can choose it with a condition, as
   * awaiting-bootloader does in recovery mode.
   */
  readonly secondary?: readonly [label: string, action: SecondaryAction] | undefined;
  /** The close button's label. Without it, the dialog can't be closed. */
  readonly close?: "Close" | "Cancel";
  readonly help?: readonly Help[];
}

/** Parts of the dialog that only some steps need. */
export type Help = "models" | "model choice" | "profile backup" | "chooser hint" | "forced recovery";

/**
 * In PHASES, each entry with busy also returns a primary label without an action and no close
 * label, so such a step offers nothing to press. Keep the three together when a step becomes busy
 * or stops being so.
 */
interface Phase {
  /** The user can't interrupt this step. */
  readonly busy?: true;
  /** The step asks a question. An Enter key that is still held down must not answer it. */
  readonly asks?: true;
  /** The number of finished steps, of the dialog's four. Without it, no step is running. */
  readonly stepsDone?: number;
  readonly copy: (facts: DialogFacts) => DialogCopy;
}

export const LINUX_BLOCKS =
  "Linux doesn't let Studio use this keyboard yet. Press One-time USB setup and follow its steps. Then the update continues.";
const UPDATE = "Firmware update";
const MEANWHILE =
  "This takes a few minutes, and you can't type on the keyboard until it is done. If the cable comes loose, plug it in again and the update continues.";

/** Everything that the dialog needs to know about each step of an update. */
export const PHASES: Readonly<Record<FirmwarePhase, Phase>> = {
  confirm: {
    asks: true,
    // The spread brings eyebrow, detail and primary; the title is built here. A target named X
    // with version 1.2 gives "X 1.2", and without a target the trim removes the space left after
    // "Keyboard".
    copy: (facts) => ({
      ...confirmation(facts),
      title: `${facts.target?.displayName ?? "Keyboard"} ${facts.target?.version ?? ""}`.trim(),
      close: "Cancel",
      help: ["profile backup"],
    }),
  },

  "recovery-select": {
    asks: true,
    copy: (facts) => ({
      eyebrow: "Bootloader recovery",
      title: "Choose the physical keyboard",
      detail: recoveryDetail(facts),
      primary: ["Prepare recovery", "prepare-recovery"],
      close: "Cancel",
      help: ["models", "model choice"],
    }),
  },

  preparing: {
    busy: true,
    stepsDone: 0,
    copy: () => ({
      eyebrow: UPDATE,
      title: "Preparing update…",
      detail: "Checking the firmware and saving everything needed to finish safely.",
      primary: ["Preparing"],
    }),
  },

  "checking-availability": {
    busy: true,
    stepsDone: 0,
    copy: () => ({
      eyebrow: UPDATE,
      title: "Checking the keyboard…",
      detail: "Restoring the live keyboard connection and rechecking the exact firmware target.",
      primary: ["Checking"],
    }),
  },

  "availability-error": {
    // An error can be an empty string, hence || and not ??, which would show an empty text. Other
    // entries rely on the same rule.
    copy: ({ error }) => ({
      eyebrow: "Update not started",
      title: "The update could not open",
      detail: error || "Studio could not reverify the connected keyboard. No firmware was written.",
      primary: ["Try again", "retry-update-dialog"],
      close: "Close",
    }),
  },

  switching: {
    busy: true,
    stepsDone: 1,
    copy: () => ({
      eyebrow: UPDATE,
      title: "Restarting keyboard…",
      detail:
        "Typing and lighting may pause now. Keep the keyboard connected; no firmware is written until the protected updater is ready.",
      primary: ["Restarting"],
    }),
  },

  "bootloader-entry-error": {
    // There are three cases. While no keyboard runs again, the error or a default is shown. Once
    // one does, advice takes the place of the error: with nothing written yet, it says that the
    // keyboard works as before; otherwise it asks the user to make sure that this is the right
    // keyboard.
    copy: ({ error, runsAgain, isUnwritten }) => ({
      eyebrow: "Connect keyboard updater",
      title: "Restart the keyboard into update mode",
      detail: !runsAgain
        ? error || "The keyboard is still in normal mode. Restart it once more; no firmware has been written."
        : isUnwritten
          ? "Your keyboard works as before. No firmware was written. To continue the update, restart the keyboard. If you are updating another one, unplug this one."
          : "A keyboard of this model was plugged in. If it isn't the one that is being updated, unplug it. Otherwise, restart it to continue.",
      primary: ["Restart keyboard", "retry-enter-bootloader"],
      close: "Close",
      help: ["forced recovery"],
    }),
  },

  "awaiting-bootloader": {
    stepsDone: 1,
    // The spread picks title, detail and buttons by mode. In recovery mode, a normal update can be
    // restarted only while a keyboard is connected; in update mode there is no second button at
    // all.
    copy: ({ mode, hasKeyboard }) => ({
      eyebrow: "Connect keyboard updater",
      ...(mode === "recovery"
        ? {
            title: "Select the recovery device",
            detail:
              "If RGB is off and the chooser lists Unknown Device (2E3C:2F00), keep the keyboard connected and select it now. If it is not listed, disconnect USB, hold S + C + G, then reconnect while holding all three keys.",
            primary: ["Choose recovery device", "connect-bootloader"],
            secondary: hasKeyboard ? ["Restart normal update", "restart-normal-update"] : undefined,
          }
        : {
            title: "Select the unknown device",
            detail:
              "Plug the keyboard in if you unplugged it. In the device chooser, select Unknown Device (2E3C:2F00): this is your keyboard in firmware-update mode, and is safe to connect.",
            primary: ["Choose unknown device", "connect-bootloader"],
          }),
      close: "Close",
      help: ["chooser hint", "forced recovery"],
    }),
  },

  querying: {
    busy: true,
    stepsDone: 1,
    copy: () => ({
      eyebrow: UPDATE,
      title: "Checking update…",
      detail: "Confirming the keyboard before installation starts.",
      primary: ["Checking"],
    }),
  },

  flashing: {
    busy: true,
    stepsDone: 2,
    copy: () => ({
      eyebrow: "Installing firmware",
      title: "Installing update…",
      detail: "Keep the keyboard connected until installation reaches 100%.",
      primary: ["Installing"],
    }),
  },

  rebooting: {
    busy: true,
    stepsDone: 3,
    copy: () => ({
      eyebrow: "Almost done",
      title: "Restarting keyboard…",
      detail: "Orvanta Studio is waiting for the updated keyboard to reconnect.",
      primary: ["Waiting"],
    }),
  },

  "awaiting-app": {
    stepsDone: 3,
    // An error replaces the instructions. Without one, the target vo61he-pl gets its own text,
    // because the chooser may list it under the name of another model.
    copy: ({ target, error }) => ({
      eyebrow: "Reconnect keyboard",
      title: "Approve the normal keyboard",
      detail:
        error ||
        (target?.id === "vo61he-pl"
          ? "Plug the keyboard in if you unplugged it. Press below and select the paired VO61 keyboard. If the chooser shows VO61HE-AL, that is normal because the models share common PCB features. Studio will continue as VO61HE-PL."
          : "Plug the keyboard in if you unplugged it. If Orvanta Studio does not reconnect automatically, press below and choose the OV HE configuration device."),
      primary: ["Reconnect keyboard", "connect-app"],
      close: "Close",
    }),
  },

  finalizing: {
    busy: true,
    stepsDone: 3,
    copy: () => ({
      eyebrow: "Finishing update",
      title: "Applying final settings…",
      detail: "Verifying the installed firmware and preparing your saved profile.",
      primary: ["Verifying"],
    }),
  },

  restoring: {
    busy: true,
    stepsDone: 3,
    copy: ({ message }) => ({
      eyebrow: "Restoring profile",
      title: "Applying your saved settings…",
      detail: message || "Restoring compatible profile settings with hardware read-back.",
      primary: ["Restoring"],
    }),
  },

  "restore-error": {
    stepsDone: 3,
    // Retrying and loading factory settings are offered only with a connected keyboard. Without
    // one, the only action is connect-app. unrestoredDetail looks at the same fact, so text and
    // buttons agree.
    copy: (facts) => ({
      eyebrow: "Firmware installed",
      title: "Your settings aren't restored yet",
      detail: unrestoredDetail(facts),
      ...(facts.hasKeyboard
        ? {
            primary: ["Try again", "retry-profile-restore"],
            secondary: ["Use factory settings", "discard-profile-restore"],
          }
        : { primary: ["Reconnect keyboard", "connect-app"] }),
      close: "Close",
    }),
  },

  "factory-settings-reset": {
    busy: true,
    stepsDone: 3,
    copy: () => ({
      eyebrow: "Finishing update",
      title: "Loading factory settings…",
      detail: "Resetting keyboard settings and rebuilding the Default profile from the new firmware.",
      primary: ["Resetting"],
    }),
  },

  "controller-error": {
    stepsDone: 3,
    copy: ({ error }) => ({
      eyebrow: "Firmware installed",
      title: "Controller setup did not finish",
      detail:
        error ||
        "The firmware is running, but the active controller bank has not passed mapping verification yet.",
      primary: ["Retry controller setup", "retry-controller"],
      close: "Close",
    }),
  },

  error: { copy: failure },

  done: {
    // There is no close label, as the primary button itself carries the close action. Without
    // stepsDone, no step is marked any more either.
    copy: ({ target, message }) => ({
      eyebrow: "Update complete",
      title: `${target?.displayName ?? "Keyboard"} is ready`,
      detail: message || "Firmware installed and verified successfully.",
      primary: ["Done", "close"],
    }),
  },
};

/**
 * Words for the confirm phase, without a title, which the caller adds. The two choices rank their
 * flags differently: if both are set, the text is that of the correction and the button says
 * "Install test update".
 */
function confirmation({ target, isCorrection, validationMode }: DialogFacts) {
  const name = target?.displayName;
  const detail = isCorrection
    ? `Install the exact firmware for this physical ${name ?? "VO61 keyboard"}. ${MEANWHILE} Confirm the printed model below before continuing.`
    : validationMode
      ? `Install the ${name ?? "keyboard"} test firmware. ${MEANWHILE}`
      : `Install the latest firmware. ${MEANWHILE}`;
  const [eyebrow, label] = validationMode
    ? ["Firmware test", "Install test update"]
    : isCorrection
      ? ["Firmware correction", "Correct firmware"]
      : [UPDATE, "Update firmware"];
  // The const assertion keeps "prepare-update" a literal and primary a pair. As no return type is
  // declared, they would otherwise widen and no longer fit DialogCopy.
  return { eyebrow, detail, primary: [label, "prepare-update"] } as const;
}

/**
 * Copy of the error phase. The order of the checks matters: first whether there is an update to
 * continue at all, then the two causes that reconnecting doesn't solve, and last the plain
 * reconnect. It has to stay a function declaration, because PHASES refers to it while the module
 * loads, before this line is reached.
 */
function failure({ error, mode, waitsFor, neverStarts, needsLinuxSetup }: DialogFacts): DialogCopy {
  if (!waitsFor) {
    return {
      eyebrow: "Update not started",
      title: "Preparation stopped safely",
      detail:
        error || "No firmware was written. Keep the normal keyboard connected and try the preparation again.",
      primary: [mode === "recovery" ? "Choose recovery model" : "Retry update", "retry-preparation"],
      close: "Close",
      help: mode === "recovery" ? ["forced recovery"] : [],
    };
  }
  const paused = { eyebrow: "Update paused", close: "Close" } as const;
  // Here the reconnect button is left out even if waitsFor is "bootloader". The same image has
  // already been sent more than once, so new-recovery is the only way on.
  if (neverStarts) {
    return {
      ...paused,
      title: "The keyboard doesn't start",
      detail: error,
      primary: ["Choose recovery model", "new-recovery"],
      help: ["models"],
    };
  }
  const title = "The update needs attention";
  // The fixed Linux text replaces the error, and there is no second button beside the setup. This
  // holds for both values that waitsFor can still have here.
  if (needsLinuxSetup) {
    return { ...paused, title, detail: LINUX_BLOCKS, primary: ["One-time USB setup", "linux-setup"] };
  }
  return {
    ...paused,
    title,
    detail: error || "Reconnect the keyboard and continue. Your saved update can resume safely.",
    primary:
      waitsFor === "app"
        ? ["Reconnect keyboard", "connect-app"]
        : ["Reconnect bootloader", "connect-bootloader"],
    secondary: ["Choose recovery model", "new-recovery"],
    help: ["forced recovery"],
  };
}

function recoveryDetail({ hasKeyboard, verifiedTarget, target, restorableModel }: DialogFacts): string {
  // A running keyboard without a verified target blocks recovery, so this returns before any
  // advice on choosing a model.
  if (hasKeyboard && !verifiedTarget) {
    return "The connected APP did not return a supported B-model, so recovery cannot be prepared while it is connected. Enter S + C + G bootloader mode first.";
  }
  const detail = verifiedTarget
    ? `Studio verified ${verifiedTarget.displayName} from the connected APP and locked recovery to that same firmware target. To recover another keyboard, unplug this one first.`
    : "The bootloader cannot prove the physical board model. Select the model printed on the keyboard before installing recovery firmware.";
  // restorableModel has three cases. With an empty string the settings are lost whatever the
  // target is, null gives no warning, and a model gives one only if there is a target with another
  // layout. With "A" and a target of layout "B" the warning is added, with "A" and "A" it isn't.
  const isLost = restorableModel === "" || (restorableModel && target && target.layout !== restorableModel);
  return isLost
    ? `${detail} This erases the keyboard's macros, combos, advanced keys and hidden key colors.`
    : detail;
}

function unrestoredDetail({ error, hasKeyboard }: DialogFacts): string {
  // Relies on the wording at the start of the error, in upper or lower case. Whoever rewords that
  // error has to change this pattern too, or the user no longer sees the reason, since the texts
  // below don't include the error.
  if (/^factory settings could not be loaded/i.test(error)) {
    return hasKeyboard
      ? `${error} Keep the keyboard connected and press Use factory settings again.`
      : `${error} Reconnect the keyboard to try again.`;
  }
  return hasKeyboard
    ? "The new firmware is installed, but some of your saved settings couldn't be restored. Try again, or finish with factory settings. Your profiles are safe."
    : "The new firmware is installed, but some of your saved settings couldn't be restored. Reconnect the keyboard to try again.";
}

/**
 * The numbers in PHASES count from the start of this list, so inserting or moving a step changes
 * what each stepsDone means.
 */
const STEPS = ["backup", "bootloader", "flash", "restore"] as const;

export type StepStates = Partial<Record<(typeof STEPS)[number], "active" | "done">>;

/**
 * Steps that haven't begun get no key, rather than a third value. A phase without stepsDone gives
 * an empty object.
 */
export function firmwarePhaseStepStates(phase: FirmwarePhase): StepStates {
  const done = PHASES[phase].stepsDone;
  // Compared with undefined because 0 is a real value: the first step is then active.
  if (done === undefined) return {};
  // Takes the finished steps and the one after them. With stepsDone 2, the slice holds backup,
  // bootloader and flash; places 0 and 1 are below 2 and therefore done, place 2 is active, and
  // restore is left out.
  return Object.fromEntries(
    STEPS.slice(0, done + 1).map((step, place) => [step, place < done ? "done" : "active"]),
  );
}
