import { pause } from "../../devices/hid/pause";
import type { FirmwareContext } from "./context";

/** Time after which the user should know that something is still running. */
const SETTLES_WITHIN_MS = 60_000;
const LOOK_EVERY_MS = 100;

/**
 * Waits until the keyboard has the user's last changes, and the page all of the keyboard's settings. An update that
 * started earlier would save a mixture. Returns false if that takes too long.
 */
export async function settingsSettle({
  state,
  page,
}: Pick<FirmwareContext, "state" | "page">): Promise<boolean> {
  const isMoving = () => page.core.hasDevice() && (state.profileBusy || page.readIn.settingsAreMixed());
  const end = Date.now() + SETTLES_WITHIN_MS;
  do {
    while (isMoving()) {
      if (Date.now() > end) return false;
      await pause(LOOK_EVERY_MS);
    }
    await page.profiles?.waitForLastEdits();
    await page.readIn.changesChecked();
  } while (isMoving());
  return true;
}
