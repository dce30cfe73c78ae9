import type { FirmwareSession } from "../../studio/core/state/firmware";
import type { ProfileData } from "../../studio/core/state/profiles";

/** Kept in the keyboard's memory only, and erased with its former firmware. */
const ON_BOARD = ["macros", "advancedKeys"];

/** What the person reads at the end of an update; `now` are the settings of the updated keyboard. */
export function outcomeText(
  version: string,
  { settingsRestored, localProfileSnapshot: before }: FirmwareSession,
  now?: ProfileData,
): string {
  if (!settingsRestored) return `Firmware ${version} installed and verified successfully.`;
  const restored = `Firmware ${version} installed and verified. Your saved profile settings were restored.`;
  const isErased = ON_BOARD.some((member) => count(before, member) > count(now, member));
  return isErased ? `${restored} Macros and advanced keys can't be: set them up again.` : restored;
}

function count(settings: ProfileData | null | undefined, member: string): number {
  const entries = settings?.[member];
  return Array.isArray(entries) ? entries.length : 0;
}
