import type { HeSdkManager } from "../devices/he-keyboard/sdk-types";
import type { Studio } from "./page";
import { unverifiedHardwareProfile } from "./state/profiles";
import { errorMessage } from "./texts";

export interface HardwareWrite {
  /**
   * The only way to read or write a Hall-effect keyboard's settings. Returns null if the task failed or no
   * keyboard is connected. Changes on the page then stay staged. Calls aren't queued.
   */
  writeHardware<Result>(
    label: string,
    task: (manager: HeSdkManager) => Result | Promise<Result>,
  ): Promise<Result | null>;
}

export function createHardwareWrite({ state, page }: Studio): HardwareWrite {
  return {
    async writeHardware(label, task) {
      if (!page.core.hasDevice()) {
        page.core.log(`${label} staged`, "Connect a keyboard to sync.");
        return null;
      }
      // Even if the task fails, the keyboard's settings have to be verified again.
      state.hardwareProfile = unverifiedHardwareProfile();
      try {
        page.core.syncSdkDeviceIdentity();
        const result = await task(state.manager as HeSdkManager);
        page.core.log(`${label} synced`);
        return result;
      } catch (error) {
        page.core.log(`${label} failed`, errorMessage(error));
        return null;
      }
    },
  };
}
