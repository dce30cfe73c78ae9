import type { PeripheralRecord } from "../core/controllers";
import type { Studio } from "../core/page";

/** What starts early waits here for the rest of the start. */
export interface StartUpGates {
  /** Until the saved profiles are there; false when the start has failed. */
  waitForLocalProfiles(): Promise<boolean>;
  settleLocalProfiles(ready: boolean): void;
  /** At once, or as soon as the account is known; of each type only the latest then. */
  rememberPeripheralWhenAccountReady(record: PeripheralRecord): void;
  settleAccountStartup(): void;
}

export function createStartUpGates({ state, page }: Studio): StartUpGates {
  let settle: (ready: boolean) => void = () => {};
  const profilesReady = new Promise<boolean>((resolve) => {
    settle = resolve;
  });
  let startEnded = false;
  const waiting = new Map<string, PeripheralRecord>();
  let accountSettled = false;

  return {
    async waitForLocalProfiles() {
      if (!startEnded) page.setGateState("connecting", "Loading your saved profiles");
      return profilesReady;
    },

    settleLocalProfiles(ready) {
      startEnded = true;
      state.auth.localProfilesReady ||= ready;
      settle(ready);
    },

    rememberPeripheralWhenAccountReady(record) {
      if (accountSettled) void page.profiles?.rememberPeripheral(record);
      else waiting.set(record.peripheralType, record);
    },

    settleAccountStartup() {
      accountSettled = true;
      for (const record of waiting.values()) void page.profiles?.rememberPeripheral(record);
      waiting.clear();
    },
  };
}
