import { peripheralModel, peripheralTypeForModel } from "../../registry";
import type { ProfileData, ProfileRecord } from "../../studio/core/state/profiles";
import { isRecord } from "../../studio/core/stored";
import type { ProfileContext } from "./context";
import { profileDriverForModel } from "./drivers";
import { normalizedProfileAvatarPreset, PROFILE_AVATAR_PRESET_PAYLOAD_KEY } from "./game-icons";
import { profileModelKey } from "./page-owner";
import { profileCloudPayload, stableProfileJson, storedCloudSignatureDigest } from "./signatures";

/** The Default profile of older stores, which knew one model only. */
export const LEGACY_DEFAULT_PROFILE_ID = "default";

export interface ProfileRecords {
  currentProfileModelKey(): string;
  currentProfileModelName(modelKey?: string): string;
  profileDeviceConnected(modelKey?: string): boolean;
  /** The page has all settings of the model's own device. Only then may a profile be made of them. */
  profileDeviceWasRead(modelKey?: string): boolean;
  profileIsAvailableForCurrentUser(profile: ProfileRecord): boolean;
  currentProfile(): ProfileRecord | null;
  profilesForLayout(modelKey?: string): ProfileRecord[];
  /** The model's Default first. */
  displayProfilesForLayout(modelKey?: string): ProfileRecord[];
  /** The one that was last active on the model, else its first. */
  profileInUse(modelKey?: string): ProfileRecord | undefined;
  rememberActiveProfile(profile: ProfileRecord | null): void;
  /** From the store or from a cloud row. Null for what is no record. */
  normalizeProfileRecord(input: unknown, position?: number): ProfileRecord | null;
}

export const DEFAULT_PROFILE_NAME = "Default profile";
/** The server's own limit for a model, tested first for the sake of a clear message. */
export const MAX_CLOUD_PROFILES_PER_MODEL = 20;
const COPIED_NAME_LENGTH = 73;

export function defaultProfileId(modelKey: string): string {
  return `default:${modelKey}`;
}

export function createProfileId(): string {
  // Browsers offer it to secure pages only.
  if (crypto.randomUUID) return `profile-${crypto.randomUUID()}`;
  const random = Array.from(crypto.getRandomValues(new Uint8Array(8)), (byte) => (byte % 36).toString(36));
  return `profile-${Date.now().toString(36)}-${random.join("")}`;
}

export function profileLayout(profile: ProfileRecord): string {
  return String(profile.data?.layout ?? "");
}

export function profileIsDefault(profile: ProfileRecord): boolean {
  return profile.id === defaultProfileId(profileLayout(profile));
}

export function profileNameIsReservedForDefault(name: string): boolean {
  return name.trim().toLowerCase() === DEFAULT_PROFILE_NAME.toLowerCase();
}

/** A profile may name any model. */
export function displayNameOfModel(modelKey: string): string {
  return peripheralModel(modelKey)?.displayName ?? modelKey;
}

export function profilePeripheralType(profile: ProfileRecord): string {
  return peripheralTypeForModel(profileLayout(profile));
}

/** Milliseconds since the epoch; 0 when unknown. */
export function profileModifiedAt(profile: ProfileRecord): number {
  return Date.parse(profile.updatedAt ?? "") || Date.parse(profile.cloudUpdatedAt ?? "") || 0;
}

/** Later than all that is known of the profile, also on a computer whose clock is behind. */
export function touchProfile(profile: ProfileRecord | null): void {
  if (!profile) return;
  const known = Math.max(profileModifiedAt(profile), Date.parse(profile.cloudUpdatedAt ?? "") || 0);
  profile.updatedAt = new Date(Math.max(Date.now(), known + 1)).toISOString();
}

export function cloneProfileValue<Value>(value: Value): Value {
  return value === undefined ? value : JSON.parse(JSON.stringify(value));
}

/** Equal for two profile data that hold the same settings. */
export function profileSettingsSignature(data: ProfileData): string {
  return stableProfileJson(profileCloudPayload(data));
}

/** Members that say what the page shows of the device. */
const VIEW_MEMBERS = ["keyboardView", "layer", "riloSkin"];

/** True when the device would be the same with either. */
export function profileSettingsAgree(one: ProfileData, other: ProfileData): boolean {
  const signature = (data: ProfileData) => profileSettingsSignature(withoutMembers(data, VIEW_MEMBERS));
  return signature(one) === signature(other);
}

/** The same settings in a profile of their own. */
export function copyOfProfile({ name, data, avatarPreset }: ProfileRecord): ProfileRecord {
  // Half a character at the cut is text that no server takes.
  const start = (name || "Profile").slice(0, COPIED_NAME_LENGTH).replace(/[\uD800-\uDBFF]$/, "");
  return {
    id: createProfileId(),
    name: `${start} - Copy`,
    data: cloneProfileValue(data),
    ...(avatarPreset && { avatarPreset }),
    updatedAt: new Date().toISOString(),
  };
}

/** The USB mode is the keyboard's own; older saves carried it. */
export function profileDataWithoutGamepadMode<Data>(data: Data): Data {
  return withoutMembers(data, ["gamepadMode"]);
}

/** The same object when it has none of them. */
function withoutMembers<Data>(data: Data, members: readonly string[]): Data {
  if (!isRecord(data) || !members.some((member) => Object.hasOwn(data, member))) return data;
  return Object.fromEntries(Object.entries(data).filter(([member]) => !members.includes(member))) as Data;
}

function trimmed(value: unknown): string {
  return typeof value === "string" ? value.trim() : "";
}

export function createProfileRecords({ state, page }: ProfileContext): ProfileRecords {
  const currentProfileModelKey = () => profileModelKey(state);

  function profileIsAvailableForCurrentUser(profile: ProfileRecord): boolean {
    const { user, presumedUserId } = state.auth;
    return profileIsDefault(profile) || !profile.ownerId || profile.ownerId === (user?.id ?? presumedUserId);
  }

  function profilesForLayout(modelKey = currentProfileModelKey()): ProfileRecord[] {
    return state.profiles.filter(
      (profile) => profileLayout(profile) === modelKey && profileIsAvailableForCurrentUser(profile),
    );
  }

  function profileDeviceConnected(modelKey = currentProfileModelKey()): boolean {
    const driver = profileDriverForModel(page, modelKey);
    if (driver?.connected) return driver.connected();
    return modelKey === state.layoutName && page.core.hasDevice();
  }

  return {
    currentProfileModelKey,
    profileIsAvailableForCurrentUser,
    profilesForLayout,
    profileDeviceConnected,

    profileDeviceWasRead(modelKey = currentProfileModelKey()) {
      if (modelKey !== currentProfileModelKey() || !profileDeviceConnected(modelKey)) return false;
      return profileDriverForModel(page, modelKey) !== null || page.readIn.readSettings().complete;
    },

    currentProfileModelName: (modelKey = currentProfileModelKey()) => displayNameOfModel(modelKey),

    currentProfile() {
      const profile = state.profiles.find(({ id }) => id === state.activeProfileId);
      return profile && profileIsAvailableForCurrentUser(profile) ? profile : null;
    },

    displayProfilesForLayout(modelKey) {
      const profiles = profilesForLayout(modelKey);
      return [
        ...profiles.filter(profileIsDefault),
        ...profiles.filter((profile) => !profileIsDefault(profile)),
      ];
    },

    profileInUse(modelKey = currentProfileModelKey()) {
      const profiles = profilesForLayout(modelKey);
      return profiles.find(({ id }) => id === state.activeProfileIds[modelKey]) ?? profiles[0];
    },

    rememberActiveProfile(profile) {
      if (!profile) return;
      state.activeProfileId = profile.id;
      const modelKey = profileLayout(profile);
      if (modelKey) state.activeProfileIds[modelKey] = profile.id;
    },

    normalizeProfileRecord(input, position = 0) {
      if (!isRecord(input)) return null;
      const stored = isRecord(input.data) ? input.data : input;
      const data = withoutMembers(stored, ["gamepadMode", PROFILE_AVATAR_PRESET_PAYLOAD_KEY]) as ProfileData;
      const ownDefaultId = defaultProfileId(String(data.layout || state.layoutName));
      const id = trimmed(input.id) || `profile-${position + 1}`;
      const isDefault = id === LEGACY_DEFAULT_PROFILE_ID || id === ownDefaultId;

      const ownerId = isDefault ? "" : trimmed(input.ownerId);
      const cloudUpdatedAt = trimmed(input.cloudUpdatedAt);
      const avatarPath = trimmed(input.avatarPath) || trimmed(input.avatar_path);
      const avatarPreset = input.avatarPreset || stored[PROFILE_AVATAR_PRESET_PAYLOAD_KEY];
      const revision = input.cloudRevision as number;
      const optional = {
        avatarPath,
        avatarPreset: avatarPath ? "" : normalizedProfileAvatarPreset(avatarPreset),
        ownerId,
        cloudOwnerId: trimmed(input.cloudOwnerId) || (cloudUpdatedAt && ownerId),
        updatedAt: trimmed(input.updatedAt) || trimmed(data.exportedAt),
        cloudUpdatedAt,
        cloudRevision: Number.isSafeInteger(revision) && revision > 0 ? revision : 0,
        cloudSignatureDigest: storedCloudSignatureDigest(input),
      };
      return {
        id: isDefault ? ownDefaultId : id,
        name: isDefault ? DEFAULT_PROFILE_NAME : trimmed(input.name) || `Profile ${position + 1}`,
        data,
        ...(Object.fromEntries(Object.entries(optional).filter(([, value]) => value)) as typeof optional),
      };
    },
  };
}
