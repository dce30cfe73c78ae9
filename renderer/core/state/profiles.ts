import type { PeripheralType } from "../../registry";

/** The settings of one device, in the format of its family. */
export interface ProfileData {
  /** Model key of the device that the settings belong to. */
  layout: string;
  version?: number;
  /**
   * True for a placeholder, which is filled from its device at the next connection instead of overwriting it.
   */
  needsDeviceSeed?: boolean;
  /** True if the settings were read from the device and not changed since. */
  seededFromDevice?: boolean;
  [member: string]: unknown;
}

export interface ProfileRecord {
  id: string;
  name: string;
  data: ProfileData;
  avatarPath?: string;
  avatarPreset?: string;
  ownerId?: string;
  cloudOwnerId?: string;
  updatedAt?: string;
  cloudUpdatedAt?: string;
  cloudRevision?: number;
  cloudSignatureDigest?: string;
  /** The name at the last sync. */
  cloudName?: string;
  /** Checksum of the settings at the last sync that have an effect on a device. */
  cloudSettingsDigest?: string;
  /** The user who signed out while the account lacked edits in this Default profile. */
  unsentOwnerId?: string;
  /** The same checksum at that time. Later edits belong to the next user. */
  unsentSettingsDigest?: string;
  /** Checksum of an upload whose answer hasn't arrived. The account may have it nevertheless. */
  cloudSentDigest?: string;
}

export interface ProfilesState {
  /** Profiles of all models. */
  profiles: ProfileRecord[];
  activeProfileId: string;
  /** The last active profile of each model, by model key. */
  activeProfileIds: Record<string, string>;
  /**
   * Ids of the profiles whose settings the screens of the keyboard, the mouse and the headset hold. Edits there are saved
   * in these profiles, wherever the user is. An id is empty while the settings come from somewhere else, like another
   * model or a device that was just read. Nothing is saved from these screens then.
   */
  shownProfileIds: Record<PeripheralType, string>;
  /**
   * Settings of devices that have refused or lost a part of the shown profile, as they were when the profile was last
   * saved. The profile keeps its own settings, and only gets what has changed on the page since then.
   */
  settingsAfterRefusal: Partial<Record<PeripheralType, ProfileData>>;
  /** Settings that a profile records but never writes, as they were when it was shown. JSON by member. */
  keyboardRecords: Readonly<Record<string, string>>;
  /**
   * The key maps of the profile on the page, as stored. Keys that play a control or a macro have their remap only there.
   */
  profileKeyMaps: unknown;
  /**
   * The key colors of the layer that isn't on screen, as the profile on the page stores them. Undefined if only the
   * keyboard has them.
   */
  otherLayerColors: unknown;
  profileBusy: boolean;
  profileApplyingId: string;
  /** The settings that are verified on the connected keyboard, so that they don't have to be read again. */
  hardwareProfile: { key: string; signatures: Record<string, string> | null };
}

export function profilesState(): ProfilesState {
  return {
    profiles: [],
    activeProfileId: "",
    activeProfileIds: {},
    shownProfileIds: { keyboard: "", mouse: "", headset: "" },
    settingsAfterRefusal: {},
    keyboardRecords: {},
    profileKeyMaps: null,
    otherLayerColors: undefined,
    profileBusy: false,
    profileApplyingId: "",
    hardwareProfile: unverifiedHardwareProfile(),
  };
}

export function unverifiedHardwareProfile(): ProfilesState["hardwareProfile"] {
  return { key: "", signatures: null };
}
