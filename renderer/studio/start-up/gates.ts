import type { PeripheralRecord } from "../../core/controllers";
import type { Studio } from "../../core/page";
import { pause } from "../../devices/hid/pause";

/** Functions that wait for parts of the start. */
export interface StartUpGates {
  /** Waits until the saved profiles are loaded. Returns false if the start has failed. */
  waitForLocalProfiles(): Promise<boolean>;
  /**
   * Saves the device in the account, now or as soon as the account is known. Only the latest device of each
   * type is then saved.
   */
  rememberPeripheralWhenAccountReady(record: PeripheralRecord): void;
  /**
   * Waits for the account server, but only for a few seconds in total, so that a plugged-in device can be
   * used. Returns false if that wasn't enough. The answer is still used when it arrives.
   */
  waitForAccount(answer: Promise<unknown>): Promise<boolean>;
}

/** Called by the start to let waiting functions continue. */
export interface StartUpProgress {
  /** `ready` is false if the start has failed. */
  settleLocalProfiles(ready: boolean): void;
  settleAccountStartup(): void;
}

const PATIENCE_MS = 3_000;

export function createStartUpGates({ state, page }: Studio): {
  gates: StartUpGates;
  progress: StartUpProgress;
} {
  let settle: (ready: boolean) => void = () => {};
  const profilesReady = new Promise<boolean>((resolve) => {
    settle = resolve;
  });
  let startEnded = false;
  const waiting = new Map<string, PeripheralRecord>();
  let accountSettled = false;
  let unanswered = 0;
  let patienceEnds = 0;

  const gates: StartUpGates = {
    async waitForLocalProfiles() {
      if (!startEnded) page.gate.setGateState("connecting", "Loading your saved profiles");
      return profilesReady;
    },

    rememberPeripheralWhenAccountReady(record) {
      if (accountSettled) void page.profiles?.rememberPeripheral(record);
      else waiting.set(record.peripheralType, record);
    },

    async waitForAccount(answer) {
      if (unanswered === 0 && Date.now() >= patienceEnds) patienceEnds = Date.now() + PATIENCE_MS;
      unanswered += 1;
      const answered = () => {
        unanswered -= 1;
      };
      answer.then(answered, answered);
      const silence = pause(Math.max(0, patienceEnds - Date.now())).then(() => false);
      return Promise.race([answer.then(() => true), silence]);
    },
  };
  const progress: StartUpProgress = {
    settleLocalProfiles(ready) {
      startEnded = true;
      state.auth.localProfilesReady ||= ready;
      settle(ready);
    },

    settleAccountStartup() {
      accountSettled = true;
      for (const record of waiting.values()) void page.profiles?.rememberPeripheral(record);
      waiting.clear();
    },
  };
  return { gates, progress };
}
