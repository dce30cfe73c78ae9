import type { FirmwareTarget } from "../../devices/he-keyboard/firmware-manifest";
import type { StudioState } from "../../studio/core/state";
import type { FirmwareSession } from "../../studio/core/state/firmware";

export interface VerifiedIdentity {
  readonly target: FirmwareTarget;
  readonly model: string;
  readonly version: string;
}

import type { FirmwareContext } from "./context";

export interface FirmwareCompletion {
  connectFirmwareApp(auto?: boolean, preferredDevice?: HIDDevice | null): Promise<boolean>;
  resumeFirmwareAppFromConnectEvent(device: HIDDevice): Promise<boolean>;
  resumeFirmwareFromBootloader(device?: HIDDevice | null): Promise<boolean>;
  scheduleFirmwareAppReconnect(): void;
  prepareFirmwareCompletionAfterAppConnect(): Promise<{ pending: boolean }>;
  completeFirmwareUpdateAfterHydration(completion: {
    pending: boolean;
  }): Promise<false | { completed: boolean; gamepadTransitionStarted: boolean }>;
  /** Fails when the keyboard runs another program than the session's. */
  validateFirmwareAfterReconnect(
    data: StudioState["deviceData"],
    session: FirmwareSession | null,
  ): VerifiedIdentity;
  applyVerifiedFirmwareSessionLayout(
    session: Pick<FirmwareSession, "targetId">,
    source?: string,
  ): Promise<string>;
  finalizeFirmwareUpdateAfterController(): Promise<boolean>;
  markFirmwareControllerSetupError(reason: string): Promise<void>;
  retryFirmwareControllerSetup(): Promise<void>;
}

export function createFirmwareCompletion(_context: FirmwareContext): FirmwareCompletion {
  throw new Error("Not written yet.");
}
