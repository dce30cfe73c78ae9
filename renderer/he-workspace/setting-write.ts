import type { HeSdkManager } from "../devices/he-keyboard/sdk-types";
import { pause } from "../devices/hid/pause";
import type { Studio } from "../studio/core/page";

/** A keyboard that was busy is ready by then. */
const SECOND_TRY_MS = 100;

/** A change for which it makes no difference how often it is written. */
export interface SettingWrite<Held> {
  /** `held`: what the keyboard has instead, when it didn't take the first write. */
  write(manager: HeSdkManager, held: Held | null): Promise<unknown>;
  read(manager: HeSdkManager): Promise<Held | null>;
  /** What the keyboard didn't take, in words; "" when it has everything. */
  refusal(held: Held): string;
}

export interface SettingResult<Held> {
  readonly taken: boolean;
  /** What was read last; null when the keyboard told nothing. */
  readonly held: Held | null;
}

/**
 * Writes settings and reads them back. What was refused, got lost or wasn't taken is written once more, before a later
 * change has its turn. A write that the keyboard has confirmed counts as taken when the settings can't be read.
 */
export async function writeSetting<Held>(
  { page }: Pick<Studio, "page">,
  label: string,
  { write, read, refusal }: SettingWrite<Held>,
): Promise<SettingResult<Held>> {
  let held: Held | null = null;

  /** Why the keyboard doesn't have the settings; null when it has. */
  async function attempt(manager: HeSdkManager): Promise<unknown> {
    const failure = await write(manager, held).then(
      () => null,
      (error) => error,
    );
    const found = await read(manager).catch(() => (failure ? null : read(manager).catch(() => null)));
    if (found || !failure) held = found;
    const refused = found ? refusal(found) : "";
    if (!refused) return found ? null : failure;
    return failure ?? new Error(refused);
  }

  const taken = await page.core.writeHardware(label, () =>
    page.keymap.inDeviceTurn(async (manager) => {
      const device = manager.hidDevice;
      const first = await attempt(manager);
      if (!first) return true;
      await pause(SECOND_TRY_MS);
      const second = manager.hidDevice === device ? await attempt(manager) : first;
      if (second) throw second;
      return true;
    }),
  );
  return { taken: taken !== null, held };
}
