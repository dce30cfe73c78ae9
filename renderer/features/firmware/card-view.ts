/*
 * Turns what is known about the connected keyboard, or about an update that was left unfinished,
 * into the texts and the button state of the firmware card. Both exported functions only compute a
 * `CardView` from their arguments; they neither read the device nor change any state. In
 * `firmwareCardView` the cases are early returns, so their order is their priority: missing or
 * blocked identity, model correction, trial, version, and finally the ordinary update.
 * `savedUpdateCardView` covers a saved session instead, and leaves the button enabled in both of
 * its cases so that the update can be resumed.
 */
import type { FirmwareSession } from "../../core/state/firmware";
import {
  type FirmwareIdentity,
  type FirmwareTarget,
  firmwareUpdateIsActionable,
} from "../../devices/he-keyboard/firmware-manifest";

/** The texts on the card of the connected keyboard. Without a description, its line is hidden. */
export interface CardView {
  readonly status: string;
  readonly description?: string;
  readonly button: string;
  readonly enabled: boolean;
}

export interface CardFacts {
  /** The keyboard is connected, and its device data was read. */
  readonly hasRead: boolean;
  /** The keyboard's firmware is one that the target may replace. */
  readonly verified: boolean;
  /** The page's address asks for a trial installation. */
  readonly validation: boolean;
  readonly busy: boolean;
}

export function firmwareCardView(identity: FirmwareIdentity, facts: CardFacts): CardView {
  // Has to come first: until the keyboard was read, nothing in `identity` is looked at.
  if (!facts.hasRead) {
    return {
      status: "Connect and read keyboard",
      description: "The updater verifies the exact keyboard model before offering firmware.",
      button: "Update firmware",
      enabled: false,
    };
  }
  const { target, reportedTarget, versionStatus } = identity;
  // Blocks ahead of the trial case, so the page's address can't get round a failed model check.
  // Below this point, `target` is known to exist.
  if (!target || !facts.verified || identity.blocked) {
    return {
      status: "Firmware model blocked",
      description:
        "Studio will not install firmware unless the locked connected model and APP B-model match exactly. Reconnect the keyboard to verify it again.",
      button: "Update unavailable",
      enabled: false,
    };
  }
  const { displayName: name, version } = target;
  const enabled = !facts.busy;
  const isCorrection = identity.status === "model-migration";
  const isActionable = firmwareUpdateIsActionable(identity);
  const hasImage = target.sha256 !== "";
  // A correction without an image isn't offered here. It skips both version cases below and,
  // unless a trial is requested, ends as "Update withheld".
  if (isCorrection && hasImage) {
    const running = reportedTarget?.displayName ?? "the other VO61 model";
    return {
      status: `${name} firmware correction`,
      description: `This physical ${name} is running ${running} firmware. Install its exact ${version} image to correct the firmware and LED topology.`,
      button: `Install ${name} ${version}`,
      enabled,
    };
  }
  // Stands before the version cases, so a trial is offered even if the keyboard already runs this
  // version or a newer one.
  if (facts.validation) {
    return {
      status: `${name} test update`,
      description: `Firmware ${version} is ready to test on this keyboard.`,
      button: `Test update to ${version}`,
      enabled,
    };
  }
  // A newer version that is still actionable passes through, and gets the ordinary offer if there
  // is an image.
  if (!isCorrection && versionStatus === "newer" && !isActionable) {
    return {
      status: "Newer firmware installed",
      description:
        "The connected keyboard is newer than the bundled production release. Downgrades are blocked.",
      button: "Downgrade blocked",
      enabled: false,
    };
  }
  if (!isCorrection && versionStatus === "current") {
    return { status: "Up to date", button: "Firmware up to date", enabled: false };
  }
  // A missing image withholds the update in any case, whereas the status "withheld" gives way to
  // an actionable identity.
  if (!hasImage || (versionStatus === "withheld" && !isActionable)) {
    return {
      status: "Update withheld",
      description:
        target.withheldReason ?? "The bundled image is not offered to this keyboard's installed firmware.",
      button: "Keeping installed firmware",
      enabled: false,
    };
  }
  return {
    status: "Update available",
    description: target.isAssigned
      ? `Install the exact firmware image assigned to ${name}.`
      : "Adds the latest optimized proportional Xbox/XInput stick and trigger output.",
    button: `Update to ${version}`,
    enabled,
  };
}

/**
 * Returns the card for an update that isn't finished. With `isOther`, it belongs to another keyboard than the connected
 * one.
 */
export function savedUpdateCardView(
  session: FirmwareSession,
  target: FirmwareTarget | null,
  isOther: boolean,
): CardView {
  const isRecovery = session.mode === "recovery";
  // Checked before the session's mode, because neither an update nor a recovery can go on with the
  // wrong keyboard.
  if (isOther) {
    const name = target?.displayName ?? "another keyboard";
    return {
      status: `${name}: update not finished`,
      description: `This update is for ${name}, not for the connected keyboard. Connect ${name} to continue, or discard the update.`,
      button: "Resume firmware update",
      enabled: true,
    };
  }
  return {
    status: isRecovery ? "Manual recovery ready" : "Update session ready",
    description: savedUpdateDescription(session, target),
    button: "Resume firmware update",
    enabled: true,
  };
}

function savedUpdateDescription(session: FirmwareSession, target: FirmwareTarget | null): string {
  // The backup decides first, so a recovery session that has one gets this text, not the one about
  // recovery mode.
  if (session.backupBlob) {
    return "Continue the saved update. The verified firmware and pre-update recovery backup are stored in this app.";
  }
  if (session.mode === "recovery") {
    return "Continue the saved recovery. Enter S + C + G recovery mode first; afterwards the keyboard gets its saved profile back.";
  }
  // Without a target this doesn't match, and the general text at the end is used.
  if (target?.preUpdateBackup === "portable-profile") {
    return `Continue the saved ${target.displayName} update. The verified firmware and portable Studio profile are stored in this app.`;
  }
  return "Continue the saved test update. The verified firmware and the keyboard's profile are stored in this app.";
}
