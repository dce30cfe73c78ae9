import type { ProfileRecord } from "../../core/state/profiles";
import { isRecord } from "../../core/stored";
import type { ProfileContext } from "./context";
import { profileIsDefault, profileModifiedAt, profileSettingsSignature } from "./records";
import { forgetChangedProfile } from "./shown-profile";
import { LOCAL_PROFILE_STORAGE_KEY } from "./store";

export interface StoreMerge {
  /** Merges what another window has saved. Returns true if profiles have changed. */
  mergeExternalProfileStore(text: string): boolean;
  handleExternalProfileStoreChange(event: StorageEvent): boolean;
}

/** Adopts what the other window has synced. Otherwise its upload would look like an edit on another computer. */
function adoptAgreement(profile: ProfileRecord, other: ProfileRecord): void {
  const { cloudOwnerId, cloudRevision = 0, cloudUpdatedAt, cloudSignatureDigest } = other;
  const { cloudName, cloudSettingsDigest } = other;
  // A Default profile may have been changed before the sign-in. The account's one takes priority over that.
  const isNew = !profile.cloudOwnerId && !profileIsDefault(profile);
  const isOfSameAccount = isNew || profile.cloudOwnerId === cloudOwnerId;
  if (!isOfSameAccount || cloudRevision <= (profile.cloudRevision ?? 0)) return;
  Object.assign(profile, {
    cloudOwnerId,
    cloudRevision,
    cloudUpdatedAt,
    cloudSignatureDigest,
    cloudName,
    cloudSettingsDigest,
  });
}

export function createStoreMerge(context: ProfileContext): StoreMerge {
  const { state, profiles } = context;

  /** Returns the stored profiles by id, or null if the text can't be read. */
  function readStore(text: string): Map<string, ProfileRecord> | null {
    let store: unknown;
    try {
      store = JSON.parse(text);
    } catch {
      return null;
    }
    if (!isRecord(store) || !Array.isArray(store.profiles)) return null;
    profiles.rememberStoredProfileDeletions(store);
    profiles.rememberStoredActiveProfiles(store);
    const records = store.profiles.map((entry, position) => profiles.normalizeProfileRecord(entry, position));
    return new Map(records.flatMap((record) => (record ? [[record.id, record]] : [])));
  }

  /** Returns true if a profile that another window lacks was deleted there, or removed because its owner has signed out. */
  function isGone(profile: ProfileRecord): boolean {
    const isForeign = !profiles.profileIsAvailableForCurrentUser(profile);
    return (
      profiles.profileWasDeleted(profile) ||
      (isForeign && profiles.profileIsCloudSynced(profile, profile.ownerId))
    );
  }

  function mergeExternalProfileStore(text: string): boolean {
    const incoming = profiles.storedProfilesWereRead() ? readStore(text) : null;
    if (!incoming) return false;
    const isLive = ({ id }: ProfileRecord) => id === state.activeProfileId || id === state.profileApplyingId;
    /** Returns true if the profile's settings are on a device, or are being written to it. */
    const isOnDevice = (profile: ProfileRecord) =>
      profile.id === state.profileApplyingId ||
      (profile.id === state.activeProfileId && (state.profileBusy || profiles.profileDeviceConnected()));

    let changed = false;
    let staged: ProfileRecord | null = null;
    const kept = state.profiles.filter((profile) => {
      const other = incoming.get(profile.id);
      incoming.delete(profile.id);
      if (!other) return !isGone(profile) || profileIsDefault(profile) || isLive(profile);
      if (profileModifiedAt(profile) > profileModifiedAt(other)) {
        adoptAgreement(profile, other);
        return true;
      }
      if (JSON.stringify(profile) === JSON.stringify(other)) return true;
      const differs = profileSettingsSignature(profile.data) !== profileSettingsSignature(other.data);
      if (differs && isOnDevice(profile)) return true;
      for (const member of Object.keys(profile)) delete profile[member as keyof ProfileRecord];
      Object.assign(profile, other);
      changed = true;
      if (differs) forgetChangedProfile(state, profile);
      if (differs && profile.id === state.activeProfileId) staged = profile;
      return true;
    });
    const added = [...incoming.values()].filter((profile) => !profiles.profileWasDeleted(profile));
    if (!changed && added.length === 0 && kept.length === state.profiles.length) return false;
    state.profiles = [...kept, ...added];
    // Otherwise this window's next edit would save the old settings again.
    if (staged) void profiles.showActiveProfile(staged);
    profiles.renderProfileLists();
    return true;
  }

  return {
    mergeExternalProfileStore,

    handleExternalProfileStoreChange({ key, newValue }) {
      if (key !== null && key !== LOCAL_PROFILE_STORAGE_KEY) return false;
      profiles.noteStoredProfiles(newValue ?? "");
      return key !== null && mergeExternalProfileStore(newValue ?? "");
    },
  };
}
