import type { Studio } from "../../core/page";
import { downloadBlob } from "../../ui/download-blob";

const MAX_HARDWARE_PROFILE_BYTES = 1024 * 1024;

/** Exports and imports all settings on the keyboard as one file. */
export interface HardwareProfileFile {
  exportHardwareProfile(): Promise<boolean>;
  /** Loads the file into the keyboard; `validateOnly` checks whether that would work. */
  importHardwareProfile(file: File, validateOnly?: boolean): Promise<boolean>;
  /** Reports, once the keyboard is back, that its cable was pulled during an import. */
  reportUnfinishedImport(): void;
}

export function createHardwareProfileFile({ state, dom, page }: Studio): HardwareProfileFile {
  let unfinished = false;

  /** Returns the typed password. It is never stored. */
  function password(): { password?: string } {
    const password = dom.profilePassword.value.trim();
    return password ? { password } : {};
  }

  return {
    async exportHardwareProfile() {
      const options = { encrypt: dom.profileEncryptToggle.checked, ...password() };
      if (!(await page.readIn.changesChecked())) return false;
      if (state.deviceInfo?.isCustomLight && !(await page.lighting.storeBothLayers())) return false;
      const file = await page.core.writeHardware("Hardware profile export", () =>
        page.keymap.inKeyMapTurn((manager) => manager.exportProfile(options)),
      );
      if (!(file instanceof Blob)) return false;
      downloadBlob(file, `${state.layoutName.toLowerCase()}-hardware-profile.bin`);
      return true;
    },

    async importHardwareProfile(file, validateOnly = false) {
      if (file.size > MAX_HARDWARE_PROFILE_BYTES) {
        page.core.log("Hardware profile skipped", "File is too large.");
        return false;
      }
      const options = { resetBeforeImport: dom.profileResetToggle.checked, validateOnly, ...password() };
      const label = validateOnly ? "Hardware profile validate" : "Hardware profile import";
      const inTurn = validateOnly ? page.keymap.inDeviceTurn : page.keymap.inKeyMapTurn;
      const load = () =>
        page.core.writeHardware(label, () => inTurn((manager) => manager.importProfile(file, options)));
      if (validateOnly) return Boolean(await load());

      // Until the keyboard is read again, the page shows the old settings.
      const read = await page.readIn.whileSettingsAreMixed(async () => {
        const loaded = await load();
        unfinished = !loaded && !page.core.hasDevice();
        if (!loaded || !(await page.readIn.hydrateFromDevice())) return null;
        return { otherLayerColors: await page.lighting.readOtherLayer() };
      });
      if (!read) return false;
      // The file has replaced both layers of key colors. Another profile may replace them on the keyboard later.
      Object.assign(page.profiles?.currentProfile()?.data ?? {}, read);
      // Otherwise the next start would bring the old settings back.
      page.profiles?.saveDeviceSettings();
      // Logged again, because the lines of the read have pushed it out of sight.
      page.core.log(`${label} synced`);
      return true;
    },

    reportUnfinishedImport() {
      // The active profile restores everything else.
      if (unfinished) page.core.log("Import the .bin file again", "Macros and advanced keys may be missing.");
      unfinished = false;
    },
  };
}
