/*
 * Builds the question that is asked before an update is given up. The first paragraph depends on
 * how far the update has come, and a second one follows only if a backup would be lost.
 */
import type { FirmwareSession } from "../../studio/core/state/firmware";

export interface GiveUpFacts {
  readonly waitsFor: "" | "bootloader" | "app";
  /** The update's own is connected, and runs. */
  readonly hasKeyboard: boolean;
  readonly session: Pick<FirmwareSession, "backupBlob"> | null;
}

/** What giving the update up means for the keyboard, as it is now. */
export function giveUpQuestion({ waitsFor, hasKeyboard, session }: GiveUpFacts): string {
  const lines = [`Give up this update? ${meaning(waitsFor, hasKeyboard)}`];
  if (session?.backupBlob) {
    lines.push(
      "The backup of the keyboard's memory is deleted with it. To keep it, cancel and press Download backup.",
    );
  }
  return lines.join("\n\n");
}

function meaning(waitsFor: GiveUpFacts["waitsFor"], hasKeyboard: boolean): string {
  // Comes before the test for a keyboard: at this point the new firmware is installed, whether or
  // not the keyboard is connected.
  if (waitsFor === "app") {
    return "The keyboard has its new firmware, which Studio hasn't checked to the end. Your profiles stay saved.";
  }
  if (hasKeyboard) return "The keyboard keeps the firmware that it runs now. Your profiles stay saved.";
  // Also reached if nothing is awaited but no keyboard is connected.
  return "A keyboard that is still in update mode can't be used before its firmware is installed. You can do that at any time: choose Recover firmware on the start page, or open the keyboard's card in your devices. Your profiles stay saved.";
}
