import type { FirmwareSession } from "../../core/state/firmware";

/** Returns the text that the user reads at the end of an update. */
export function outcomeText(
  version: string,
  { settingsRestored, lostActions = [] }: Pick<FirmwareSession, "settingsRestored" | "lostActions">,
): string {
  const outcome = settingsRestored
    ? `Firmware ${version} installed and verified. Your saved profile settings were restored.`
    : `Firmware ${version} installed and verified successfully.`;
  return withLost(outcome, lostActions);
}

/** Adds the names of what the update has permanently erased. */
export function withLost(outcome: string, lost: readonly string[]): string {
  return lost.length > 0 ? `${outcome} Couldn't be restored: ${lost.join(", ")}.` : outcome;
}
