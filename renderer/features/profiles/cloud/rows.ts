import { peripheralTypeForModel } from "../../../registry";
import type { ProfileRecord } from "../../../studio/core/state/profiles";
import { isRecord } from "../../../studio/core/stored";
import type { ProfileContext } from "../context";
import { normalizedProfileAvatarPreset, PROFILE_AVATAR_PRESET_PAYLOAD_KEY } from "../game-icons";
import {
  copyOfProfile,
  DEFAULT_PROFILE_NAME,
  defaultProfileId,
  profileIsDefault,
  profileLayout,
  profileModifiedAt,
  profilePeripheralType,
  profileSettingsAgree,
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
import { type CloudEligibility, holdsAll } from "./eligibility";

/** A profile's copy in the account; listings leave its payload out. */
export interface CloudProfileRow extends CloudProfileContent {
  user_id?: string;
  /** Given by the server, a new one for each change of the content. */
  revision?: number | string;
  updated_at?: string;
  /** It was deleted, and its payload is gone. */
  deleted_at?: string | null;
}

/** What to do about a profile and a row that were changed apart. */
export type CloudResolution = "confirmed" | "remote" | "local";

export interface CloudRows {
  /** Null for a device that the studio doesn't know. */
  profileFromCloudRow(row: CloudProfileRow | null, userId: string): ProfileRecord | null;
  cloudProfileResolution(
    profile: ProfileRecord,
    row: CloudProfileRow | null,
    userId: string,
  ): CloudResolution;
  /** What the user has changed here and the row would replace, as a profile of its own; or null. */
  copyOfLostEdits(profile: ProfileRecord, row: CloudProfileRow, userId: string): ProfileRecord | null;
  /** True when its content has changed. */
  replaceProfileWithCloudRow(profile: ProfileRecord, row: CloudProfileRow, userId: string): boolean;
  /**
   * The row holds what was uploaded. True when the profile is synced, false when it was edited since then or when the
   * row holds something else.
   */
  confirmCloudProfile(
    profile: ProfileRecord,
    row: CloudProfileRow,
    userId: string,
    uploadedProfile?: ProfileRecord,
  ): boolean;
  /** The same for a row whose content is known by its revision. */
  confirmCloudProfileRevision(profile: ProfileRecord, row: CloudProfileRow, userId: string): boolean;
  /** A picture that another computer has added: it alone gives the row no new revision. */
  adoptCloudPicture(profile: ProfileRecord, row: CloudProfileRow, userId: string): void;
}

/** An empty payload is what a deletion leaves. As settings it would reset the whole device. */
export function rowHoldsSettings({ payload }: CloudProfileRow): boolean {
  const own = isRecord(payload) ? Object.keys(profileCloudPayload(payload)) : [];
  return own.some((member) => !["app", "layout", "version"].includes(member));
}

/** The object stays, since others hold it. */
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
    return profiles.normalizeProfileRecord({
      id: row.client_profile_id,
      name: isDefault ? DEFAULT_PROFILE_NAME : row.name,
      data: { ...payload, layout: modelKey },
      avatarPath: row.avatar_path,
      ownerId: isDefault ? "" : userId,
      cloudOwnerId: userId,
      updatedAt: row.updated_at,
      cloudUpdatedAt: row.updated_at,
      cloudRevision: Number(row.revision),
      cloudSignatureDigest: cloudSignatureDigest(cloudRowSignature(row)),
    });
  }

  function agree(profile: ProfileRecord, row: CloudProfileRow, userId: string): boolean {
    if (profileIsDefault(profile)) delete profile.ownerId;
    else profile.ownerId = userId;
    profile.cloudOwnerId = userId;
    profile.cloudUpdatedAt = row.updated_at;
    profile.cloudRevision = Number(row.revision) || 0;
    state.auth.syncErrorProfileKeys.delete(cloudProfileKey(profile));
    return eligibility.profileIsCloudSynced(profile, userId);
  }

  return {
    profileFromCloudRow,

    cloudProfileResolution(profile, row, userId) {
      if (!row) return "local";
      if (cloudRowMatchesProfile(row, profile)) return "confirmed";
      if (!rowHoldsSettings(row)) return "local";
      const agreed = storedCloudSignatureDigest(profile);
      const profileChanged = profileCloudSignatureDigest(profile) !== agreed;
      // One try on a computer that is new to the account must not replace what all others have.
      if (profileIsDefault(profile) && profile.cloudOwnerId !== userId) return "remote";
      if (profile.cloudOwnerId === userId && agreed) {
        const rowChanged = cloudSignatureDigest(cloudRowSignature(row)) !== agreed;
        if (rowChanged !== profileChanged) return rowChanged ? "remote" : "local";
      }
      return (Date.parse(row.updated_at ?? "") || 0) > profileModifiedAt(profile) ? "remote" : "local";
    },

    copyOfLostEdits(profile, row, userId) {
      const next = profileFromCloudRow(row, userId);
      if (!next || profileSettingsAgree(next.data, profile.data)) return null;
      // Of another account it holds what another person has chosen, which is none of this one's business.
      if (!profileIsDefault(profile) || profile.cloudOwnerId) return null;
      // Its settings are just what its device came with, and may be those of a new one.
      const isUntouched =
        !profile.updatedAt || profile.data.seededFromDevice || profiles.profileNeedsDeviceSeed(profile);
      return isUntouched ? null : copyOfProfile(profile);
    },

    replaceProfileWithCloudRow(profile, row, userId) {
      const copy = profileFromCloudRow(row, userId);
      if (!copy) return false;
      const changed = profileCloudSignature(copy) !== profileCloudSignature(profile);
      becomeRecord(profile, copy);
      return changed;
    },

    confirmCloudProfile(profile, row, userId, uploadedProfile = profile) {
      if (!cloudRowMatchesProfile(row, uploadedProfile)) return false;
      rememberCloudBaseline(profile, cloudRowSignature(row));
      return agree(profile, row, userId);
    },

    confirmCloudProfileRevision: agree,

    adoptCloudPicture(profile, row, userId) {
      const isKnown = profile.cloudOwnerId === userId && profile.cloudRevision === Number(row.revision);
      if (!isKnown || !row.avatar_path || profile.avatarPath || profile.avatarPreset) return;
      const isEdited = !holdsAll(profile, userId);
      profile.avatarPath = row.avatar_path;
      if (!isEdited) rememberCloudBaseline(profile, profileCloudSignature(profile));
    },
  };
}
