import type { PeripheralRecord } from "../core/controllers";

/** What early connections wait for. */
export interface StartUpGates {
  /** Until the saved profiles are there, or the start has failed. */
  waitForLocalProfiles(): Promise<boolean>;
  /** At once, or as soon as the account is known; of each type only the latest then. */
  rememberPeripheralWhenAccountReady(record: PeripheralRecord): void;
}
