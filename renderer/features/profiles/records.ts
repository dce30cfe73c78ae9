import type { ProfileData, ProfileRecord } from "../../core/state/profiles";
import { isRecord } from "../../core/stored";
import { peripheralModel, peripheralTypeForModel } from "../../registry";
import type { ProfileContext } from "./context";
import { profileDriverForModel } from "./drivers";
import { normalizedProfileAvatarPreset, PROFILE_AVATAR_PRESET_PAYLOAD_KEY } from "./game-icons";
import { profileModelKey } from "./page-owner";
import { profileCloudPayload, stableProfileJson, storedCloudSignatureDigest } from "./signatures";

/** The Default profile of older stores, which supported only one model. */
export const LEGACY_DEFAULT_PROFILE_ID = "default";

export interface ProfileRecords {
  currentProfileModelKey(): string;
  currentProfileModelName(modelKey?: string): string;
  profileDeviceConnected(modelKey?: string): boolean;
  /**
   * Returns true if the page has all settings of the model's device. Only then may a profile be created from
   * them.
   */
  profileDeviceWasRead(modelKey?: string): boolean;
  profileIsAvailableForCurrentUser(profile: ProfileRecord): boolean;
  currentProfile(): ProfileRecord | null;
  profilesForLayout(modelKey?: string): ProfileRecord[];
  /** Returns the model's profiles, beginning with the Default. */
  displayProfilesForLayout(modelKey?: string): ProfileRecord[];
  /** Returns the profile that was last active on the model, or else its first one. */
  profileInUse(modelKey?: string): ProfileRecord | undefined;
  rememberActiveProfile(profile: ProfileRecord | null): void;
  /** Adds a number to the profile's name if another profile of its model has the same one. */
  nameDistinctly(profile: ProfileRecord): void;
  /** Reads a profile from the store or from a cloud row. Returns null if it isn't valid. */
  normalizeProfileRecord(input: unknown, position?: number): ProfileRecord | null;
}

export const DEFAULT_PROFILE_NAME = "Default profile";
/** The server's limit for a model. It is checked here first, to show a clear message. */
export const MAX_CLOUD_PROFILES_PER_MODEL = 20;
export const MAX_PROFILE_NAME_LENGTH = 80;
const COPY_ENDING = " - Copy";

export function defaultProfileId(modelKey: string): string {
  return `default:${modelKey}`;
}

export function createProfileId(): string {
  // Browsers have this function only on secure pages.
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

/** Returns the model's name, or its key if the model is unknown. */
export function displayNameOfModel(modelKey: string): string {
  return peripheralModel(modelKey)?.displayName ?? modelKey;
}

export function profilePeripheralType(profile: ProfileRecord): string {
  return peripheralTypeForModel(profileLayout(profile));
}

/** Returns milliseconds since the epoch, or 0 if unknown. */
export function profileModifiedAt(profile: ProfileRecord): number {
  return Date.parse(profile.updatedAt ?? "") || Date.parse(profile.cloudUpdatedAt ?? "") || 0;
}

/**
 * Sets the time of the last change, later than all known times of the profile, even if this computer's clock
 * is slow.
 */
export function touchProfile(profile: ProfileRecord | null): void {
  if (!profile) return;
  const known = Math.max(profileModifiedAt(profile), Date.parse(profile.cloudUpdatedAt ?? "") || 0);
  profile.updatedAt = new Date(Math.max(Date.now(), known + 1)).toISOString();
}

export function cloneProfileValue<Value>(value: Value): Value {
  return value === undefined ? value : JSON.parse(JSON.stringify(value));
}

/** Returns a text that is the same for equal settings. */
export function profileSettingsSignature(data: ProfileData): string {
  return stableProfileJson(profileCloudPayload(data));
}

/** Joins both texts. Cuts the start if the name would be too long. */
function nameWithEnding(start: string, ending: string): string {
  // Don't cut a character in half, because servers refuse such text.
  const cut = start.slice(0, MAX_PROFILE_NAME_LENGTH - ending.length).replace(/[\uD800-\uDBFF]$/, "");
  return cut + ending;
}

/** Returns the name, with the next free number if it is taken: "Aim - Copy 2" after "Aim - Copy". */
export function distinctProfileName(name: string, takenNames: readonly string[]): string {
  const taken = new Set(takenNames.map((other) => other.toLowerCase()));
  const [, start = "", copied = "", last] = /^(.*?)( - Copy)?(?: (\d{1,4}))?$/s.exec(name) ?? [];
  let distinct = name;
  for (let number = Number(last ?? 1) + 1; taken.has(distinct.toLowerCase()); number += 1) {
    distinct = nameWithEnding(start, `${copied} ${number}`);
  }
  return distinct;
}

/** Returns a new profile with the same settings. */
export function copyOfProfile({ name, data, avatarPreset }: ProfileRecord): ProfileRecord {
  return {
    id: createProfileId(),
    name: nameWithEnding(name || "Profile", COPY_ENDING),
    data: cloneProfileValue(data),
    ...(avatarPreset && { avatarPreset }),
    updatedAt: new Date().toISOString(),
  };
}

/** Removes the USB mode, which belongs to the keyboard. Older versions saved it in profiles. */
export function profileDataWithoutGamepadMode<Data>(data: Data): Data {
  return withoutMembers(data, ["gamepadMode"]);
}

/** Returns the same object if it has none of the members. */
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

    nameDistinctly(profile) {
      const others = profilesForLayout(profileLayout(profile)).filter((other) => other !== profile);
      profile.name = distinctProfileName(
        profile.name,
        others.map(({ name }) => name),
      );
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
        cloudName: trimmed(input.cloudName),
        cloudSettingsDigest: trimmed(input.cloudSettingsDigest),
        unsentOwnerId: trimmed(input.unsentOwnerId),
        unsentSettingsDigest: trimmed(input.unsentSettingsDigest),
        cloudSentDigest: trimmed(input.cloudSentDigest),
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
