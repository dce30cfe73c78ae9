/*
 * Reads the keyboard's memory through the SDK and returns it as a Blob, or throws one error with a
 * code. All attempts share a single device turn. The first uses the connection as it is, and the
 * later ones close and reopen the device first. The latest failure is kept and becomes the cause
 * of the final error.
 */
import { errorMessage } from "../../core/texts";
import { type HeSdkManager, isHeSdkManager } from "../../devices/he-keyboard/sdk-types";
import type { FirmwareContext } from "./context";
import { reopenKeyboard } from "./keyboard-handle";

/** Times for which the device stays closed before each attempt, in milliseconds. */
const ATTEMPTS = [0, 400, 900];
const MAX_BYTES = 1024 * 1024;

export const KEYBOARD_LEFT =
  "The keyboard disconnected while Studio was saving its recovery backup. No firmware was written. Reconnect the normal keyboard and retry the update.";

/** Saves the keyboard's whole memory for the user to download. It is never loaded into the new firmware. */
export async function takeHardwareBackup(context: FirmwareContext): Promise<Blob> {
  const { state, page, parts } = context;
  if (!isHeSdkManager(state.manager) || typeof state.manager.exportProfile !== "function") {
    throw new Error("This keyboard SDK cannot create the required hardware backup.");
  }
  let failure: unknown = null;

  async function reopened(attempt: number, closedFor: number): Promise<boolean> {
    // The first attempt has no pause, so it leaves the open connection alone.
    if (closedFor === 0) return true;
    const message = `The keyboard paused during backup. Recovering the connection automatically (attempt ${attempt} of ${ATTEMPTS.length})…`;
    parts.setFirmwareRuntime({ message });
    try {
      return await reopenKeyboard(context, { closedFor });
    } catch (error) {
      // Doesn't end the backup: the caller skips the export and goes on to the next, longer pause.
      failure = error;
      page.core.log("Recovery backup connection retry failed", errorMessage(error));
      return false;
    }
  }

  async function attempts(manager: HeSdkManager): Promise<Blob | null> {
    for (const [index, closedFor] of ATTEMPTS.entries()) {
      const attempt = index + 1;
      if (await reopened(attempt, closedFor)) {
        try {
          page.core.syncSdkDeviceIdentity();
          // The check is inside the try, so an empty or oversized backup counts as a failed
          // attempt and is tried again.
          return checked(await manager.exportProfile({ encrypt: false }));
        } catch (error) {
          failure = error;
          const detail = `Attempt ${attempt}/${ATTEMPTS.length}: ${errorMessage(error)}`;
          page.core.log("Recovery backup attempt did not finish", detail);
        }
      }
      // Without a device, the remaining pauses would be pointless.
      if (!page.core.hasDevice()) return null;
    }
    return null;
  }

  // Catches what the attempts don't handle themselves, such as a device turn that fails, so that
  // this too ends in the error below.
  const backup = await page.keymap.inDeviceTurn(attempts).catch((error: unknown) => {
    failure = error;
    return null;
  });
  if (backup) return backup;
  const reason = page.core.hasDevice()
    ? "The normal keyboard did not finish its recovery backup after three automatic attempts. No firmware was written. Close other keyboard tools, keep this page open, and retry the update."
    : KEYBOARD_LEFT;
  // In the diagnostic line, the code comes first and the deepest cause follows, as in
  // "firmware-backup-unavailable: The keyboard returned an empty hardware backup."
  throw Object.assign(new Error(reason, { cause: failure }), { code: "firmware-backup-unavailable" });
}

function checked(backup: unknown): Blob {
  if (!(backup instanceof Blob) || backup.size === 0) {
    throw new Error("The keyboard returned an empty hardware backup.");
  }
  if (backup.size > MAX_BYTES) throw new Error("The hardware backup exceeds the verified storage limit.");
  return backup;
}
