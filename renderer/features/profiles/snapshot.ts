import type { ProfileData, ProfileRecord } from "../../core/state/profiles";
import { CUSTOM_LIGHT_MODE } from "../../devices/he-keyboard/light-effects";
import {
  PERIPHERAL_HEADSET,
  PERIPHERAL_KEYBOARD,
  PERIPHERAL_MOUSE,
  type PeripheralType,
} from "../../registry";
import type { ProfileContext } from "./context";
import { profileDriverForModel } from "./drivers";
import { profileSettingsAgree } from "./effective-settings";
import { inTravelSteps } from "./hardware/travel-steps";
import { HE_MEMBER_NAMES, HE_MEMBERS } from "./he-profile";
import { isOnlyRecorded, noteKeyboardRecords, withOwnRecords } from "./keyboard-profile";
import { screensOf } from "./page-owner";
import { cloneProfileValue, profileLayout, profileSettingsSignature, touchProfile } from "./records";
import { withChanges } from "./refused-settings";

export interface ProfileSnapshots {
  /** Returns the settings on the model's screens, in the form of its family. */
  settingsOnScreens(modelKey?: string): ProfileData;
  /** Returns the same, but those that the device has refused or lost are as the profile has them. */
  snapshotProfileState(modelKey?: string): ProfileData;
  /**
   * Shows what the keyboard has after it has lost a part of its profile. The profile keeps its own settings, and only gets
   * what the user changes from now on.
   */
  showLostSettings(show: () => void): void;
  /** Returns the settings of a keyboard that was just reset, without its own key colors. */
  snapshotFactoryResetProfileState(): ProfileData;
  /** Returns the settings on the page to replace those of `former`. A placeholder stays one until its device is read. */
  snapshotForProfile(former: ProfileRecord | null): ProfileData;
  /**
   * Saves the settings on each device's screens in the profile that they show, wherever the user is. Returns true if any
   * have changed.
   */
  saveActiveProfile(options?: { persist?: boolean }): boolean;
}

const SCREENS: readonly PeripheralType[] = [PERIPHERAL_KEYBOARD, PERIPHERAL_MOUSE, PERIPHERAL_HEADSET];

export function createProfileSnapshots(context: ProfileContext): ProfileSnapshots {
  const { state, page, profiles } = context;

  function snapshotHeSettings(): ProfileData {
    return {
      app: "Orvanta Studio",
      version: 2,
      layout: state.layoutName,
      ...Object.fromEntries(HE_MEMBER_NAMES.map((name) => [name, HE_MEMBERS[name].take(context)])),
      exportedAt: new Date().toISOString(),
    };
  }

  function settingsOnScreens(modelKey = profiles.currentProfileModelKey()): ProfileData {
    const data = profileDriverForModel(page, modelKey)?.snapshot() ?? snapshotHeSettings();
    return cloneProfileValue({ ...data, keyboardView: state.keyboardView });
  }

  const shownProfile = (screens: PeripheralType) =>
    state.profiles.find(({ id }) => id === state.shownProfileIds[screens]);

  function snapshotProfileState(modelKey?: string): ProfileData {
    const now = settingsOnScreens(modelKey);
    const screens = screensOf(now.layout);
    const before = state.settingsAfterRefusal[screens];
    const profile = shownProfile(screens);
    if (before?.layout !== now.layout || !profile || profiles.profileNeedsDeviceSeed(profile)) return now;
    const wanted = inTravelSteps(profile.data, page);
    // The values of a Hall-effect keyboard's light are compared one by one too.
    const members = Object.entries(now).map(([name, value]) => [
      name,
      isOnlyRecorded(name) ? value : withChanges(wanted[name], before[name], value),
    ]);
    return Object.fromEntries(members);
  }

  /** Notes the settings that are being saved, so that a later change back to the device's own value counts too. */
  function noteSavedSettings(screens: PeripheralType, modelKey: string): void {
    if (state.settingsAfterRefusal[screens])
      state.settingsAfterRefusal[screens] = settingsOnScreens(modelKey);
  }

  function snapshotForProfile(former: ProfileRecord | null): ProfileData {
    const modelKey = (former && profileLayout(former)) || profiles.currentProfileModelKey();
    const data = snapshotProfileState(modelKey);
    const isPlaceholder = former && profiles.profileNeedsDeviceSeed(former);
    if (!isPlaceholder || profiles.profileDeviceWasRead(modelKey)) return data;
    data.needsDeviceSeed = true;
    if (former.data.discardFactoryCustomLightingSeed) data.discardFactoryCustomLightingSeed = true;
    return data;
  }

  /**
   * Returns the profile that these screens show, with their settings. Returns null if there is none, or if it was deleted
   * or its owner has signed out. These settings must not be saved in another profile.
   */
  function shownOn(screens: PeripheralType): { profile: ProfileRecord; now: ProfileData } | null {
    const profile = shownProfile(screens);
    if (!profile || !profiles.profileIsAvailableForCurrentUser(profile)) return null;
    const now = profiles.snapshotForProfile(profile);
    // The view belongs to the device on the page.
    const { layout, keyboardView } = profile.data;
    if (layout !== profiles.currentProfileModelKey()) now.keyboardView = keyboardView;
    return now.layout === layout ? { profile, now } : null;
  }

  /** Returns whether the settings have changed, or null if they may not be saved. */
  function saveScreens(screens: PeripheralType): boolean | null {
    const shown = profiles.savesAfterWork(screens) ? null : shownOn(screens);
    if (!shown) return null;
    const { profile, now } = shown;
    noteSavedSettings(screens, now.layout);
    const isPlaceholder = profiles.profileNeedsDeviceSeed(profile);
    const data = isPlaceholder ? now : withOwnRecords(state, now, profile.data);
    // Boards of the same model may use different travel steps. That doesn't change any setting.
    const known = inTravelSteps(profile.data, page);
    const changed = profileSettingsSignature(data) !== profileSettingsSignature(known);
    const isSeeded = !data.needsDeviceSeed && isPlaceholder;
    if (!changed && !isSeeded) return false;
    // Another view of the keyboard doesn't change its settings.
    if (profile.data.seededFromDevice && profileSettingsAgree(data, known)) data.seededFromDevice = true;
    profile.data = data;
    if (screens === PERIPHERAL_KEYBOARD) noteKeyboardRecords(state, data);
    touchProfile(profile);
    return true;
  }

  return {
    settingsOnScreens,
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

    showLostSettings(show) {
      // The last edits may not be saved yet.
      profiles.saveActiveProfile();
      show();
      state.settingsAfterRefusal[PERIPHERAL_KEYBOARD] = settingsOnScreens(state.layoutName);
    },

    saveActiveProfile({ persist = true } = {}) {
      const saved = SCREENS.map(saveScreens);
      const changed = saved.includes(true);
      if (persist && (changed || saved.includes(false))) profiles.persistProfiles({ syncCloud: changed });
      return changed;
    },
  };
}
