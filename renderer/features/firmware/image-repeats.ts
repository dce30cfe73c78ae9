import type { FirmwareSession } from "../../core/state/firmware";

/**
 * Number of times that a keyboard gets the same image again. It returns to its bootloader if its new firmware doesn't
 * start.
 */
const REPEATS = 1;

export const NEVER_STARTS =
  "The keyboard doesn't start with this firmware. Check that the model below matches the label on the keyboard.";

export function neverStarts({ failedStarts = 0 }: Pick<FirmwareSession, "failedStarts">): boolean {
  return failedStarts > REPEATS;
}
