import type { ProfileRecord } from "../../core/state/profiles";
import { errorMessage } from "../../core/texts";
import type { ProfileContext } from "./context";

/** Resets a keyboard to its factory settings, and copies them to the model's Default profile. */
export interface FactoryReset {
  confirmFactoryReset(deviceName: string): Promise<boolean>;
  /** Returns true if the keyboard has accepted the reset, even if it hasn't been read yet. */
  factoryResetKeyboard(): Promise<boolean>;
  factoryResetIsRunning(): boolean;
  /**
   * Resets the keyboard after a firmware update, without asking the user. Keeps the previous Default profile as a copy.
   * Throws if the keyboard can't be reset.
   */
  resetDefaultProfileAfterFirmware(): Promise<ResetOutcome>;
}

export interface ResetOutcome {
  /** False if the Default profile gets the factory settings only at the next connection. */
  readonly hydrated: boolean;
  readonly profile: ProfileRecord;
}

/** Creates the factory reset. Its code is loaded at the first use. */
export function createFactoryReset(context: ProfileContext): FactoryReset {
  const { page } = context;
  let loaded: FactoryReset | null = null;
  async function load(): Promise<FactoryReset> {
    const { createReset } = await import("./hardware/reset");
    loaded ??= createReset(context);
    return loaded;
  }
  return {
    factoryResetIsRunning: () => loaded?.factoryResetIsRunning() ?? false,
    confirmFactoryReset: async (deviceName) => (await load()).confirmFactoryReset(deviceName),
    async factoryResetKeyboard() {
      try {
        await load();
      } catch (error) {
        page.core.log("Factory reset failed", errorMessage(error));
      }
      return loaded?.factoryResetKeyboard() ?? false;
    },
    resetDefaultProfileAfterFirmware: async () => (await load()).resetDefaultProfileAfterFirmware(),
  };
}
