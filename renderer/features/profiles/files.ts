import type { ProfileData } from "../../core/state/profiles";
import { isRecord } from "../../core/stored";
import { errorMessage } from "../../core/texts";
import { downloadBlob } from "../../ui/download-blob";
import type { ProfileContext } from "./context";
import { settingsAreMixed } from "./page-owner";
import { profileDataWithoutGamepadMode } from "./records";

const MAX_LOCAL_PROFILE_BYTES = 1024 * 1024;

export interface ProfileFiles {
  /** Replaces the active profile's settings with those in the file. */
  importProfile(file: File | null | undefined): Promise<void>;
  exportProfile(): void;
  downloadLocalProfileJson(data?: ProfileData): void;
  /** Downloads the profile as it is before a firmware update. */
  downloadFirmwareProfileBackup(): void;
}

/** Members that aren't settings. Files of other kinds can have them too. */
const FACTS = ["app", "version", "layout", "exportedAt", "needsDeviceSeed"];

/** Returns null for text that isn't JSON. */
function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

export function createProfileFiles(context: ProfileContext): ProfileFiles {
  const { state, page, profiles } = context;

  const settingsAreMoving = () => state.profileBusy || settingsAreMixed(context);

  /** Returns true if the file has at least one setting. Importing any other file would empty the profile. */
  function holdsSettings(data: unknown): data is Record<string, unknown> {
    const settings = Object.keys(profiles.neutralProfileData()).filter((member) => !FACTS.includes(member));
    return isRecord(data) && settings.some((member) => data[member] != null);
  }

  function readProfile(text: string): ProfileData {
    const data = parsed(text);
    const layout = isRecord(data) && data.layout;
    const current = profiles.currentProfileModelKey();
    if (layout && layout !== current) {
      const [owner, model] = [String(layout), current].map(profiles.currentProfileModelName);
      throw new Error(`This profile belongs to ${owner}, not ${model}.`);
    }
    if (!holdsSettings(data)) throw new Error("This file doesn't contain a profile.");
    return profileDataWithoutGamepadMode(data) as ProfileData;
  }

  async function load(name: string, data: ProfileData): Promise<void> {
    await profiles.whileProfileBusy(async () => {
      const previous = profiles.profileRollbackPoint();
      await profiles.applyProfileSnapshot(data, { silent: true });
      if (await profiles.syncProfileToHardware({ name, data })) {
        // Saved when this task ends, before a keyboard that is just connecting gets the profile again.
        profiles.saveActiveProfile();
        return;
      }
      const restored = await profiles.restoreProfileHardwareSnapshot(previous.name, previous.data);
      const outcome = restored
        ? "The previous profile remains active."
        : "Reconnect the keyboard to finish restoring the previous profile.";
      throw new Error(`Hardware verification failed. ${outcome}`);
    });
    profiles.renderProfileSelect();
    page.core.log("Profile imported", name);
  }

  /** Returns the settings on the page, or the last saved ones while the page is still being filled. */
  function currentSettings(): ProfileData {
    profiles.saveActiveProfile();
    const saved = settingsAreMoving() && profiles.profileInUse()?.data;
    return saved || profiles.snapshotProfileState();
  }

  function downloadLocalProfileJson(data = profiles.snapshotProfileState()): void {
    const blob = new Blob([JSON.stringify(data, null, 2)], { type: "application/json" });
    downloadBlob(blob, `${profiles.currentProfileModelKey().toLowerCase()}-profile.json`);
  }

  return {
    downloadLocalProfileJson,

    async importProfile(file) {
      if (!file) return;
      try {
        if (file.size > MAX_LOCAL_PROFILE_BYTES) throw new Error("File is too large.");
        const text = await file.text();
        await profiles.deviceSettled();
        if (settingsAreMoving()) throw new Error("Finish the firmware update first.");
        await load(file.name, readProfile(text));
      } catch (error) {
        page.core.log("Profile import failed", errorMessage(error));
      }
    },

    exportProfile() {
      downloadLocalProfileJson(currentSettings());
      page.core.log("Profile exported");
    },

    downloadFirmwareProfileBackup() {
      downloadLocalProfileJson(currentSettings());
      state.firmwareUpdate.profileDownloaded = true;
      page.firmware?.renderFirmwareOverlay();
      const name = profiles.currentProfile()?.name ?? profiles.currentProfileModelName();
      page.core.log("Pre-update profile downloaded", name);
    },
  };
}
