/** The settings of one device, in its family's own form. */
export interface ProfileData {
  /** Model key of the device that the settings belong to. */
  layout: string;
  version?: number;
  /** A placeholder: its device fills it when it connects, instead of being overwritten by it. */
  needsDeviceSeed?: boolean;
  /** As they were read from the device, and not changed since. */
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
}

export interface ProfilesState {
  /** Of all models. */
  profiles: ProfileRecord[];
  activeProfileId: string;
  /** Model key to the profile last active on it. */
  activeProfileIds: Record<string, string>;
  /**
   * Id of the profile whose settings the keyboard's screens hold. Edits there are saved in this profile. Empty after a
   * switch of the model, until a profile has been shown completely. Nothing is saved then.
   */
  keyboardProfileId: string;
  /** Settings that profiles only record, as they were when that profile was shown. JSON by member. */
  keyboardRecords: Readonly<Record<string, string>>;
  profileBusy: boolean;
  profileApplyingId: string;
  /** What is proven to be on the connected keyboard, so that it isn't read again over HID. */
  hardwareProfile: { key: string; signatures: Record<string, string> | null };
}

export function profilesState(): ProfilesState {
  return {
    profiles: [],
    activeProfileId: "",
    activeProfileIds: {},
    keyboardProfileId: "",
    keyboardRecords: {},
    profileBusy: false,
    profileApplyingId: "",
    hardwareProfile: unverifiedHardwareProfile(),
  };
}

export function unverifiedHardwareProfile(): ProfilesState["hardwareProfile"] {
  return { key: "", signatures: null };
}
