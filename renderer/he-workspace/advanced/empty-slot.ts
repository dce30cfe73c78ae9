import type { Studio } from "../../core/page";
import type { HeSdkManager } from "../../devices/he-keyboard/sdk-types";
import { saveLostActions } from "./lost-actions";

interface Removal {
  readonly label: string;
  /** The slot's name in messages. */
  readonly name: string;
  readonly remove: (manager: HeSdkManager) => Promise<unknown>;
  /** Reads the memory again, so that the page shows it. */
  readonly read: (manager: HeSdkManager) => Promise<unknown>;
  readonly isThere: () => boolean;
  /** Returns the names of the keys that do nothing without the slot's content. */
  readonly keys: () => string[];
}

/** Deletes a slot's content. Returns whether it is gone, even if the keyboard's answer was lost. */
export async function emptySlot(studio: Studio, removal: Removal): Promise<boolean> {
  const { page } = studio;
  const deleted = await removeVerified(studio, removal);
  if (deleted) page.readIn.checkLater("macros", "advancedKeys");
  const keys = deleted ? removal.keys() : [];
  if (keys.length > 0) page.core.log("Keys without an action", keys.join(", "));
  return deleted;
}

async function removeVerified(
  studio: Studio,
  { label, name, remove, read, isThere }: Removal,
): Promise<boolean> {
  const { page } = studio;
  const removed = await page.core.writeHardware(label, () =>
    page.keymap.inDeviceTurn(async (manager) => {
      await saveLostActions(studio, manager);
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
