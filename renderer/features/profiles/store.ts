import { lastingStorage } from "../../core/lasting-storage";
import type { ProfileRecord } from "../../core/state/profiles";
import { isRecord } from "../../core/stored";
import { errorMessage } from "../../core/texts";
import type { ProfileContext } from "./context";
import { screensOf } from "./page-owner";
import {
  defaultProfileId,
  LEGACY_DEFAULT_PROFILE_ID,
  profileDataWithoutGamepadMode,
  profileLayout,
  profileModifiedAt,
} from "./records";

export const LOCAL_PROFILE_STORAGE_KEY = "ov-he-studio-profiles-v1";

export interface ProfileStore {
  persistProfiles(options?: { syncCloud?: boolean }): void;
  loadStoredProfiles(): Promise<void>;
  /** Returns false until `loadStoredProfiles` has read the storage. Don't write to the storage before. */
  storedProfilesWereRead(): boolean;
  /** Remembers what another window has written, so that the next save can compare with it. */
  noteStoredProfiles(text: string): void;

  /** Records a deletion, so that other windows delete the profile too. */
  rememberProfileDeletion(id: string, deletedAt?: string): void;
  profileDeletionTombstones(): ProfileTombstone[];
  /** Returns true if the user has deleted the profile after its last edit, perhaps in another window. */
  profileWasDeleted(profile: ProfileRecord): boolean;
  rememberStoredProfileDeletions(store: Record<string, unknown>): void;
  /** Remembers the active profiles that another window has stored. */
  rememberStoredActiveProfiles(store: Record<string, unknown>): void;
  /**
   * Returns the ids of the active profiles by model. If another window has chosen one, it counts, unless this window has
   * the device.
   */
  latestActiveProfileIds(): Record<string, string>;
}

export interface ProfileTombstone {
  readonly id: string;
  readonly deletedAt: string;
}

/**
 * Number of characters at which the storage counts as almost full. Browsers allow a page about five million.
 */
const ALMOST_FULL_CHARACTERS = 4_000_000;
const TOMBSTONE_LIFETIME_MS = 30 * 24 * 60 * 60 * 1000;
const TOMBSTONE_LIMIT = 100;

export function createProfileStore(context: ProfileContext): ProfileStore {
  const { state, page, profiles } = context;
  const deletions = new Map<string, string>();
  let wasRead = false;
  /** The text in the storage, as far as this window knows. */
  let stored = "";
  /** Ids of the active profiles in the storage, by model. */
  let storedActive: Record<string, string> = {};
  /** Those of this window when it last read or saved the profiles. */
  let formerActive: Record<string, string> = {};

  const isAlive = (deletedAt: string) => Date.now() - Date.parse(deletedAt) <= TOMBSTONE_LIFETIME_MS;

  function rememberProfileDeletion(id: string, deletedAt = new Date().toISOString()): void {
    const known = deletions.get(id);
    if (!id || !isAlive(deletedAt) || (known && Date.parse(known) >= Date.parse(deletedAt))) return;
    deletions.set(id, deletedAt);
  }

  function rememberStoredProfileDeletions({ deletedProfiles }: Record<string, unknown>): void {
    for (const entry of Array.isArray(deletedProfiles) ? deletedProfiles : []) {
      if (isRecord(entry)) rememberProfileDeletion(String(entry.id ?? ""), String(entry.deletedAt ?? ""));
    }
  }

  function profileDeletionTombstones(): ProfileTombstone[] {
    return [...deletions]
      .map(([id, deletedAt]) => ({ id, deletedAt }))
      .filter(({ deletedAt }) => isAlive(deletedAt))
      .sort((one, other) => Date.parse(other.deletedAt) - Date.parse(one.deletedAt))
      .slice(0, TOMBSTONE_LIMIT);
  }

  function latestActiveProfileIds(): Record<string, string> {
    const { activeProfileIds, shownProfileIds } = state;
    // Until a keyboard has been read, the page shows the profile from before.
    const isConnecting = page.connection.keyboardConnectionsInFlight() > 0;
    const isOnDevice = (modelKey: string, id: string) =>
      !isConnecting &&
      shownProfileIds[screensOf(modelKey)] === id &&
      profiles.profileDeviceConnected(modelKey);
    const own = Object.entries(activeProfileIds).filter(
      ([modelKey, id]) => id !== formerActive[modelKey] || isOnDevice(modelKey, id),
    );
    return { ...activeProfileIds, ...storedActive, ...Object.fromEntries(own) };
  }

  function write(): void {
    // Another window may have saved a moment ago, and its event hasn't arrived yet.
    const present = localStorage.getItem(LOCAL_PROFILE_STORAGE_KEY) ?? "";
    const isNews = present !== "" && present !== stored;
    stored = present;
    if (isNews) profiles.mergeExternalProfileStore(present);
    const deletedProfiles = profileDeletionTombstones();
    const activeProfileIds = latestActiveProfileIds();
    const active = state.profiles.find(({ id }) => id === state.activeProfileId);
    const text = JSON.stringify({
      version: 2,
      activeProfileId: (active && activeProfileIds[profileLayout(active)]) || state.activeProfileId,
      activeProfileIds,
      profiles: state.profiles,
      ...(deletedProfiles.length > 0 && { deletedProfiles }),
    });
    if (text !== present) lastingStorage.setItem(LOCAL_PROFILE_STORAGE_KEY, text);
    stored = text;
    storedActive = activeProfileIds;
    formerActive = { ...state.activeProfileIds };
    profiles.setProfileStorageNotice(text.length >= ALMOST_FULL_CHARACTERS ? "almost-full" : "");
  }

  /** Reads the storage. After a failure, returns what was read before it. */
  function read(): { records: ProfileRecord[]; activeProfileId: string; pointers: Record<string, unknown> } {
    const result = { records: [] as ProfileRecord[], activeProfileId: "", pointers: {} };
    try {
      stored = localStorage.getItem(LOCAL_PROFILE_STORAGE_KEY) ?? "";
      const store: unknown = stored ? JSON.parse(stored) : null;
      if (!isRecord(store)) return result;
      if (typeof store.activeProfileId === "string") result.activeProfileId = store.activeProfileId;
      if (isRecord(store.activeProfileIds)) result.pointers = store.activeProfileIds;
      rememberStoredProfileDeletions(store);
      for (const [position, entry] of (Array.isArray(store.profiles) ? store.profiles : []).entries()) {
        const record = profiles.normalizeProfileRecord(entry, position);
        if (record) result.records.push(record);
      }
    } catch (error) {
      page.core.log("Profile restore failed", errorMessage(error));
    }
    return result;
  }

  function restorePointers(pointers: Record<string, unknown>): void {
    const active: Record<string, string> = {};
    for (const profile of state.profiles) active[profileLayout(profile)] ??= profile.id;
    for (const [modelKey, pointer] of Object.entries(pointers)) {
      const id = pointer === LEGACY_DEFAULT_PROFILE_ID ? defaultProfileId(modelKey) : pointer;
      const profile = state.profiles.find(
        (profile) => profile.id === id && profileLayout(profile) === modelKey,
      );
      if (profile) active[modelKey] = profile.id;
    }
    delete active[""];
    state.activeProfileIds = active;
  }

  return {
    rememberProfileDeletion,
    rememberStoredProfileDeletions,
    latestActiveProfileIds,
    profileDeletionTombstones,
    profileWasDeleted: (profile) => Date.parse(deletions.get(profile.id) ?? "") >= profileModifiedAt(profile),
    storedProfilesWereRead: () => wasRead,
    rememberStoredActiveProfiles({ activeProfileIds }) {
      if (isRecord(activeProfileIds)) storedActive = activeProfileIds as Record<string, string>;
    },
    noteStoredProfiles(text) {
      stored = text;
    },

    persistProfiles({ syncCloud = true } = {}) {
      if (!wasRead) return;
      for (const profile of state.profiles) profile.data = profileDataWithoutGamepadMode(profile.data);
      try {
        write();
      } catch (error) {
        page.core.log("Profile save failed", errorMessage(error));
        profiles.setProfileStorageNotice("full");
      }
      if (syncCloud) profiles.scheduleCloudProfileSync();
    },

    async loadStoredProfiles() {
      const { records, activeProfileId, pointers } = read();
      state.profiles = records;
      wasRead = true;
      restorePointers(pointers);

      const available = state.profiles.filter(profiles.profileIsAvailableForCurrentUser);
      const isActive = ({ id }: ProfileRecord) =>
        activeProfileId === LEGACY_DEFAULT_PROFILE_ID
          ? id.startsWith(defaultProfileId(""))
          : id === activeProfileId;
      const ofModel = state.activeProfileIds[profiles.currentProfileModelKey()];
      const profile =
        available.find(isActive) ??
        available.find(({ id }) => id === ofModel) ??
        available[0] ??
        profiles.ensureDefaultProfile(undefined, { needsDeviceSeed: true });
      profiles.rememberActiveProfile(profile);
      try {
        await profiles.showActiveProfile(profile);
      } catch (error) {
        // This model can't be shown, so show the current one.
        page.core.log("Profile restore failed", errorMessage(error));
        await profiles.activateProfileForLayout();
      }
      profiles.renderProfileSelect();
      storedActive = formerActive = { ...state.activeProfileIds };
    },
  };
}
