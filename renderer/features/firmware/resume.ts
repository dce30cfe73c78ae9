import type { FirmwareSession } from "../../core/state/firmware";
import { errorMessage } from "../../core/texts";
import { downloadBlob } from "../../ui/download-blob";
import type { FirmwareContext } from "./context";

export interface FirmwareResume {
  /** Continues an update that was interrupted. Never throws. */
  restorePendingFirmwareSession(): Promise<boolean>;
  /** Downloads the backup of the keyboard's memory from before the update. */
  downloadFirmwareBackup(): void;
}

export function createFirmwareResume(context: FirmwareContext): FirmwareResume {
  const { state, page, manifest, parts } = context;

  /** Deletes a trial if nothing was written yet and the page's address now names another image. */
  async function dropStaleTrial({ factoryValidation, stage, targetId }: FirmwareSession): Promise<boolean> {
    const trial = page.modes.localFirmwareValidationTarget();
    const isUnwritten = stage === "prepared" || stage === "awaiting-bootloader";
    if (!factoryValidation || !trial || trial.id === targetId || !isUnwritten) return false;
    await parts.clearFirmwareSession();
    await page.modes.applyLocalFirmwareValidationLayout();
    page.core.log(
      "Stale validation cleared",
      `No firmware was written. Ready for ${trial.displayName} ${trial.version}.`,
    );
    return true;
  }

  /** Returns true if the keyboard still has to be restarted. Its bootloader would be missing in the browser's list. */
  const stillRuns = async (session: FirmwareSession) =>
    session.stage === "prepared" && (await parts.returnedFirmwareApps(session)).length > 0;

  async function resume(session: FirmwareSession): Promise<boolean> {
    if (await dropStaleTrial(session)) return false;

    parts.setFirmwareRuntime({ session });
    const { selectedLayout } = session;
    if (state.rawLayouts.has(selectedLayout) && selectedLayout !== state.layoutName) {
      await page.readIn.setLayout(selectedLayout);
      await page.profiles?.activateProfileForLayout(selectedLayout);
    }
    const phase = (await stillRuns(session)) ? "bootloader-entry-error" : parts.firmwareResumePhase(session);
    parts.setFirmwareRuntime({
      mode: session.mode,
      phase,
      busy: false,
      validationMode: Boolean(session.factoryValidation),
      error:
        phase === "bootloader-entry-error"
          ? "The normal keyboard is still connected. Retry the protected bootloader restart; no firmware has been written."
          : session.lastError,
      message: "A verified firmware recovery session was restored from this app.",
    });
    if (parts.firmwareStageNeedsApp(session.stage)) parts.scheduleFirmwareAppReconnect();
    else parts.scheduleFirmwareBootloaderReconnect();
    return true;
  }

  return {
    async restorePendingFirmwareSession() {
      let session: FirmwareSession | null;
      try {
        session = await parts.savedFirmwareSession();
        // The saved update can't be continued, so unless its keyboard runs normally, it needs another image.
        const isRefused = !session && (await parts.storedFirmwareSession()) !== null;
        if (isRefused && (await parts.approvedFirmwareApps()).length === 0)
          parts.openFirmwareRecoveryDialog();
      } catch (error) {
        page.core.log("Firmware recovery storage unavailable", errorMessage(error));
        return false;
      }
      if (!session) return false;
      if (!(await page.connection.acquireHidTabLock("firmware"))) {
        // That tab may be running this very update.
        page.core.log("Firmware update not resumed", "Another Orvanta Studio tab owns the WebHID session.");
        return false;
      }
      try {
        return await resume(session);
      } catch (error) {
        parts.showFirmwareFailure("Firmware recovery session failed", error);
        page.core.log("Firmware recovery session failed", errorMessage(error));
        return false;
      } finally {
        // Keep the lock as long as a session is active.
        page.connection.releaseHidTabLock("firmware");
      }
    },

    downloadFirmwareBackup() {
      const { session } = state.firmwareUpdate;
      if (!session?.backupBlob) return;
      const id = manifest.firmwareTargetById(session.targetId)?.id ?? "ov-he";
      downloadBlob(session.backupBlob, `${id}-pre-firmware-backup.bin`);
    },
  };
}
