import type { ProfileRecord } from "../../../core/state/profiles";
import { accountErrorMessage } from "../account-error";
import type { ProfileContext } from "../context";
import { profileIsDefault } from "../records";
import { cloudProfileKey } from "../signatures";
import type { CloudWork } from "./cloud-work";
import { type CloudEligibility, createCloudEligibility } from "./eligibility";
import type { CloudSession } from "./sync-pass";

/** Syncs profiles with the account. Code that only signed-in users need loads when it is needed. */
export interface CloudSync extends Omit<CloudEligibility, "modelCanSync"> {
  /** Returns true if all profiles that can be in the account are synced. */
  synchronizeCloudProfiles(): Promise<boolean>;
  /** Starts a sync half a second after the last change. */
  scheduleCloudProfileSync(): void;
  /**
   * Cancels planned syncs, because the user has changed or signed out. Await `state.auth.syncPromise` first.
   */
  forgetCloudSync(): void;

  /** Remembers that the device still has older settings than the profile. */
  deferCloudApply(profile: ProfileRecord): void;
  clearDeferredCloudApply(): void;
  flushDeferredCloudApply(): Promise<boolean>;

  recordCloudProfileApplied(profile: ProfileRecord): Promise<boolean>;
  /** Returns false if the profile couldn't be deleted from the account. Then don't delete it here either. */
  deleteCloudProfile(profile: ProfileRecord): Promise<boolean>;
}

const SYNC_DELAY_MS = 500;

export function createCloudSync(context: ProfileContext): CloudSync {
  const { state, page, profiles } = context;
  const { modelCanSync, ...eligibility } = createCloudEligibility(context);
  const { profileCanSyncToCloud, profileIsCloudSynced } = eligibility;
  let work: Promise<CloudWork> | null = null;
  /** Id of the active profile with newer settings that still have to be written to the device. */
  let deferred = "";

  /** True after a failed sync, until a later one works. */
  let hasFailed = false;

  function load(): Promise<CloudWork> {
    work ??= import("./cloud-work").then(
      ({ createCloudWork }) => createCloudWork(context, { ...eligibility, modelCanSync }),
      (error) => {
        work = null;
        throw error;
      },
    );
    return work;
  }

  /** Returns null while profiles can't be synced. */
  function session(): CloudSession | null {
    const { client, user, localProfilesReady } = state.auth;
    return client && user && localProfilesReady && !state.manager?.isPreview
      ? { client, userId: user.id }
      : null;
  }

  const syncable = () => state.profiles.filter((profile) => profileCanSyncToCloud(profile));

  function showSyncing(): void {
    for (const profile of syncable()) {
      if (!profileIsCloudSynced(profile)) state.auth.syncingProfileKeys.add(cloudProfileKey(profile));
    }
    profiles.renderProfileLists();
  }

  function cancelTimer(): void {
    if (state.auth.syncTimer !== null) clearTimeout(state.auth.syncTimer);
    state.auth.syncTimer = null;
  }

  function scheduleCloudProfileSync(): void {
    if (state.auth.suppressCloudSync || !session()) return;
    cancelTimer();
    state.auth.syncPending = false;
    showSyncing();
    state.auth.syncTimer = setTimeout(() => {
      state.auth.syncTimer = null;
      void synchronizeCloudProfiles();
    }, SYNC_DELAY_MS);
  }

  async function run(current: CloudSession): Promise<boolean> {
    const { auth } = state;
    for (const profile of syncable()) auth.syncErrorProfileKeys.delete(cloudProfileKey(profile));
    showSyncing();
    try {
      const isDone = await (await load()).runSyncPass(current);
      if (isDone && hasFailed) page.core.log("Cloud profile sync resumed", "Your profiles are synced again.");
      hasFailed &&= !isDone;
      return isDone;
    } catch (error) {
      hasFailed = true;
      page.core.log("Cloud profile sync paused", accountErrorMessage(error));
      return false;
    } finally {
      auth.syncPromise = null;
      auth.syncingProfileKeys.clear();
      profiles.renderProfileLists();
      if (auth.syncPending) scheduleCloudProfileSync();
    }
  }

  async function synchronizeCloudProfiles(): Promise<boolean> {
    const { auth } = state;
    const current = session();
    if (!current) return false;
    if (auth.syncPromise) {
      auth.syncPending = true;
      return auth.syncPromise;
    }
    if (profiles.profileDeletionsInProgress() > 0 || state.profileBusy) {
      auth.syncPending = true;
      return false;
    }
    auth.syncPromise = run(current);
    return auth.syncPromise;
  }

  return {
    ...eligibility,
    synchronizeCloudProfiles,
    scheduleCloudProfileSync,

    forgetCloudSync() {
      cancelTimer();
      state.auth.syncPending = false;
      state.auth.syncingProfileKeys.clear();
      state.auth.syncErrorProfileKeys.clear();
    },

    deferCloudApply({ id }) {
      deferred = id;
    },

    clearDeferredCloudApply() {
      deferred = "";
    },

    async flushDeferredCloudApply() {
      if (!deferred || state.profileBusy) return false;
      const profile = profiles.currentProfile();
      const isActive = profile?.id === deferred;
      deferred = "";
      return isActive && (await load()).applyActiveProfileAfterCloudSync(profile);
    },

    async recordCloudProfileApplied(profile) {
      const current = session();
      if (!current || !profileIsCloudSynced(profile)) return false;
      try {
        await (await load()).noteCloudProfileApplied(profile, current.userId, current.client);
        return true;
      } catch {
        // The record is only for information, so a failure has no consequences.
        return false;
      }
    },

    async deleteCloudProfile(profile) {
      const current = session();
      if (!state.auth.user && profile.cloudOwnerId) {
        // Otherwise the next sync would bring the profile back.
        page.core.log("Cloud profile deletion paused", "Your account can't be reached.");
        return false;
      }
      if (!current || profileIsDefault(profile) || profile.ownerId !== current.userId) return true;
      try {
        return await (await load()).deleteFromCloud(profile, current);
      } catch (error) {
        page.core.log("Cloud profile deletion paused", accountErrorMessage(error));
        return false;
      }
    },
  };
}
