import type { FirmwareSession } from "../../core/state/firmware";

type Saved = Pick<FirmwareSession, "onBoardActions" | "lostActions" | "keyColors">;

export interface DiscardFacts {
  readonly waitsFor: "" | "bootloader" | "app";
  /** The update's own keyboard is connected and runs normally. */
  readonly hasKeyboard: boolean;
  readonly session: (Saved & Pick<FirmwareSession, "mode" | "bootloaderModel" | "backupBlob">) | null;
}

/** Returns the question whether to discard the update, with the consequences for the keyboard in its present state. */
export function discardQuestion({ waitsFor, hasKeyboard, session }: DiscardFacts): string {
  // The keyboard still has its firmware and all its settings.
  const isUnwritten = session?.mode === "update" && !session.bootloaderModel && waitsFor === "bootloader";
  const lines = [`Discard this update? ${meaning(waitsFor, hasKeyboard, isUnwritten)}`];
  const deleted = session && !isUnwritten ? unrestoredSettings(session) : [];
  if (deleted.length > 0) {
    lines.push(`This also deletes these settings, which aren't in any profile: ${deleted.join(", ")}.`);
  }
  if (session?.backupBlob) {
    // Once the new firmware is installed, the dialog doesn't offer the backup any more.
    const canKeep = waitsFor === "bootloader" ? " To keep it, press Cancel, then Download backup." : "";
    lines.push(`This also deletes the backup of the keyboard's memory.${canKeep}`);
  }
  return lines.join("\n\n");
}

/** Returns the question whether a recovery may replace a saved update for the model `name`. */
export function replaceQuestion(session: Saved, name: string): string {
  const question = "Replace the saved firmware recovery session with a newly selected model?";
  const deleted = unrestoredSettings(session);
  if (deleted.length === 0) return question;
  return `${question}\n\nIf you choose ${name} again, it gets its settings back. If you choose another model, these will be deleted: ${deleted.join(", ")}.`;
}

/** Returns the names of settings that are in no profile and not yet restored on the keyboard. */
export function unrestoredSettings({ onBoardActions = [], lostActions, keyColors = [] }: Saved): string[] {
  if (lostActions) return [];
  const names = onBoardActions.map(({ name }) => name);
  return keyColors.some(({ colors }) => colors.length > 0)
    ? [...names, "key colors on both lighting layers"]
    : names;
}

function meaning(waitsFor: DiscardFacts["waitsFor"], hasKeyboard: boolean, isUnwritten: boolean): string {
  if (waitsFor === "app") {
    return "The new firmware is installed, but Studio hasn't finished checking it. Your profiles are safe.";
  }
  if (hasKeyboard) return "The keyboard keeps its current firmware. Your profiles are safe.";
  if (isUnwritten) {
    return "No firmware was installed. Unplug the keyboard, then plug it in again, and it works as before.";
  }
  return "If the keyboard is still in update mode, it won't work until you install firmware. You can do that at any time: choose Recover firmware on the start page, or open the keyboard's card in your devices. Your profiles are safe.";
}
