import type { FirmwareSession, KeyColorLayer } from "../../core/state/firmware";
import type { ProfileData } from "../../core/state/profiles";
import { errorMessage } from "../../core/texts";
import type { FirmwareContext, FirmwareProfiles } from "./context";
import { FIRMWARE_POST_FLASH_POLICY, firmwarePostFlashPlan, type PostFlashPlan } from "./firmware-post-flash";
import { writeKeyColors } from "./key-colors";
import { withLost } from "./outcome";

export interface RestoreResult {
  /** The user's settings are on the keyboard. */
  readonly restored: boolean;
  readonly fields: readonly string[];
  readonly error?: string;
}

/** Restores the user's settings, because new firmware starts with factory settings. */
export interface FirmwareProfileRestore {
  /** Writes the saved settings back. If the keyboard refuses a part, the restore stops with an error. */
  restorePortableProfileAfterFirmware(session: FirmwareSession, plan?: PostFlashPlan): Promise<RestoreResult>;
  /** Shows why the restore failed. The user can try again or use factory settings. */
  reportProfileRestoreFailure(error: unknown, patch?: Partial<FirmwareSession>): Promise<void>;
  /** Continues with factory settings. Returns false if that failed and has to be tried again. */
  discardFirmwareProfileRestore(): Promise<boolean>;
}

type Restore = (profiles: FirmwareProfiles, settings: ProfileData) => Promise<unknown>;

/** The steps of a restore, by the names shown to the user. */
const RESTORES: Readonly<Record<string, Restore>> = {
  "key mappings": (profiles, settings) => profiles.writeProfileKeyMapSnapshot(settings),
  "trigger tuning": (profiles, settings) => profiles.writeProfileTriggerSnapshot(settings),
  lighting: (profiles, settings) => profiles.writeProfileLightingSnapshot(settings),
  "polling rate": (profiles, settings) => profiles.writeProfilePollRateSnapshot(settings),
  "Game Lock": (profiles, settings) => profiles.writeProfileWinLockSnapshot(settings),
};

export function createFirmwareProfileRestore(context: FirmwareContext): FirmwareProfileRestore {
  const { state, page, parts } = context;

  async function restoreField(
    label: string,
    settings: ProfileData,
    keyColors: readonly KeyColorLayer[],
  ): Promise<void> {
    parts.setFirmwareRuntime({ phase: "restoring", busy: true, error: "", message: `Restoring ${label}…` });
    try {
      const restore = RESTORES[label];
      if (!restore || !page.profiles) throw new Error(`${label} restore did not complete.`);
      page.core.syncSdkDeviceIdentity();
      // Write these before the profile's own lighting, which includes the effect.
      if (label === "lighting") await writeKeyColors(context, keyColors);
      await restore(page.profiles, settings);
    } catch (error) {
      throw new Error(`${label} could not be restored: ${errorMessage(error)}`, { cause: error });
    }
  }

  /** Updates the saved session. If that fails, only logs it, because the dialog shows the failure anyway. */
  async function storeQuietly(patch: Partial<FirmwareSession>): Promise<void> {
    try {
      await parts.updateFirmwareSession(patch);
    } catch (error) {
      page.core.log("Firmware session not saved", errorMessage(error));
    }
  }

  async function reportProfileRestoreFailure(
    error: unknown,
    patch: Partial<FirmwareSession> = {},
  ): Promise<void> {
    const lastError = errorMessage(error);
    await storeQuietly({ ...patch, stage: "restore-error", settingsRestored: false, lastError });
    parts.showFirmwareFailure("Firmware profile restore stopped", error, { phase: "restore-error" });
    page.core.log("Profile restore paused", lastError);
  }

  async function loadFactorySettings(session: FirmwareSession): Promise<void> {
    if (!page.profiles) throw new Error("The saved profiles aren't loaded.");
    const { target } = parts.validateFirmwareAfterReconnect(state.deviceData, session);
    // If the keyboard restarts now, this page must not continue the update. The update stays saved for other pages,
    // because it has the only copy of the macros.
    parts.setFirmwareRuntime({ session: null });
    const { hydrated, profile } = await page.profiles.resetDefaultProfileAfterFirmware();
    // The previous Default profile has been renamed since.
    const isDefault = session.localProfileId === profile.id;
    const formerName = isDefault ? "Before firmware update" : session.localProfileName;
    // No profile contains these actions, so they would be lost for good.
    const onBoard = session.onBoardActions ?? [];
    const lost = await parts.writeOnBoardActions(onBoard);
    await parts.clearFirmwareSession();
    const version = parts.installedFirmwareVersion() || target.version;
    const outcome = hydrated
      ? `Firmware ${version} installed and verified. The failed profile restore was discarded and Default now uses factory settings.`
      : `Firmware ${version} is installed. Factory settings were selected; reconnect once to load them into the Default profile.`;
    const kept = [
      onBoard.length > lost.length ? " Macros, combos and advanced keys were kept." : "",
      formerName ? ` Your previous settings are in the profile ${formerName}.` : "",
    ].join("");
    parts.showFirmwareOutcome(
      withLost(`${outcome}${kept}`, lost),
      `${target.displayName} ${version} · factory settings selected.`,
    );
  }

  /** Saves the session again, for the next attempt. */
  async function keepSession(session: FirmwareSession): Promise<void> {
    if (state.firmwareUpdate.session) return;
    try {
      await parts.persistFirmwareSession(session);
    } catch (error) {
      page.core.log("Firmware recovery session restore failed", errorMessage(error));
    }
  }

  return {
    reportProfileRestoreFailure,

    async restorePortableProfileAfterFirmware(session, plan = firmwarePostFlashPlan(session)) {
      const settings = session.localProfileSnapshot;
      if (!plan.restoreLocalProfile || !settings) return { restored: false, fields: [] };
      if (session.settingsRestored) return { restored: true, fields: session.restoredProfileFields };

      const progress = { postFlashPolicy: FIRMWARE_POST_FLASH_POLICY, restoreSettings: true };
      await parts.updateFirmwareSession({
        ...progress,
        stage: "restoring",
        settingsRestored: false,
        restoredProfileFields: [],
        lastError: "",
      });
      const fields: string[] = [];
      try {
        for (const label of plan.restoreFields) {
          await restoreField(label, settings, session.keyColors ?? []);
          fields.push(label);
        }
        await parts.updateFirmwareSession({
          ...progress,
          stage: "finalizing",
          settingsRestored: true,
          restoredProfileFields: fields,
          lastError: "",
        });
        page.core.log("Profile settings restored", fields.join(", "));
        return { restored: true, fields };
      } catch (error) {
        const message = errorMessage(error);
        // The cable was pulled during the restore. It starts over when the keyboard is back.
        if (!page.core.hasDevice()) return { restored: false, fields, error: message };
        await reportProfileRestoreFailure(error, { ...progress, restoredProfileFields: fields });
        return { restored: false, fields, error: message };
      }
    },

    async discardFirmwareProfileRestore() {
      const session = state.firmwareUpdate.session ?? (await parts.savedFirmwareSession());
      if (session?.stage !== "restore-error") return false;
      if (!page.core.hasDevice()) {
        const message = "Reconnect the updated keyboard before using factory settings.";
        parts.setFirmwareRuntime({ phase: "awaiting-app", busy: false, message });
        return false;
      }
      parts.setFirmwareRuntime({
        phase: "factory-settings-reset",
        busy: true,
        error: "",
        message: "Resetting keyboard settings and rebuilding Default…",
      });
      try {
        // Until the keyboard is reset, the page shows settings that must not be saved in a profile.
        await page.readIn.whileSettingsAreMixed(() => loadFactorySettings(session));
        return true;
      } catch (error) {
        await keepSession(session);
        const reason = errorMessage(error);
        parts.showFirmwareFailure("Firmware factory settings stopped", error, {
          phase: "restore-error",
          text: `Factory settings could not be loaded: ${reason}`,
        });
        page.core.log("Firmware factory settings stopped", reason);
        return false;
      }
    },
  };
}
