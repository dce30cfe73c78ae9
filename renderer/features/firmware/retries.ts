import type { FirmwareSession } from "../../core/state/firmware";
import { errorMessage } from "../../core/texts";
import { readDeviceData } from "./completion";
import type { FirmwareContext } from "./context";

/** The steps that the user can try again once the keyboard runs its new firmware. */
export interface FirmwareRetries {
  retryFirmwareControllerSetup(): Promise<void>;
  retryFirmwareProfileRestore(): Promise<void>;
}

export function createFirmwareRetries({ state, page, parts }: FirmwareContext): FirmwareRetries {
  /** Repeats the steps after the transfer. Settings that are already restored aren't written again. */
  async function completeAgain(session: FirmwareSession): Promise<void> {
    parts.setFirmwareRuntime({ phase: "finalizing", busy: true, error: "", message: "" });
    await parts.updateFirmwareSession({ stage: "finalizing", lastError: "" });
    state.deviceData = await readDeviceData(state.manager);
    parts.validateFirmwareAfterReconnect(state.deviceData, session);
    await page.readIn.hydrateFromDevice();
    await parts.completeFirmwareUpdateAfterHydration({ pending: true });
  }

  return {
    async retryFirmwareControllerSetup() {
      const { session } = state.firmwareUpdate;
      if (!session) return;
      if (!page.core.hasDevice()) {
        parts.setFirmwareRuntime({ phase: "awaiting-app", busy: false });
        return;
      }
      try {
        await completeAgain(session);
      } catch (error) {
        await parts.markFirmwareControllerSetupError(errorMessage(error));
      }
    },

    async retryFirmwareProfileRestore() {
      const { session } = state.firmwareUpdate;
      if (!session) return;
      if (!page.core.hasDevice()) {
        const message = "Reconnect the updated keyboard to retry your saved profile.";
        parts.setFirmwareRuntime({ phase: "awaiting-app", busy: false, message });
        await parts.connectFirmwareApp();
        return;
      }
      try {
        await completeAgain(session);
      } catch (error) {
        // If the cable was pulled, the update continues when the keyboard is back.
        if (page.core.hasDevice()) await parts.reportProfileRestoreFailure(error);
      }
    },
  };
}
