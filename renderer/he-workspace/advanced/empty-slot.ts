import type { HeSdkManager } from "../../devices/he-keyboard/sdk-types";
import type { PageFunctions } from "../../studio/core/page";

interface Removal {
  readonly label: string;
  /** What the slot is called in a message. */
  readonly name: string;
  readonly remove: (manager: HeSdkManager) => Promise<unknown>;
  /** Brings the page up to date. */
  readonly read: (manager: HeSdkManager) => Promise<unknown>;
  readonly isThere: () => boolean;
  /** Names of the keys that have nothing to do without it. */
  readonly keys: () => string[];
}

/** Deletes what is in a slot. True when it is gone, also when only the keyboard's answer was lost. */
export async function emptySlot(page: PageFunctions, removal: Removal): Promise<boolean> {
  const deleted = await removeVerified(page, removal);
  const keys = deleted ? removal.keys() : [];
  if (keys.length > 0) page.core.log("Without an action now", keys.join(", "));
  return deleted;
}

async function removeVerified(
  page: PageFunctions,
  { label, name, remove, read, isThere }: Removal,
): Promise<boolean> {
  const removed = await page.core.writeHardware(label, () =>
    page.keymap.inDeviceTurn(async (manager) => {
      await remove(manager);
      await read(manager);
      if (isThere()) throw new Error(`${name} was still present after deletion.`);
      return true;
    }),
  );
  if (removed) return true;
  if ((await page.keymap.readAgain(label, read)) === null || isThere()) return false;
  page.core.log(`${label} synced`);
  return true;
}
