import type { Studio } from "../core/page";
import type { SettingsGroup } from "../core/state/he-settings";
import type { HeSdkManager } from "../devices/he-keyboard/sdk-types";
import { pause } from "../devices/hid/pause";

/** Time after which a busy keyboard is ready again. */
const SECOND_TRY_MS = 100;

/** A change that can be written twice without harm. */
export interface SettingWrite<Held> {
  readonly groups: readonly SettingsGroup[];
  /** Writes the setting. For the second try, `held` is what the keyboard has after the first one. */
  write(manager: HeSdkManager, held: Held | null): Promise<unknown>;
  read(manager: HeSdkManager): Promise<Held | null>;
  /** Returns a message that says what the keyboard didn't accept, or "" if it accepted everything. */
  refusal(held: Held): string;
}

export interface SettingResult<Held> {
  readonly taken: boolean;
  /**
   * True if the keyboard stayed connected but doesn't have the settings. If both are false, it was disconnected, so the
   * page must keep the change for the next connection.
   */
  readonly refused: boolean;
  /** The last settings that were read, or null if the keyboard couldn't be read. */
  readonly held: Held | null;
}

/**
 * Writes settings and reads them back. If the write fails or the keyboard then has other values, writes them once more
 * before any later change. If the settings can't be read, a write that the keyboard has confirmed counts as successful.
 */
export async function writeSetting<Held>(
  { page }: Pick<Studio, "page">,
  label: string,
  { groups, write, read, refusal }: SettingWrite<Held>,
): Promise<SettingResult<Held>> {
  let held: Held | null = null;
  let refused = false;

  /** Writes and reads once. Throws if the keyboard doesn't have the settings then. */
  async function attempt(manager: HeSdkManager): Promise<void> {
    const failure = await write(manager, held).then(
      () => null,
      (error) => error,
    );
    const found = await read(manager).catch(() => (failure ? null : read(manager).catch(() => null)));
    if (found || !failure) held = found;
    const reason = found ? refusal(found) : "";
    if (reason) throw failure ?? new Error(reason);
    if (failure && !found) throw failure;
  }

  const taken = await page.core.writeHardware(label, () =>
    page.keymap.inDeviceTurn(async (manager) => {
      const device = manager.hidDevice;
      const isOpen = () => page.core.hasDevice() && manager.hidDevice === device;
      try {
        await tryTwice(isOpen, () => attempt(manager));
      } catch (error) {
        refused = isOpen();
        throw error;
      }
      return true;
    }),
  );
  if (taken) page.readIn.checkLater(...groups);
  return { taken: taken !== null, refused, held };
}

/** Runs a task, and once more if it fails while the keyboard is open. */
export async function tryTwice<Result>(isOpen: () => boolean, task: () => Promise<Result>): Promise<Result> {
  try {
    return await task();
  } catch (error) {
    // If the cable was pulled, the change has to fail before the keyboard is back.
    if (isOpen()) await pause(SECOND_TRY_MS);
    if (!isOpen()) throw error;
    return task();
  }
}
