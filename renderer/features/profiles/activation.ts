import type { ProfileRecord } from "../../core/state/profiles";
import { CUSTOM_LIGHT_MODE } from "../../devices/he-keyboard/light-effects";
import type { ProfileContext } from "./context";
import { noteKeyboardRecords, withOwnRecords } from "./keyboard-profile";
import { screensOf, showsKeyboard } from "./page-owner";
import { displayNameOfModel, profileLayout, profileSettingsSignature } from "./records";
import { noteShownProfile } from "./shown-profile";

export interface ProfileActivation {
  /**
   * Activates the model's last profile. A new model gets a Default profile, which waits for its device's settings if
   * `isRead` is false.
   */
  activateProfileForLayout(
    modelKey?: string,
    options?: { apply?: boolean; isRead?: boolean },
  ): Promise<ProfileRecord>;
  /**
   * Reconciles a device that was just read with its profile: fills a placeholder from the device, or writes
   * the profile to it. Returns true if the device now has the profile. `complete` first adds to the profile what the
   * user has changed since it was saved.
   */
  reconcileActiveProfileAfterHydration(
    profile: ProfileRecord | null,
    complete?: (profile: ProfileRecord) => void,
  ): Promise<boolean>;
  /**
   * Reads the device at the user's request and saves what it holds in the profile. If the last attempt to write the
   * profile failed, writes it again instead. Returns false if the device couldn't be read.
   */
  readDeviceIntoProfile(): Promise<boolean>;
  /** Saves what was just read from the keyboard in its active profile. Call this only if the user asked for it. */
  saveDeviceSettings(): void;
}

export function createProfileActivation(context: ProfileContext): ProfileActivation {
  const { state, page, profiles } = context;

  const showsProfile = ({ id, data }: ProfileRecord) => state.shownProfileIds[screensOf(data.layout)] === id;

  async function reconcile(profile: ProfileRecord): Promise<boolean> {
    if (profiles.profileNeedsDeviceSeed(profile)) return profiles.seedProfileFromCurrentDevice(profile);
    const settings = profileSettingsSignature(profile.data);
    // Most keyboards return unchanged. Drawing everything again would only delay their page.
    if (showsKeyboard(state)) noteKeyboardRecords(state);
    const shown = withOwnRecords(state, profiles.settingsOnScreens(), profile.data);
    const isShown = profileSettingsSignature(shown) === settings;
    if (isShown) noteShownProfile(state, profile);
    else await profiles.showActiveProfile(profile);
    const synced = await profiles.syncProfileToHardware(profile, { isChosen: false });
    profiles.upgradeProfileAfterVerifiedSync(profile, synced, settings);
    return synced;
  }

  async function reconcileActiveProfileAfterHydration(
    profile: ProfileRecord | null,
    complete: (profile: ProfileRecord) => void = () => {},
  ): Promise<boolean> {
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
    // The user's last edits may still be on their way to the device, and not shown yet.
    if (showsProfile(profile)) await profiles.waitForLastEdits();
    return profiles.whileProfileBusy(async () => {
      // Until its turn, the user may have opened another device or chosen another profile.
      if (profileLayout(profile) !== profiles.currentProfileModelKey()) return false;
      const inUse = profiles.profileInUse() ?? profile;
      complete(inUse);
      return reconcile(inUse);
    });
  }

  return {
    reconcileActiveProfileAfterHydration,

    async readDeviceIntoProfile() {
      const device = state.manager?.hidDevice;
      await profiles.profileWorkEnded();
      // A keyboard that has replaced this one gets its profile instead.
      if (!(await page.readIn.changesChecked()) || state.manager?.hidDevice !== device) return false;
      const read = await page.readIn.whileSettingsAreMixed(async () => {
        const { keyColors, customLightLayer, lighting } = state;
        if (!(await page.readIn.hydrateFromDevice())) return false;
        const profile = profiles.currentProfile();
        const isPlaceholder = profile !== null && profiles.profileNeedsDeviceSeed(profile);
        if (isPlaceholder || profiles.keyboardIsUnsettled()) {
          await reconcileActiveProfileAfterHydration(profile);
        } else {
          // The full color value that keyboards report depends on their effect. The page has the user's choice.
          page.lighting.setActiveLightingState({ fullColor: lighting.fullColor });
          // While an effect is running, the keyboard still has the key colors of the previous profile.
          if (state.lighting.mode !== CUSTOM_LIGHT_MODE)
            Object.assign(state, { keyColors, customLightLayer });
          page.lighting.renderLightingControls();
          page.lighting.renderLightingLayerControls();
          page.heWorkspace.renderKeyboard();
        }
        return true;
      });
      if (read) profiles.saveDeviceSettings();
      return read;
    },

    saveDeviceSettings() {
      const profile = profiles.currentProfile();
      if (profile) noteShownProfile(state, profile);
      // Save everything that the keyboard has, including settings that other profiles only record.
      state.keyboardRecords = {};
      profiles.saveActiveProfile();
    },

    async activateProfileForLayout(
      modelKey = profiles.currentProfileModelKey(),
      { apply = true, isRead = true } = {},
    ) {
      // Until now, another window may have had the device and chosen another profile for it.
      const latest = profiles.latestActiveProfileIds()[modelKey];
      const isHere = profiles.profilesForLayout(modelKey).some(({ id }) => id === latest);
      if (latest && isHere && !state.shownProfileIds[screensOf(modelKey)])
        state.activeProfileIds[modelKey] = latest;
      const profile =
        profiles.profileInUse(modelKey) ??
        profiles.ensureDefaultProfile(modelKey, { needsDeviceSeed: !isRead });
      profiles.rememberActiveProfile(profile);
      profiles.applyProfilePresentation(profile.data);
      // If the device fills a placeholder later, edits made until then belong to that profile too.
      if (profiles.profileNeedsDeviceSeed(profile)) noteShownProfile(state, profile);
      // The device's screens keep its profile while the user is on another device's page.
      else if (apply && !showsProfile(profile)) await profiles.showActiveProfile(profile);
      profiles.renderProfileLists();
      return profile;
    },
  };
}
