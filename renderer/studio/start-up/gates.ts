import { pause } from "../../devices/hid/pause";
import type { PeripheralRecord } from "../core/controllers";
import type { Studio } from "../core/page";

/** What starts early waits here for the rest of the start. */
export interface StartUpGates {
  /** Until the saved profiles are there; false when the start has failed. */
  waitForLocalProfiles(): Promise<boolean>;
  /** At once, or as soon as the account is known; of each type only the latest then. */
  rememberPeripheralWhenAccountReady(record: PeripheralRecord): void;
  /**
   * Whoever plugged in a device doesn't wait for a server: after a few seconds in all, however many answers are awaited
   * in a row, the studio goes on with what is stored here. False then; the answer still counts when it comes.
   */
  waitForAccount(answer: Promise<unknown>): Promise<boolean>;
}

/** The start lets them go on. */
export interface StartUpProgress {
  /** `ready` is false when the start has failed. */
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
