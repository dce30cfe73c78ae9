import type { ProfileRecord } from "../../../core/state/profiles";
import { showProfileActionConfirmation } from "../confirmation";
import { settingsAreMixed } from "../page-owner";
import {
  cloneProfileValue,
  copyOfProfile,
  createProfileId,
  MAX_CLOUD_PROFILES_PER_MODEL,
  profileIsDefault,
  profileLayout,
  profileSettingsSignature,
  touchProfile,
} from "../records";
import { noteCopiedProfile, noteShownProfile } from "../shown-profile";
import { OVERLAY_DELAY_MS } from "../switching";
import type { ListContext } from "./parts";

export interface CreationOptions {
  keepManagerOpen?: boolean;
}

/** Creates, copies and deletes profiles that belong to an account. */
export interface CustomProfiles {
  /** Asks the user to sign in first, if necessary. */
  requestNewProfile(options?: CreationOptions): Promise<ProfileRecord | null>;
  createLocalProfile(options?: CreationOptions & { authenticated?: boolean }): ProfileRecord | null;
  requestDuplicateProfile(id: string, options?: CreationOptions): Promise<ProfileRecord | null>;
  duplicateLocalProfile(
    id: string,
    options?: CreationOptions & { authenticated?: boolean },
  ): ProfileRecord | null;
  /** Returns why no more profiles can be added for this model, or "" if there is room. */
  profileLimitNote(): string;
  confirmDeleteProfile(profile: ProfileRecord): Promise<boolean>;
  deleteLocalProfile(id: string): Promise<boolean>;
  /** Returns the number of running deletions. Don't start a sync until it is 0. */
  profileDeletionsInProgress(): number;
}

const BUSY_POLL_MS = 100;

export function createCustomProfiles(context: ListContext): CustomProfiles {
  const { state, dom, page } = context;
  let deletions = 0;

  /** Returns true while the page shows neither the device's settings nor those of one profile. */
  const settingsAreMoving = () => state.profileBusy || settingsAreMixed(context);

  const findProfile = (id: string) => state.profiles.find((profile) => profile.id === id);

  function profileLimitNote(): string {
    const { profiles } = context;
    const limit = MAX_CLOUD_PROFILES_PER_MODEL;
    if (profiles.profilesForLayout().length < limit) return "";
    return `${profiles.currentProfileModelName()} already has ${limit} profiles. Delete one to make room.`;
  }

  function roomForOneMore(): boolean {
    const note = profileLimitNote();
    if (note) page.core.log("Profile limit reached", note);
    return !note;
  }

  /**
   * Saves edits that the page shows but hasn't finished writing. They belong to the profile that is still
   * active.
   */
  const saveEdits = () => context.profiles.saveActiveProfile({ persist: false });

  function add(profile: ProfileRecord, ownerId: string): ProfileRecord {
    profile.ownerId = ownerId;
    profile.updatedAt = new Date().toISOString();
    context.profiles.nameDistinctly(profile);
    state.profiles.push(profile);
    return profile;
  }

  function show(keepManagerOpen: boolean): void {
    context.profiles.persistProfiles();
    context.profiles.renderProfileLists();
    if (!keepManagerOpen) context.profiles.setProfileSelectOpen(false);
  }

  function createLocalProfile({ keepManagerOpen = false, authenticated = false } = {}): ProfileRecord | null {
    const { profiles } = context;
    const { user } = state.auth;
    if (!authenticated || !user) {
      profiles.openProfileAuth({ createProfile: true, keepManagerOpen });
      return null;
    }
    if (!roomForOneMore()) return null;
    if (settingsAreMoving()) {
      page.core.log("Profile not created", "Finish the firmware update first.");
      return null;
    }
    saveEdits();
    const data = profiles.snapshotProfileState();
    // The device hasn't been read yet, so fill this profile from it instead of overwriting it.
    if (!profiles.profileDeviceWasRead()) data.needsDeviceSeed = true;
    const number = profiles.profilesForLayout().length + 1;
    const profile = add({ id: createProfileId(), name: `Profile ${number}`, data }, user.id);
    profiles.rememberActiveProfile(profile);
    noteCopiedProfile(state, profile);
    show(keepManagerOpen);
    page.core.log("Profile created", profile.name);
    return profile;
  }

  function duplicateLocalProfile(
    id: string,
    { keepManagerOpen = false, authenticated = false } = {},
  ): ProfileRecord | null {
    const { profiles } = context;
    const source = profiles.profilesForLayout().find((profile) => profile.id === id);
    if (!source) {
      page.core.log("Profile duplication skipped", "The source profile is not available for this device.");
      return null;
    }
    const { user } = state.auth;
    if (!authenticated || !user) {
      profiles.openProfileAuth({ createProfile: true, keepManagerOpen, duplicateProfileId: id });
      return null;
    }
    if (!roomForOneMore()) return null;
    saveEdits();
    const copy = add(copyOfProfile(source), user.id);
    show(keepManagerOpen);
    profiles.beginProfileRename(copy.id);
    page.core.log("Profile duplicated", copy.name);
    return copy;
  }

  async function confirmDeleteProfile(profile: ProfileRecord): Promise<boolean> {
    const { deleteProfileOverlay, deleteProfileTitle, deleteProfileDescription } = dom;
    deleteProfileTitle.textContent = `Delete ${profile.name}?`;
    deleteProfileDescription.textContent = context.profiles.profileIsCloudSynced(profile)
      ? "This removes the profile from this device and your cloud account."
      : "This removes the profile from this device. This cannot be undone.";
    return showProfileActionConfirmation(
      deleteProfileOverlay,
      dom.cancelDeleteProfileButton,
      dom.confirmDeleteProfileButton,
    );
  }

  /** Switches the device to the next profile of its model. */
  async function replaceActiveProfile(modelKey: string): Promise<void> {
    const { profiles } = context;
    const next = profiles.profilesForLayout(modelKey)[0] ?? profiles.ensureDefaultProfile(modelKey);
    profiles.rememberActiveProfile(next);
    if (modelKey !== profiles.currentProfileModelKey()) return;
    if (profiles.profileNeedsDeviceSeed(next)) {
      noteShownProfile(state, next);
      profiles.seedProfileFromCurrentDevice(next);
      return;
    }
    await profiles.whileProfileBusy(async () => {
      state.profileApplyingId = next.id;
      profiles.setProfileSwitchBusy(true, next, { deferOverlayMs: OVERLAY_DELAY_MS });
      profiles.persistProfiles({ syncCloud: false });
      profiles.renderProfileLists();
      try {
        const target = { name: next.name, data: cloneProfileValue(next.data) };
        await profiles.showActiveProfile(next);
        const synced = await profiles.syncProfileToHardware(target);
        profiles.upgradeProfileAfterVerifiedSync(next, synced, profileSettingsSignature(target.data));
      } finally {
        profiles.setProfileSwitchBusy(false);
      }
    });
  }

  async function removeEverywhere(profile: ProfileRecord, userId: string | undefined): Promise<boolean> {
    const { profiles } = context;
    const { id, name } = profile;
    // The profile's first upload may still be running, and must not arrive after the deletion.
    await state.auth.syncPromise;
    if (state.auth.user?.id !== userId || !findProfile(id)) return false;
    if (!(await profiles.deleteCloudProfile(profile))) {
      profiles.renderProfileLists();
      return false;
    }
    // The user's last edits belong to this profile, not to the next one.
    await profiles.deviceSettled();
    // The profile may be on its way to the device.
    while (settingsAreMoving()) await new Promise((resolve) => setTimeout(resolve, BUSY_POLL_MS));

    state.profiles = state.profiles.filter((other) => other.id !== id);
    // The deletion has to be later than every edit, even if the computers' clocks differ.
    touchProfile(profile);
    profiles.rememberProfileDeletion(id, profile.updatedAt);
    const modelKey = profileLayout(profile);
    if (state.activeProfileId === id) await replaceActiveProfile(modelKey);
    else if (state.activeProfileIds[modelKey] === id) {
      state.activeProfileIds[modelKey] = profiles.profilesForLayout(modelKey)[0]?.id ?? "";
    }
    profiles.persistProfiles();
    profiles.renderProfileLists();
    page.core.log("Profile deleted", name);
    return true;
  }

  return {
    createLocalProfile,
    duplicateLocalProfile,
    profileLimitNote,
    confirmDeleteProfile,
    profileDeletionsInProgress: () => deletions,

    async requestNewProfile(options) {
      // Until the device has been opened, the page doesn't have the settings that the user means.
      if (state.auth.user) await context.profiles.deviceSettled();
      return createLocalProfile({ ...options, authenticated: !!state.auth.user });
    },

    async requestDuplicateProfile(id, options) {
      // The copy gets the user's last edits too.
      if (state.auth.user) await context.profiles.deviceSettled();
      return duplicateLocalProfile(id, { ...options, authenticated: !!state.auth.user });
    },

    async deleteLocalProfile(id) {
      const { profiles } = context;
      const profile = findProfile(id);
      if (!profile || profileIsDefault(profile)) return false;
      if (profiles.profilesForLayout(profileLayout(profile)).length === 1) return false;
      const userId = state.auth.user?.id;
      if (!(await confirmDeleteProfile(profile))) return false;
      deletions += 1;
      try {
        return await removeEverywhere(profile, userId);
      } finally {
        deletions -= 1;
        if (!deletions && state.auth.syncPending) {
          state.auth.syncPending = false;
          profiles.scheduleCloudProfileSync();
        }
        await profiles.flushDeferredCloudApply();
      }
    },
  };
}
