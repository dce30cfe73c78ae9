/*
 * Puts profiles and the signed-in user into chosen cloud states by changing the page's records
 * directly, without any upload. Profiles are looked up by id at each call, and a hook that needs a
 * profile or user and finds none returns false without changing anything. `agreeWithCloud` is the
 * step that makes a profile look uploaded: its owner, times, revision and baseline have to match.
 */
import type { AuthState } from "../core/state/account";
import type { ProfileRecord } from "../core/state/profiles";
import type { TestHooksContext } from "../studio/wiring/test-hooks";
import { TEST_USER_ID } from "./route";

/** Test hooks for the page's record of the account's profiles and pictures. */
export function accountHooks(context: TestHooksContext) {
  const { state, cloudProfileKey, rememberCloudBaseline, profileCloudSignature } = context;
  const { auth } = state;
  const profileOf = (id: string) => state.profiles.find((profile) => profile.id === id);

  function agreeWithCloud(profile: ProfileRecord, userId: string): void {
    const now = new Date().toISOString();
    delete profile.data.needsDeviceSeed;
    if (!context.profileIsDefault(profile)) profile.ownerId = userId;
    // Both times get the same value, so neither side looks newer. The revision is at least 1: a
    // profile without one gets 1, and one at 5 keeps 5.
    Object.assign(profile, {
      cloudOwnerId: userId,
      updatedAt: now,
      cloudUpdatedAt: now,
      cloudRevision: Math.max(1, profile.cloudRevision ?? 0),
    });
    // The signature is taken after the changes above, so the baseline describes the profile as it
    // is now.
    rememberCloudBaseline(profile, profileCloudSignature(profile));
    auth.syncingProfileKeys.delete(cloudProfileKey(profile));
    auth.syncErrorProfileKeys.delete(cloudProfileKey(profile));
  }

  return {
    setProfileCloudState(id: string, synced = true): boolean {
      const profile = profileOf(id);
      if (!profile || !auth.user) return false;
      if (synced) agreeWithCloud(profile, auth.user.id);
      else {
        // Removes the time, revision and digest of the upload, but leaves `cloudOwnerId` as it is.
        delete profile.cloudUpdatedAt;
        delete profile.cloudRevision;
        delete profile.cloudSignatureDigest;
      }
      context.persistProfiles({ syncCloud: false });
      context.renderProfileLists();
      // The answer comes from the page's own check, not from `synced`, so a caller can tell
      // whether the change had the intended effect.
      return context.profileIsCloudSynced(profile);
    },

    setProfileCloudSyncing(id: string, syncing = true): boolean {
      const profile = profileOf(id);
      if (!profile) return false;
      const key = cloudProfileKey(profile);
      if (syncing) auth.syncingProfileKeys.add(key);
      else auth.syncingProfileKeys.delete(key);
      context.renderProfileLists();
      return auth.syncingProfileKeys.has(key);
    },

    setProfileCloudUpdatedAt(id: string, value: string): boolean {
      const profile = profileOf(id);
      if (profile) profile.cloudUpdatedAt = value;
      return profile !== undefined;
    },

    setProfileAvatar(id: string, url: string): boolean {
      const profile = profileOf(id);
      if (!profile) return false;
      // A profile without a layout counts as one for the current layout.
      const model = profile.data.layout || state.layoutName;
      profile.avatarPath = `${TEST_USER_ID}/keyboard/${model}/${profile.id}/avatar`;
      auth.avatarUrls.set(profile.avatarPath, url);
      // The account already has the picture, so it doesn't count as an edit.
      if (auth.user && profile.cloudOwnerId === auth.user.id) {
        rememberCloudBaseline(profile, profileCloudSignature(profile));
      }
      context.renderProfileLists();
      return true;
    },

    setAccountAvatar(url: string): boolean {
      const { user } = auth;
      if (!user) return false;
      user.user_metadata = { ...user.user_metadata, ovhe_avatar_path: `${user.id}/account/avatar` };
      auth.accountAvatarUrl = url;
      context.renderProfileAuthState();
      context.renderAccountAvatars();
      return true;
    },

    replayAuthSession: () => context.handleProfileAuthSession(auth.session),
    refreshAvatarUrls: context.refreshProfileAvatarUrls,

    cloudSyncScheduled: () => auth.syncTimer !== null,
    cancelScheduledCloudSync(): void {
      if (auth.syncTimer !== null) clearTimeout(auth.syncTimer);
      // Clearing the timer doesn't change this field, and `cloudSyncScheduled` looks at nothing
      // else.
      auth.syncTimer = null;
      auth.syncingProfileKeys.clear();
    },

    // Without an argument, the client is removed and the account is no longer ready.
    setProfileAuthClient(client: AuthState["client"] = null): boolean {
      auth.client = client;
      auth.ready = client !== null;
      context.renderProfileAuthState();
      return auth.ready;
    },
  };
}
