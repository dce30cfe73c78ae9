import type { ProfileRecord } from "../../../core/state/profiles";
import { addCopy, copyForOwner } from "../cloud/copies";
import type { ProfileContext } from "../context";
import { profileSettingsDigest } from "../effective-settings";
import { profileIsDefault } from "../records";

/**
 * All users of a computer share its Default profiles, but their edits belong to them. Edits that were made while nobody
 * was signed in belong to the next user.
 */
export interface DefaultEdits {
  /**
   * Notes which edits belong to a user who signs out, because their account doesn't have them. If the account was
   * deleted, no other user gets these edits.
   */
  noteUnsentEdits(userId: string, accountIsGone: boolean): void;
  /** Keeps such edits as copies that only their owner sees. Call this when another user signs in. */
  keepUnsentEditsOfOthers(userId: string): void;
}

export function createDefaultEdits(context: ProfileContext): DefaultEdits {
  const { state, profiles } = context;

  const isUnsent = (profile: ProfileRecord, userId: string) =>
    !profile.data.seededFromDevice &&
    !profiles.profileNeedsDeviceSeed(profile) &&
    !profiles.profileIsCloudSynced(profile, userId) &&
    profile.cloudSettingsDigest !== profileSettingsDigest(profile.data);

  return {
    noteUnsentEdits(userId, accountIsGone) {
      for (const profile of state.profiles) {
        if (!profileIsDefault(profile) || !isUnsent(profile, userId)) continue;
        const settings = profileSettingsDigest(profile.data);
        if (accountIsGone) profile.cloudSettingsDigest = settings;
        else Object.assign(profile, { unsentOwnerId: userId, unsentSettingsDigest: settings });
      }
      profiles.persistProfiles({ syncCloud: false });
    },

    keepUnsentEditsOfOthers(userId) {
      for (const profile of [...state.profiles]) {
        const { unsentOwnerId, unsentSettingsDigest } = profile;
        delete profile.unsentOwnerId;
        delete profile.unsentSettingsDigest;
        if (!unsentOwnerId || unsentOwnerId === userId) continue;
        addCopy(context, copyForOwner(profile, unsentOwnerId));
        // The profile no longer matches any account's copy.
        delete profile.cloudOwnerId;
        delete profile.cloudRevision;
        delete profile.cloudUpdatedAt;
        delete profile.cloudSignatureDigest;
        profile.cloudSettingsDigest = unsentSettingsDigest;
      }
      profiles.persistProfiles({ syncCloud: false });
    },
  };
}
