import type { ProfileRecord } from "../../studio/core/state/profiles";
import { errorMessage } from "../../studio/core/texts";
import type { ProfileContext } from "./context";

/** Brings a keyboard back to its factory settings, and makes the model's Default profile a copy of them. */
export interface FactoryReset {
  confirmFactoryReset(deviceName: string): Promise<boolean>;
  /** True once the keyboard has taken the command, even if it still has to be read. */
  factoryResetKeyboard(): Promise<boolean>;
  factoryResetIsRunning(): boolean;
  /**
   * For a firmware update, which asks the person itself and promises that their profiles stay: the former Default is
   * kept beside the new one. Fails when the keyboard can't be reset.
   */
  resetDefaultProfileAfterFirmware(): Promise<ResetOutcome>;
}

export interface ResetOutcome {
  /** The Default profile holds the factory settings; else it does so when the keyboard connects the next time. */
  readonly hydrated: boolean;
  readonly profile: ProfileRecord;
}

/** Loads the work when somebody asks for it. */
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
