import type { ProfileData, ProfileRecord } from "../../core/state/profiles";
import { CUSTOM_LIGHT_MODE } from "../../devices/he-keyboard/light-effects";
import type { ProfileContext } from "./context";
import { profileDriverForModel } from "./drivers";
import { inTravelSteps } from "./hardware/travel-steps";
import { HE_MEMBER_NAMES, HE_MEMBERS } from "./he-profile";
import { noteKeyboardRecords, withOwnRecords } from "./keyboard-profile";
import { settingsAreMixed, showsKeyboard } from "./page-owner";
import {
  cloneProfileValue,
  profileLayout,
  profileSettingsAgree,
  profileSettingsSignature,
  touchProfile,
} from "./records";

export interface ProfileSnapshots {
  /** Returns the settings on the page, in the form of their device's family. */
  snapshotProfileState(): ProfileData;
  /** Returns the settings of a keyboard that was just reset, without its own key colors. */
  snapshotFactoryResetProfileState(): ProfileData;
  /** Returns the settings on the page to replace those of `former`. A placeholder stays one until its device is read. */
  snapshotForProfile(former: ProfileRecord | null): ProfileData;
  /** Saves the settings on the page in their profile. Returns true if they have changed. */
  saveActiveProfile(options?: { persist?: boolean }): boolean;
}

export function createProfileSnapshots(context: ProfileContext): ProfileSnapshots {
  const { state, page, profiles } = context;

  function snapshotHeSettings(): ProfileData {
    return {
      app: "Orvanta Studio",
      version: 2,
      layout: profiles.currentProfileModelKey(),
      ...Object.fromEntries(HE_MEMBER_NAMES.map((name) => [name, HE_MEMBERS[name].take(context)])),
      exportedAt: new Date().toISOString(),
    };
  }

  function snapshotProfileState(): ProfileData {
    const driver = profileDriverForModel(page, profiles.currentProfileModelKey());
    const { keyboardView } = state;
    const data = driver?.snapshot();
    return cloneProfileValue(data ? { ...data, keyboardView } : snapshotHeSettings());
  }

  function snapshotForProfile(former: ProfileRecord | null): ProfileData {
    const data = snapshotProfileState();
    if (!former || !profiles.profileNeedsDeviceSeed(former) || profiles.profileDeviceWasRead()) return data;
    data.needsDeviceSeed = true;
    if (former.data.discardFactoryCustomLightingSeed) data.discardFactoryCustomLightingSeed = true;
    return data;
  }

  /**
   * Returns the profile whose settings the page holds, or null if there is none, or if it was deleted or its owner has
   * signed out. These settings must not be saved in another profile.
   */
  function profileOnPage(): ProfileRecord | null {
    if (showsKeyboard(state)) {
      return profiles.profilesForLayout().find(({ id }) => id === state.keyboardProfileId) ?? null;
    }
    const active = profiles.currentProfile();
    if (state.activeProfileId && !active) return null;
    if (active && profileLayout(active) === profiles.currentProfileModelKey()) return active;
    const profile = profiles.profileInUse() ?? profiles.ensureDefaultProfile();
    profiles.rememberActiveProfile(profile);
    return profile;
  }

  return {
    snapshotProfileState,
    snapshotForProfile,

    snapshotFactoryResetProfileState() {
      const driver = profileDriverForModel(page, profiles.currentProfileModelKey());
      const data = driver?.snapshot();
      if (data) return data;
      // Keep key colors only if the keyboard shows them. They were then painted after the reset.
      if (state.lighting.mode !== CUSTOM_LIGHT_MODE) state.keyColors = new Map();
      page.heWorkspace.renderKeyboard();
      page.view.syncRiloLighting();
      return snapshotProfileState();
    },

    saveActiveProfile({ persist = true } = {}) {
      // The page has some of the device's settings and some of a profile's.
      if (settingsAreMixed(context) || state.profileBusy) return false;
      const profile = profileOnPage();
      if (!profile) return false;
      const now = snapshotForProfile(profile);
      const isPlaceholder = profiles.profileNeedsDeviceSeed(profile);
      const data = isPlaceholder ? now : withOwnRecords(state, now, profile.data);
      // Boards of the same model may use different travel steps. That doesn't change any setting.
      const known = inTravelSteps(profile.data, page);
      const changed = profileSettingsSignature(data) !== profileSettingsSignature(known);
      const isSeeded = !data.needsDeviceSeed && isPlaceholder;
      if (changed || isSeeded) {
        // Another view of the keyboard doesn't change its settings.
        if (profile.data.seededFromDevice && profileSettingsAgree(data, known)) data.seededFromDevice = true;
        profile.data = data;
        if (showsKeyboard(state)) noteKeyboardRecords(state);
        touchProfile(profile);
      }
      if (persist) profiles.persistProfiles({ syncCloud: changed || isSeeded });
      return changed || isSeeded;
    },
  };
}
