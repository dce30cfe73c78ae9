/*
 * Makes, recognises and fills the Default profile of a model. A Default holds either real settings
 * or a placeholder's, marked `needsDeviceSeed`, until `seedProfileFromCurrentDevice` replaces its
 * data with a snapshot of the page. The mark `seededFromDevice` tells that the settings came from
 * the device. `ensureDefaultProfile` changes only the list in `state.profiles`;
 * `ensureLayoutDefaultProfile` and the seeding also save it.
 */
import type { ProfileData, ProfileRecord } from "../../core/state/profiles";
import { isRecord } from "../../core/stored";
import { supportedWinLockSettings } from "../../devices/he-keyboard/game-lock";
import { normalizeColorHex } from "../../he-workspace/keys/colors";
import type { ProfileContext } from "./context";
import { profileDriverForModel } from "./drivers";
import { DEFAULT_PROFILE_LIGHTING, HE_MEMBER_NAMES, HE_MEMBERS } from "./he-profile";
import {
  DEFAULT_PROFILE_NAME,
  defaultProfileId,
  profileIsDefault,
  profileLayout,
  profileSettingsSignature,
  touchProfile,
} from "./records";
import { noteShownProfile } from "./shown-profile";

export interface ProfileDefaults {
  /**
   * Builds a record without adding it to the list. The current model gets the settings on the
   * page, any other model gets neutral ones.
   */
  defaultProfileRecord(modelKey?: string): ProfileRecord;
  neutralProfileData(modelKey?: string): ProfileData;
  /** Returns the model's Default profile, and creates it if needed. `needsDeviceSeed` makes it a placeholder. */
  ensureDefaultProfile(modelKey?: string, options?: { needsDeviceSeed?: boolean }): ProfileRecord;
  /** Returns the model's Default profile. Saves a new one, but doesn't sync it. */
  ensureLayoutDefaultProfile(modelKey?: string): ProfileRecord;
  /** Returns true for a placeholder. Its device fills it when it connects; it is never written to a device. */
  profileNeedsDeviceSeed(profile: ProfileRecord): boolean;
  /** Returns true for a placeholder of an older version, which has no mark but only the page's first settings. */
  legacyDefaultProfileNeedsDeviceSeed(profile: ProfileRecord): boolean;
  captureConnectedGamepadPreset(): void;
  /** Fills a profile with the settings of its device. Returns false if the device wasn't read. */
  seedProfileFromCurrentDevice(profile: ProfileRecord | null): boolean;
}

/** Lists that are empty in a placeholder of an older version. */
const LEGACY_LISTS: readonly (readonly [member: string, part?: string])[] = [
  ["keyMaps", "default"],
  ["keyMaps", "fn"],
  ["triggers"],
  ["keyColors"],
  ["socdList"],
  ["keyAxis"],
  ["macros"],
  ["advancedKeys"],
  ["gamepadPresets", "xbox"],
  ["gamepadPresets", "classical"],
];

/**
 * Members without a `neutral` function, or whose function returns undefined, are left out instead
 * of being stored as undefined.
 */
function neutralHeData(): Omit<ProfileData, "layout"> {
  const members = HE_MEMBER_NAMES.map((name) => [name, HE_MEMBERS[name].neutral?.()] as const);
  return { ...Object.fromEntries(members.filter(([, value]) => value !== undefined)), needsDeviceSeed: true };
}

export function createProfileDefaults(context: ProfileContext): ProfileDefaults {
  const { state, page, profiles } = context;
  const currentModel = () => profiles.currentProfileModelKey();

  function neutralProfileData(modelKey = currentModel()): ProfileData {
    const data = profileDriverForModel(page, modelKey)?.neutral();
    // The order of the spread matters: `keyboardView` comes after the driver's data and wins over
    // it. Without a driver the model is a Hall-effect keyboard, and its neutral data is marked as
    // a placeholder.
    return { layout: modelKey, ...(data ? { ...data, keyboardView: "3d" } : neutralHeData()) };
  }

  function defaultProfileRecord(modelKey = currentModel()): ProfileRecord {
    const data =
      modelKey === currentModel()
        ? profiles.snapshotProfileState()
        : { app: "Orvanta Studio", version: 2, ...neutralProfileData(modelKey) };
    // `layout` is set last, so the record belongs to `modelKey` whatever the snapshot says.
    return {
      id: defaultProfileId(modelKey),
      name: DEFAULT_PROFILE_NAME,
      data: { ...data, layout: modelKey },
    };
  }

  function ensureDefaultProfile(modelKey = currentModel(), { needsDeviceSeed = false } = {}): ProfileRecord {
    const id = defaultProfileId(modelKey);
    const existing = state.profiles.find((profile) => profile.id === id);
    const profile = existing ?? defaultProfileRecord(modelKey);
    if (!existing) {
      state.profiles.unshift(profile);
      // Settings that weren't read from the device must never be written to it.
      if (profiles.profileDeviceWasRead(modelKey)) profile.data.seededFromDevice = true;
      else profile.data.needsDeviceSeed = true;
    }
    // This marks an existing profile too, which keeps its settings until the device is read. A new
    // profile can then carry both marks, and `needsDeviceSeed` decides.
    if (needsDeviceSeed) profile.data.needsDeviceSeed = true;
    return profile;
  }

  function legacyDefaultProfileNeedsDeviceSeed(profile: ProfileRecord): boolean {
    const { data } = profile;
    // A profile without a version counts as version 1. From version 2 on, only the mark makes a
    // placeholder.
    if (!profileIsDefault(profile) || Number(data.version ?? 1) >= 2) return false;
    // `["keyMaps", "fn"]` reads `data.keyMaps.fn`, and `["triggers"]` reads `data.triggers`. A
    // missing list counts as empty, and a single entry in one list makes the profile a filled one.
    const isFilled = LEGACY_LISTS.some(([member, part]) => {
      const list = part ? (data[member] as Record<string, unknown> | undefined)?.[part] : data[member];
      return Array.isArray(list) && list.length > 0;
    });
    // All of these must hold, because a placeholder's data gets replaced. A poll rate of 2 alone
    // is enough to keep the profile, while a missing one counts as 1.
    return (
      !isFilled &&
      isDefaultLighting(data.lighting) &&
      !Object.values(supportedWinLockSettings(data.winLock)).some(Boolean) &&
      Number(data.pollRate ?? 1) === 1 &&
      !data.socdPower
    );
  }

  function isDefaultLighting(lighting: unknown): boolean {
    // Missing or malformed lighting becomes an empty record, so each member falls back to its
    // standard and the result is true.
    const stored = isRecord(lighting) ? lighting : {};
    return Object.entries(DEFAULT_PROFILE_LIGHTING).every(([member, standard]) => {
      const value = stored[member] ?? standard;
      return typeof standard === "number"
        ? Number(value) === standard
        : normalizeColorHex(value) === normalizeColorHex(standard);
    });
  }

  const profileNeedsDeviceSeed = (profile: ProfileRecord) =>
    Boolean(profile.data.needsDeviceSeed) || legacyDefaultProfileNeedsDeviceSeed(profile);

  function captureConnectedGamepadPreset(): void {
    const { gamepad } = page;
    // The mode that the device reports comes first. The page's mode is used only if the device
    // gives none.
    const mode = gamepad?.gamepadModeFromDevice() || state.gamepadMode;
    if (!gamepad || mode === "disabled") return;
    const held = gamepad.mappedGamepadEntries("default").filter(({ target }) => target.gamepadMode === mode);
    // Without mapped keys the existing preset stays, instead of being replaced by an empty map.
    if (held.length === 0) return;
    state.gamepadPresets[mode] = new Map(held.map(({ index, target }) => [index, target.code ?? ""]));
  }

  return {
    defaultProfileRecord,
    neutralProfileData,
    ensureDefaultProfile,
    legacyDefaultProfileNeedsDeviceSeed,
    profileNeedsDeviceSeed,
    captureConnectedGamepadPreset,

    ensureLayoutDefaultProfile(modelKey = currentModel()) {
      // The profile is looked up here as well, because the result of `ensureDefaultProfile`
      // doesn't tell whether it is new, and only a new one is saved.
      const existing = state.profiles.find(({ id }) => id === defaultProfileId(modelKey));
      if (existing) return existing;
      const profile = ensureDefaultProfile(modelKey);
      profiles.persistProfiles({ syncCloud: false });
      return profile;
    },

    seedProfileFromCurrentDevice(profile) {
      // A profile of another model must not get this device's settings, and a page that wasn't
      // filled from the device has none to give.
      if (!profile || profileLayout(profile) !== currentModel() || !profiles.profileDeviceWasRead())
        return false;
      // This and the signature must be taken before `profile.data` is replaced, or there is
      // nothing left to compare with.
      const wasPlaceholder = profileNeedsDeviceSeed(profile);
      const signature = profileSettingsSignature(profile.data);
      // Runs before the snapshot, so that the page already holds the device's gamepad preset. Only
      // models without a driver need it.
      if (!profileDriverForModel(page, currentModel())) captureConnectedGamepadPreset();
      // The data is replaced as a whole, so old marks last only if the snapshot has them.
      profile.data = profile.data.discardFactoryCustomLightingSeed
        ? profiles.snapshotFactoryResetProfileState()
        : profiles.snapshotProfileState();
      // The user didn't choose these settings, so the account's settings take priority.
      if (wasPlaceholder) profile.data.seededFromDevice = true;
      // A filled placeholder counts as changed even if its signature is the same. A device that
      // reconnects with unchanged settings gives false: the profile is saved again, but neither
      // touched nor synced.
      const changed = wasPlaceholder || profileSettingsSignature(profile.data) !== signature;
      if (changed) touchProfile(profile);
      noteShownProfile(state, profile);
      profiles.persistProfiles({ syncCloud: changed });
      profiles.renderProfileLists();
      page.core.log(
        "Device profile seeded",
        `${profiles.currentProfileModelName()} captured without overwriting its settings.`,
      );
      return true;
    },
  };
}
