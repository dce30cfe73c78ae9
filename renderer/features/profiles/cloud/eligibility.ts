import { peripheralTypeForModel } from "../../../registry";
import type { ProfileRecord } from "../../../studio/core/state/profiles";
import type { ProfileContext } from "../context";
import { profileDriverForModel } from "../drivers";
import { profileIsDefault, profileLayout, profilePeripheralType } from "../records";
import { profileCloudSignatureDigest, storedCloudSignatureDigest } from "../signatures";

/** What a profile and an account have to do with each other. Without an id it is the signed-in user's. */
export interface CloudEligibility {
  /** It may take the account's copy. */
  profileCanPullFromCloud(profile: ProfileRecord, userId?: string): boolean;
  profileCanSyncToCloud(profile: ProfileRecord, userId?: string): boolean;
  /** The account has all that the profile holds. */
  profileIsCloudSynced(profile: ProfileRecord, userId?: string): boolean;
  /** The studio knows the model's settings. */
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

  function profileCanSyncToCloud(profile: ProfileRecord, userId = signedInUser()): boolean {
    return profileCanPullFromCloud(profile, userId) && !profiles.profileNeedsDeviceSeed(profile);
  }

  return {
    modelCanSync,
    profileCanPullFromCloud,
    profileCanSyncToCloud,

    profileIsCloudSynced(profile, userId = signedInUser()) {
      return (
        profileCanSyncToCloud(profile, userId) &&
        (profile.cloudRevision ?? 0) > 0 &&
        holdsAll(profile, userId)
      );
    },
  };
}

/** The profile is as the account last had it. */
export function holdsAll(profile: ProfileRecord, userId: string): boolean {
  const agreed = storedCloudSignatureDigest(profile);
  return profile.cloudOwnerId === userId && agreed !== "" && agreed === profileCloudSignatureDigest(profile);
}
