import type { ProfileRecord } from "../../../core/state/profiles";
import { isRecord } from "../../../core/stored";
import { peripheralTypeForModel } from "../../../registry";
import type { ProfileContext } from "../context";
import { profileSettingsAgree, profileSettingsDigest } from "../effective-settings";
import { normalizedProfileAvatarPreset, PROFILE_AVATAR_PRESET_PAYLOAD_KEY } from "../game-icons";
import {
  DEFAULT_PROFILE_NAME,
  defaultProfileId,
  profileIsDefault,
  profileLayout,
  profileModifiedAt,
  profilePeripheralType,
} from "../records";
import {
  type CloudProfileContent,
  cloudProfileKey,
  cloudRowMatchesProfile,
  cloudRowSignature,
  cloudSignatureDigest,
  profileCloudPayload,
  profileCloudSignature,
  profileCloudSignatureDigest,
  rememberCloudBaseline,
  storedCloudSignatureDigest,
} from "../signatures";
import { copyForOwner } from "./copies";
import { type CloudEligibility, holdsAll } from "./eligibility";

/** A profile's copy in the account. Lists don't include its payload. */
export interface CloudProfileRow extends CloudProfileContent {
  user_id?: string;
  /** Set by the server. It changes with each change of the content. */
  revision?: number | string;
  updated_at?: string;
  /** Set if the profile was deleted. Its payload is then empty. */
  deleted_at?: string | null;
}

/** The result of comparing a profile and a row that were changed separately. */
export type CloudResolution = "confirmed" | "remote" | "local";

export interface CloudRows {
  /** Returns null for a device that Studio doesn't know. */
  profileFromCloudRow(row: CloudProfileRow | null, userId: string): ProfileRecord | null;
  cloudProfileResolution(
    profile: ProfileRecord,
    row: CloudProfileRow | null,
    userId: string,
  ): CloudResolution;
  /**
   * Returns a copy of the settings that will be replaced, as a new profile, if both sides have changed.
   * Returns null if there is nothing to keep.
   */
  copyOfLoser(
    profile: ProfileRecord,
    row: CloudProfileRow,
    userId: string,
    winner: "remote" | "local",
  ): ProfileRecord | null;
  /** Returns true if the profile's content has changed. */
  replaceProfileWithCloudRow(profile: ProfileRecord, row: CloudProfileRow, userId: string): boolean;
  /**
   * Records that the row has the uploaded content. Returns true if the profile is synced, and false if it was
   * edited since or the row has different content.
   */
  confirmCloudProfile(
    profile: ProfileRecord,
    row: CloudProfileRow,
    userId: string,
    uploadedProfile?: ProfileRecord,
  ): boolean;
  /** Like `confirmCloudProfile`, but for an upload from here whose answer got lost. */
  confirmLostAnswer(profile: ProfileRecord, row: CloudProfileRow, userId: string): void;
  /** Like `confirmCloudProfile`, but for a row whose content is known from its revision. */
  confirmCloudProfileRevision(profile: ProfileRecord, row: CloudProfileRow, userId: string): boolean;
  /** Adopts a new name from another computer, unless the profile was renamed here too. */
  adoptCloudName(profile: ProfileRecord, row: CloudProfileRow, userId: string): void;
  /** Adds a picture from another computer, because a new picture alone doesn't change the row's revision. */
  adoptCloudPicture(profile: ProfileRecord, row: CloudProfileRow, userId: string): void;
}

/**
 * Returns true if the row has settings. After a deletion its payload is empty, and would reset the whole
 * device.
 */
export function rowHoldsSettings({ payload }: CloudProfileRow): boolean {
  const own = isRecord(payload) ? Object.keys(profileCloudPayload(payload)) : [];
  return own.some((member) => !["app", "layout", "version"].includes(member));
}

/** Replaces the content but keeps the object, because other code refers to it. */
export function becomeRecord(profile: ProfileRecord, record: ProfileRecord): void {
  for (const member of Object.keys(profile)) delete profile[member as keyof ProfileRecord];
  Object.assign(profile, record);
}

export function cloudRowForProfile(profile: ProfileRecord, userId: string): CloudProfileRow {
  const payload = profileCloudPayload(profile.data);
  const preset = normalizedProfileAvatarPreset(profile.avatarPreset);
  return {
    user_id: userId,
    client_profile_id: profile.id,
    peripheral_type: profilePeripheralType(profile),
    model_key: profileLayout(profile),
    name: profileIsDefault(profile) ? DEFAULT_PROFILE_NAME : profile.name,
    avatar_path: profile.avatarPath ?? null,
    schema_version: Number(payload.version) || 2,
    payload: preset ? { ...payload, [PROFILE_AVATAR_PRESET_PAYLOAD_KEY]: preset } : payload,
    deleted_at: null,
  };
}

export function createCloudRows(context: ProfileContext, eligibility: CloudEligibility): CloudRows {
  const { state, profiles } = context;

  function profileFromCloudRow(row: CloudProfileRow | null, userId: string): ProfileRecord | null {
    const modelKey = row?.model_key ?? "";
    if (!row || peripheralTypeForModel(modelKey) !== row.peripheral_type) return null;
    if (!eligibility.modelCanSync(modelKey)) return null;
    const isDefault = row.client_profile_id === defaultProfileId(modelKey);
    const payload = isRecord(row.payload) ? row.payload : {};
    const name = isDefault ? DEFAULT_PROFILE_NAME : row.name;
    const data = { ...payload, layout: modelKey };
    return profiles.normalizeProfileRecord({
      id: row.client_profile_id,
      name,
      data,
      avatarPath: row.avatar_path,
      ownerId: isDefault ? "" : userId,
      cloudOwnerId: userId,
      updatedAt: row.updated_at,
      cloudUpdatedAt: row.updated_at,
      cloudRevision: Number(row.revision),
      cloudSignatureDigest: cloudSignatureDigest(cloudRowSignature(row)),
      cloudName: name,
      cloudSettingsDigest: profileSettingsDigest(data),
    });
  }

  function agree(profile: ProfileRecord, row: CloudProfileRow, userId: string): boolean {
    if (profileIsDefault(profile)) delete profile.ownerId;
    else profile.ownerId = userId;
    profile.cloudOwnerId = userId;
    profile.cloudUpdatedAt = row.updated_at;
    profile.cloudRevision = Number(row.revision) || 0;
    delete profile.cloudSentDigest;
    state.auth.syncErrorProfileKeys.delete(cloudProfileKey(profile));
    return eligibility.profileIsCloudSynced(profile, userId);
  }

  /** Remembers the content that the profile had at this sync. */
  function remember(profile: ProfileRecord, signature: string, { name, data }: ProfileRecord): void {
    rememberCloudBaseline(profile, signature);
    profile.cloudName = name;
    profile.cloudSettingsDigest = profileSettingsDigest(data);
  }

  /**
   * Returns which sides have changed settings since the last sync, or null if there was none. A new name or view isn't
   * a change of settings.
   */
  function changes(profile: ProfileRecord, row: CloudProfileRow, userId: string) {
    const wasSynced = profile.cloudOwnerId === userId;
    // The answer to the first upload may have got lost. Default profiles may have been sent to another user's account.
    const first = profileIsDefault(profile) ? undefined : profile.cloudSentDigest;
    const agreed = wasSynced ? storedCloudSignatureDigest(profile) : first;
    if (!agreed) return null;
    const incoming = profileFromCloudRow(row, userId);
    const settings = wasSynced && profile.cloudSettingsDigest;
    // Profiles of an older version have no checksum of their settings yet.
    const [before, here, there] = settings
      ? [settings, profileSettingsDigest(profile.data), incoming?.cloudSettingsDigest]
      : [agreed, profileCloudSignatureDigest(profile), incoming?.cloudSignatureDigest];
    return { here: here !== before, there: there !== before };
  }

  /** Returns true if the profile was renamed since the last sync. */
  const wasRenamed = ({ name, cloudName, cloudOwnerId }: ProfileRecord, userId: string) =>
    cloudOwnerId === userId && cloudName !== undefined && name !== cloudName;

  /** Returns true if the user chose the settings. Otherwise they came from the device, which may be new. */
  const wasChosen = (profile: ProfileRecord) =>
    Boolean(profile.updatedAt && !profile.data.seededFromDevice) && !profiles.profileNeedsDeviceSeed(profile);

  /** Returns true if the profile's last user has these settings, in the account or as a copy. */
  const isKeptElsewhere = (profile: ProfileRecord) =>
    profile.cloudSettingsDigest
      ? profile.cloudSettingsDigest === profileSettingsDigest(profile.data)
      : holdsAll(profile, profile.cloudOwnerId ?? "");

  return {
    profileFromCloudRow,

    cloudProfileResolution(profile, row, userId) {
      if (!row) return "local";
      if (cloudRowMatchesProfile(row, profile)) return "confirmed";
      if (!rowHoldsSettings(row)) return "local";
      // A quick test on a new computer must not replace the settings of all other computers.
      if (profileIsDefault(profile) && profile.cloudOwnerId !== userId) return "remote";
      const changed = changes(profile, row, userId);
      if (changed && changed.here !== changed.there) return changed.there ? "remote" : "local";
      return (Date.parse(row.updated_at ?? "") || 0) > profileModifiedAt(profile) ? "remote" : "local";
    },

    copyOfLoser(profile, row, userId, winner) {
      const incoming = rowHoldsSettings(row) ? profileFromCloudRow(row, userId) : null;
      if (!incoming || profileSettingsAgree(incoming.data, profile.data)) return null;
      if (winner === "remote" && !wasChosen(profile)) return null;
      const changed = changes(profile, row, userId);
      // A Default profile may have been used by others before.
      if (!changed) {
        const isDue = winner === "remote" && profileIsDefault(profile) && !isKeptElsewhere(profile);
        return isDue ? copyForOwner(profile, userId) : null;
      }
      if (!changed.here || !changed.there) return null;
      return copyForOwner(winner === "remote" ? profile : incoming, userId);
    },

    replaceProfileWithCloudRow(profile, row, userId) {
      const copy = profileFromCloudRow(row, userId);
      if (!copy) return false;
      const changed = profileCloudSignature(copy) !== profileCloudSignature(profile);
      const { name } = profile;
      const isRenamed = wasRenamed(profile, userId);
      const former = profileModifiedAt(profile);
      becomeRecord(profile, copy);
      if (isRenamed) profile.name = name;
      // Other windows take the later profile, and this computer's clock may be fast.
      if (profileModifiedAt(profile) <= former) profile.updatedAt = new Date(former + 1).toISOString();
      return changed;
    },

    confirmCloudProfile(profile, row, userId, uploadedProfile = profile) {
      if (!cloudRowMatchesProfile(row, uploadedProfile)) return false;
      remember(profile, cloudRowSignature(row), uploadedProfile);
      return agree(profile, row, userId);
    },

    confirmLostAnswer(profile, row, userId) {
      const signature = cloudRowSignature(row);
      const uploaded = profileFromCloudRow(row, userId);
      if (!uploaded || profile.cloudSentDigest !== cloudSignatureDigest(signature)) return;
      remember(profile, signature, uploaded);
      agree(profile, row, userId);
    },

    confirmCloudProfileRevision(profile, row, userId) {
      if (!profile.cloudSettingsDigest) remember(profile, profileCloudSignature(profile), profile);
      return agree(profile, row, userId);
    },

    adoptCloudName(profile, row, userId) {
      const isKnown = profile.cloudOwnerId === userId && profile.name === profile.cloudName;
      if (isKnown && row.name) profile.name = profile.cloudName = row.name;
    },

    adoptCloudPicture(profile, row, userId) {
      const isKnown = profile.cloudOwnerId === userId && profile.cloudRevision === Number(row.revision);
      if (!isKnown || !row.avatar_path || profile.avatarPath || profile.avatarPreset) return;
      const isEdited = !holdsAll(profile, userId);
      profile.avatarPath = row.avatar_path;
      if (!isEdited) rememberCloudBaseline(profile, profileCloudSignature(profile));
    },
  };
}
