import type { ProfileData, ProfileRecord } from "../../core/state/profiles";
import { setText } from "../../core/texts";
import { nextTask } from "../../devices/hid/next-task";
import { SerialQueue } from "../../devices/hid/serial-queue";
import type { ProfileContext } from "./context";
import { profileDriverForModel } from "./drivers";
import { screensOf, settingsAreMixed } from "./page-owner";
import { cloneProfileValue, profileLayout, profileSettingsSignature } from "./records";
import { noteShownProfile } from "./shown-profile";

export interface ProfileSwitching {
  /**
   * Activates the profile, after its device has been opened and earlier work with profiles has ended. Returns false if the
   * device didn't take it, and undefined if the user has chosen another profile or device since.
   */
  selectLocalProfile(id: string): Promise<boolean | undefined>;
  setProfileSwitchBusy(
    active: boolean,
    profile?: Pick<ProfileRecord, "name"> | null,
    options?: { deferOverlayMs?: number },
  ): void;
  waitForProfileSwitchPaint(): Promise<void>;
  /** Waits for edits that the device hasn't confirmed yet, so that they are saved in the right profile. */
  waitForLastEdits(): Promise<void>;
  /** Returns the current settings, to restore them if the device refuses a new profile. */
  profileRollbackPoint(): RollbackPoint;
  /** Shows the active profile's former settings again. Returns true if the device holds them too. */
  restoreProfileHardwareSnapshot(name: string, data: ProfileData): Promise<boolean>;
}

export interface RollbackPoint {
  /** "" if no profile was active. */
  readonly name: string;
  readonly data: ProfileData;
}

/** Milliseconds before the overlay appears. Faster switches need none. */
export const OVERLAY_DELAY_MS = 400;
/** The longest delay that a timer allows. While a device is opened, an overlay would cover its page's instructions. */
const NO_OVERLAY_MS = 2 ** 31 - 1;

export function createProfileSwitching(context: ProfileContext): ProfileSwitching {
  const { state, dom, page, profiles } = context;
  const { profileSwitchOverlay: overlay, profileSelectButton: menuButton } = dom;
  let overlayTimer: ReturnType<typeof setTimeout> | undefined;
  let hadFocus = false;
  const choices = new SerialQueue();
  let latestChoice = "";

  function showOverlay(shown: boolean): void {
    overlay.hidden = !shown;
    document.body.classList.toggle("is-profile-switching", shown);
    document.body.ariaBusy = shown ? "true" : null;
  }

  function setProfileSwitchBusy(
    active: boolean,
    profile: Pick<ProfileRecord, "name"> | null = null,
    { deferOverlayMs = 0 } = {},
  ): void {
    if (profile) setText(dom.profileSwitchName, profile.name);
    clearTimeout(overlayTimer);
    dom.profileSelectSpinner.hidden = !active;
    dom.profileSelect.ariaBusy = String(active);
    // A disabled button loses the focus.
    if (active && !menuButton.disabled) hadFocus = document.activeElement === menuButton;
    menuButton.disabled = active;
    if (!active && hadFocus && document.activeElement === document.body) menuButton.focus();
    if (active && deferOverlayMs > 0) overlayTimer = setTimeout(() => showOverlay(true), deferOverlayMs);
    else showOverlay(active);
  }

  async function waitForProfileSwitchPaint(): Promise<void> {
    if (document.hidden) return;
    const frame = () => new Promise((resolve) => requestAnimationFrame(resolve));
    await frame();
    await frame();
  }

  function profileRollbackPoint(): RollbackPoint {
    const active = profiles.currentProfile();
    if (!active || profiles.profileNeedsDeviceSeed(active)) {
      // Some of the settings on the page may never have been on the keyboard.
      const data = profiles.withoutUnreadSettings(profiles.snapshotProfileState());
      return { name: active?.name ?? "", data };
    }
    // While a device is being opened, its screens may have other settings than the profile.
    const isShown = state.shownProfileIds[screensOf(profileLayout(active))] === active.id;
    return {
      name: active.name,
      data: isShown ? profiles.snapshotProfileState() : cloneProfileValue(active.data),
    };
  }

  async function restoreProfileHardwareSnapshot(name: string, data: ProfileData): Promise<boolean> {
    const isShown = await profiles.applyProfileSnapshot(data, { silent: true });
    const profile = profiles.currentProfile();
    if (isShown && profile) noteShownProfile(state, profile);
    if (!profiles.profileDeviceConnected(data.layout)) return true;
    return profiles.syncProfileToHardware(
      { name: name || "Previous profile", data },
      { logResult: false, isChosen: false },
    );
  }

  async function waitForLastEdits(): Promise<void> {
    await page.heWorkspace.repeatHeldEdits();
    page.lighting.writeLightingNow();
    const driver = profileDriverForModel(page, profiles.currentProfileModelKey());
    if (driver) await driver.settled?.();
    else if (state.manager?.hidDevice) await page.keymap.inDeviceTurn(() => {}).catch(() => {});
    await nextTask();
  }

  /** Shows the profile and writes it to the device. If the device refuses it, restores the previous profile. */
  async function switchTo(profile: ProfileRecord): Promise<boolean | undefined> {
    if (!profiles.profileIsAvailableForCurrentUser(profile)) return undefined;
    if (profiles.profileNeedsDeviceSeed(profile)) {
      profiles.rememberActiveProfile(profile);
      noteShownProfile(state, profile);
      if (!profiles.seedProfileFromCurrentDevice(profile)) profiles.persistProfiles({ syncCloud: false });
      return true;
    }
    // A sync may replace the record in the meantime.
    const target = { name: profile.name, data: cloneProfileValue(profile.data) };
    const settings = profileSettingsSignature(target.data);
    const previous = profileRollbackPoint();
    await profiles.showActiveProfile({ ...profile, ...target });
    const synced = await profiles.syncProfileToHardware(target);
    if (!synced && !profiles.currentProfile() && profiles.profileIsAvailableForCurrentUser(profile)) {
      // The user of the previous profile has signed out, so this one stays. The device gets it at the next connection.
      profiles.rememberActiveProfile(profile);
      profiles.persistProfiles({ syncCloud: false });
      return false;
    }
    if (!synced) {
      page.heWorkspace.forgetHeldEdits();
      const restored = await restoreProfileHardwareSnapshot(previous.name, previous.data);
      page.core.log(
        "Profile switch canceled",
        restored
          ? `${target.name} was not activated because hardware verification failed. ${previous.name || "The previous profile"} remains active.`
          : `${target.name} was not activated. Reconnect the keyboard to finish restoring ${previous.name || "the previous profile"}.`,
      );
      return false;
    }
    profiles.rememberActiveProfile(profile);
    const saved = profiles.upgradeProfileAfterVerifiedSync(profile, synced, settings);
    if (!saved) profiles.persistProfiles({ syncCloud: false });
    void profiles.recordCloudProfileApplied(profile);
    page.core.log("Profile loaded", profile.name);
    return true;
  }

  /** Activates the profile once the device on the page is ready for it. */
  async function choose(profile: ProfileRecord): Promise<boolean | undefined> {
    const { id } = profile;
    if (id === state.activeProfileId) return true;
    setProfileSwitchBusy(true, profile, { deferOverlayMs: NO_OVERLAY_MS });
    try {
      await profiles.deviceSettled();
      const modelKey = profileLayout(profile);
      if (!state.profiles.includes(profile) || latestChoice !== id) return undefined;
      if (modelKey && modelKey !== profiles.currentProfileModelKey()) {
        // The user has opened another device's page. This device gets the profile when the user returns.
        state.activeProfileIds[modelKey] = id;
        profiles.persistProfiles({ syncCloud: false });
        return undefined;
      }
      if (settingsAreMixed(context)) {
        page.core.log("Profile unavailable", "Finish the firmware update first.");
        return undefined;
      }
      profiles.saveActiveProfile();
      setProfileSwitchBusy(true, profile, { deferOverlayMs: OVERLAY_DELAY_MS });
      return await profiles.whileProfileBusy(async () => {
        state.profileApplyingId = id;
        profiles.renderProfileLists();
        await waitForProfileSwitchPaint();
        return switchTo(profile);
      });
    } finally {
      setProfileSwitchBusy(false);
      profiles.renderProfileLists();
    }
  }

  return {
    setProfileSwitchBusy,
    waitForProfileSwitchPaint,
    waitForLastEdits,
    profileRollbackPoint,
    restoreProfileHardwareSnapshot,

    async selectLocalProfile(id) {
      const profile = state.profiles.find((profile) => profile.id === id);
      if (!profile) return undefined;
      profiles.setProfileSelectOpen(false);
      const modelKey = profileLayout(profile);
      if (modelKey && modelKey !== profiles.currentProfileModelKey()) {
        const owner = profiles.currentProfileModelName(modelKey);
        page.core.log("Profile unavailable", `${profile.name} belongs to ${owner}.`);
        return undefined;
      }
      latestChoice = id;
      return choices.run(() => (latestChoice === id ? choose(profile) : undefined));
    },
  };
}
