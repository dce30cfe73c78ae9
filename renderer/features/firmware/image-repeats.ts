import type { FirmwareSession } from "../../studio/core/state/firmware";

/** A keyboard whose new firmware doesn't start is back in its bootloader, and gets the image again by itself this often. */
const REPEATS = 1;

export const NEVER_STARTS =
  "The keyboard doesn't start this firmware. Check that the model below is the one printed on it.";

export function neverStarts({ failedStarts = 0 }: Pick<FirmwareSession, "failedStarts">): boolean {
  return failedStarts > REPEATS;
}
