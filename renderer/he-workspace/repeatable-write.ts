import type { HeSdkManager } from "../devices/he-keyboard/sdk-types";
import { pause } from "../devices/hid/pause";
import type { Studio } from "../studio/core/page";

/** A keyboard that was busy is ready by then. */
const SECOND_TRY_MS = 100;

/**
 * Writes settings for which it makes no difference how often they are written. What was refused or got lost is written
 * once more, before a later change has its turn. Null when that failed too.
 */
export function writeRepeatable<Result>(
  { page }: Pick<Studio, "page">,
  label: string,
  write: (manager: HeSdkManager) => Promise<Result>,
): Promise<Result | null> {
  return page.core.writeHardware(label, () =>
    page.keymap.inDeviceTurn(async (manager) => {
      const device = manager.hidDevice;
      try {
        return await write(manager);
      } catch (error) {
        await pause(SECOND_TRY_MS);
        if (manager.hidDevice !== device) throw error;
        return write(manager);
      }
    }),
  );
}
