import type { ProfileRecord } from "../../../core/state/profiles";
import { peripheralTypeForModel } from "../../../registry";
import type { ProfileContext } from "../context";
import { profileDriverForModel } from "../drivers";
import {
  MAX_CLOUD_PROFILES_PER_MODEL,
  profileIsDefault,
  profileLayout,
  profilePeripheralType,
} from "../records";
import { profileCloudSignatureDigest, storedCloudSignatureDigest } from "../signatures";

/** Rules for syncing a profile with an account. Without a user id, they apply to the signed-in user. */
export interface CloudEligibility {
  /** Returns true if the account's copy may replace the profile. */
  profileCanPullFromCloud(profile: ProfileRecord, userId?: string): boolean;
  profileCanSyncToCloud(profile: ProfileRecord, userId?: string): boolean;
  /**
   * Returns true if the account has no room for this profile. It then stays on this computer until another one of its
   * model is deleted.
   */
  cloudIsFullFor(profile: ProfileRecord, userId?: string): boolean;
  /** Returns true if the account has everything in the profile. */
  profileIsCloudSynced(profile: ProfileRecord, userId?: string): boolean;
  /** Returns true if Studio knows the model's settings. */
  modelCanSync(modelKey: string): boolean;
}

export function createCloudEligibility(context: ProfileContext): CloudEligibility {
  const { state, page, profiles } = context;
  const signedInUser = () => state.auth.user?.id ?? "";

  const modelCanSync = (modelKey: string) =>
    peripheralTypeForModel(modelKey) !== "" &&
    (state.rawLayouts.has(modelKey) || profileDriverForModel(page, modelKey) !== null);

  function profileCanPullFromCloud(profile: ProfileRecord, userId = signedInUser()): boolean {
    return (
      userId !== "" &&
      !state.manager?.isPreview &&
      !profile.data.previewOnly &&
      profilePeripheralType(profile) !== "" &&
      modelCanSync(profileLayout(profile)) &&
      (profileIsDefault(profile) || !profile.ownerId || profile.ownerId === userId)
    );
  }

  function cloudIsFullFor(profile: ProfileRecord, userId = signedInUser()): boolean {
    const isInCloud = ({ cloudOwnerId, cloudRevision }: ProfileRecord) =>
      cloudOwnerId === userId && Boolean(cloudRevision);
    if (isInCloud(profile) || !profileCanPullFromCloud(profile, userId)) return false;
    const modelKey = profileLayout(profile);
    const others = state.profiles.filter((other) => profileLayout(other) === modelKey && isInCloud(other));
    return others.length >= MAX_CLOUD_PROFILES_PER_MODEL;
  }

  function profileCanSyncToCloud(profile: ProfileRecord, userId = signedInUser()): boolean {
    return (
      profileCanPullFromCloud(profile, userId) &&
      !profiles.profileNeedsDeviceSeed(profile) &&
      !cloudIsFullFor(profile, userId)
    );
  }

  return {
    modelCanSync,
    profileCanPullFromCloud,
    profileCanSyncToCloud,
    cloudIsFullFor,

    profileIsCloudSynced(profile, userId = signedInUser()) {
      return (
        profileCanSyncToCloud(profile, userId) &&
        (profile.cloudRevision ?? 0) > 0 &&
        holdsAll(profile, userId)
      );
    },
  };
}

/** Returns true if the profile hasn't changed since its last sync. */
export function holdsAll(profile: ProfileRecord, userId: string): boolean {
  const agreed = storedCloudSignatureDigest(profile);
  return profile.cloudOwnerId === userId && agreed !== "" && agreed === profileCloudSignatureDigest(profile);
}
