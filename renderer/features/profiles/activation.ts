import { CUSTOM_LIGHT_MODE } from "../../devices/he-keyboard/light-effects";
import type { ProfileRecord } from "../../studio/core/state/profiles";
import type { ProfileContext } from "./context";
import { noteKeyboardProfile } from "./keyboard-profile";
import { displayNameOfModel, profileLayout, profileSettingsSignature } from "./records";

export interface ProfileActivation {
  /** Makes the model's last profile the active one; a new model gets a Default. */
  activateProfileForLayout(modelKey?: string, options?: { apply?: boolean }): Promise<ProfileRecord>;
  /**
   * A device was read: its settings fill a placeholder, or the profile is written to it. True when the device holds
   * the profile now.
   */
  reconcileActiveProfileAfterHydration(profile: ProfileRecord | null): Promise<boolean>;
  /**
   * For the person who asks for it. What the device holds becomes the profile's; but where the two couldn't be brought
   * together before, that is tried again. False when the device wasn't read.
   */
  readDeviceIntoProfile(): Promise<boolean>;
}

export function createProfileActivation(context: ProfileContext): ProfileActivation {
  const { state, page, profiles } = context;

  async function reconcile(profile: ProfileRecord): Promise<boolean> {
    if (profiles.profileNeedsDeviceSeed(profile)) return profiles.seedProfileFromCurrentDevice(profile);
    const settings = profileSettingsSignature(profile.data);
    // Most keyboards come back as they left, and to draw everything anew would only hold up their page.
    const isShown = profileSettingsSignature(profiles.snapshotProfileState()) === settings;
    if (isShown) noteKeyboardProfile(state, profile);
    else await profiles.showActiveProfile(profile);
    const synced = await profiles.syncProfileToHardware(profile);
    profiles.upgradeProfileAfterVerifiedSync(profile, synced, settings);
    return synced;
  }

  async function reconcileActiveProfileAfterHydration(profile: ProfileRecord | null): Promise<boolean> {
    if (!profile) return false;
    const modelKey = profiles.currentProfileModelKey();
    if (profileLayout(profile) !== modelKey) {
      const [owner, shown] = [profileLayout(profile), modelKey].map(displayNameOfModel);
      page.core.log(
        "Profile not synchronized",
        `${profile.name} belongs to ${owner}, and Studio shows ${shown}.`,
      );
      return false;
    }
    return profiles.whileProfileBusy(() => reconcile(profile));
  }

  return {
    reconcileActiveProfileAfterHydration,

    async readDeviceIntoProfile() {
      await profiles.profileWorkEnded();
      const read = await page.readIn.whileSettingsAreMixed(async () => {
        const { keyColors, customLightLayer } = state;
        if (!(await page.readIn.hydrateFromDevice())) return false;
        const profile = profiles.currentProfile();
        const isPlaceholder = profile !== null && profiles.profileNeedsDeviceSeed(profile);
        if (isPlaceholder || profiles.keyboardIsUnsettled()) {
          await reconcileActiveProfileAfterHydration(profile);
        } else if (state.lighting.mode !== CUSTOM_LIGHT_MODE) {
          // Beneath an effect, the keyboard still has the colours of the profile before.
          Object.assign(state, { keyColors, customLightLayer });
          page.lighting.renderLightingLayerControls();
          page.heWorkspace.renderKeyboard();
        }
        return true;
      });
      if (!read) return false;
      const profile = profiles.currentProfile();
      if (profile) noteKeyboardProfile(state, profile);
      // All that it holds is saved, also what profiles else keep of another keyboard.
      state.keyboardRecords = {};
      profiles.saveActiveProfile();
      return true;
    },

    async activateProfileForLayout(modelKey = profiles.currentProfileModelKey(), { apply = true } = {}) {
      const profile = profiles.profileInUse(modelKey) ?? profiles.ensureDefaultProfile(modelKey);
      profiles.rememberActiveProfile(profile);
      profiles.applyProfilePresentation(profile.data);
      // What is edited until its device fills a placeholder belongs to that already.
      if (profiles.profileNeedsDeviceSeed(profile)) noteKeyboardProfile(state, profile);
      else if (apply) await profiles.showActiveProfile(profile);
      profiles.renderProfileLists();
      return profile;
    },
  };
}
