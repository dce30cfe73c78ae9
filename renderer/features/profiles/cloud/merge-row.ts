import type { ProfileRecord } from "../../../core/state/profiles";
import type { ProfileContext } from "../context";
import { profileIsDefault, profileLayout, profileSettingsSignature } from "../records";
import { forgetChangedProfile } from "../shown-profile";
import {
  cloudProfileKey,
  cloudRowKey,
  profileCloudSignatureDigest,
  storedCloudSignatureDigest,
} from "../signatures";
import { addCopy } from "./copies";
import { type CloudEligibility, holdsAll } from "./eligibility";
import {
  CLOUD_PROFILE_ACTIONS,
  type LocalSyncDescriptor,
  planCloudProfileSync,
  type RemoteSyncDescriptor,
} from "./planner";
import type { CloudProfileRow, CloudRows } from "./rows";

/** The next step for a profile, after everything that needs no request. */
export type Rest =
  | "nothing"
  /** The row has to be loaded again. */
  | "payload"
  /** The page and the device have the profile, and have to change with it. */
  | "take-over"
  /** Replaces this revision; 0 creates a new row. */
  | { readonly uploadOver: number };

export interface RowMerging {
  describeProfile(profile: ProfileRecord, userId: string): LocalSyncDescriptor;
  describeRow(row: CloudProfileRow): RemoteSyncDescriptor;
  findProfile(key: string): ProfileRecord | undefined;
  /**
   * Decides each time from the current state, because edits and other computers may have changed something
   * since the last request.
   */
  mergeRow(profile: ProfileRecord, row: CloudProfileRow | undefined, userId: string): Rest;
  /** Replaces the profile with the row's content, and keeps a copy of local edits. */
  replace(profile: ProfileRecord, row: CloudProfileRow, userId: string): void;
  /** Adds the copy of settings that will be replaced, unless there is one. Returns the copy in the list. */
  keep(copy: ProfileRecord, whose: string): ProfileRecord;
  /** Adds a profile from another computer. */
  addFromCloud(row: CloudProfileRow, userId: string): void;
}

export function createRowMerging(
  context: ProfileContext,
  { profileCanPullFromCloud, profileCanSyncToCloud }: CloudEligibility,
  rows: CloudRows,
): RowMerging {
  const { state, page, profiles } = context;

  const isInUse = ({ id, data }: ProfileRecord) =>
    id === state.profileApplyingId ||
    (id === state.activeProfileId && data.layout === profiles.currentProfileModelKey());

  const describeProfile = (profile: ProfileRecord, userId: string): LocalSyncDescriptor => ({
    key: cloudProfileKey(profile),
    revision: profile.cloudRevision ?? 0,
    knownSignature: storedCloudSignatureDigest(profile),
    currentSignature: profileCloudSignatureDigest(profile),
    ownsCloudRow: profile.cloudOwnerId === userId,
    syncable: profileCanSyncToCloud(profile, userId),
    pullable: profileCanPullFromCloud(profile, userId),
  });

  const describeRow = (row: CloudProfileRow): RemoteSyncDescriptor => ({
    key: cloudRowKey(row),
    revision: row.revision ?? 0,
    deleted: Boolean(row.deleted_at),
  });

  /** Removes the profile, or leaves that to the take-over if the page and the device have it. */
  function remove(profile: ProfileRecord): Rest {
    if (isInUse(profile)) return "take-over";
    state.profiles = state.profiles.filter((other) => other !== profile);
    const modelKey = profileLayout(profile);
    if (state.activeProfileIds[modelKey] === profile.id) delete state.activeProfileIds[modelKey];
    return "nothing";
  }

  function resolve(profile: ProfileRecord, row: CloudProfileRow, userId: string, revision: number): Rest {
    rows.confirmLostAnswer(profile, row, userId);
    const resolution = rows.cloudProfileResolution(profile, row, userId);
    if (resolution === "local") {
      rows.adoptCloudName(profile, row, userId);
      return profileCanSyncToCloud(profile, userId) ? { uploadOver: revision } : "nothing";
    }
    if (resolution === "confirmed") rows.confirmCloudProfile(profile, row, userId);
    else if (isInUse(profile) && changesSettings(profile, row, userId)) return "take-over";
    else {
      replace(profile, row, userId);
    }
    return "nothing";
  }

  function replace(profile: ProfileRecord, row: CloudProfileRow, userId: string): void {
    if (changesSettings(profile, row, userId)) forgetChangedProfile(state, profile);
    const copy = rows.copyOfLoser(profile, row, userId, "remote");
    if (copy) keep(copy, "this computer");
    rows.replaceProfileWithCloudRow(profile, row, userId);
  }

  function keep(copy: ProfileRecord, whose: string): ProfileRecord {
    const kept = addCopy(context, copy);
    if (kept === copy) page.core.log(`Settings from ${whose} saved`, copy.name);
    return kept;
  }

  /** Returns true if another window has synced a newer version since the row was loaded. */
  const isOutdated = (
    row: CloudProfileRow,
    { cloudOwnerId, cloudUpdatedAt }: ProfileRecord,
    userId: string,
  ) => cloudOwnerId === userId && Date.parse(row.updated_at ?? "") < Date.parse(cloudUpdatedAt ?? "");

  function changesSettings(profile: ProfileRecord, row: CloudProfileRow, userId: string): boolean {
    const copy = rows.profileFromCloudRow(row, userId);
    return copy !== null && profileSettingsSignature(copy.data) !== profileSettingsSignature(profile.data);
  }

  return {
    describeProfile,
    describeRow,
    replace,
    keep,
    findProfile: (key) => state.profiles.find((profile) => cloudProfileKey(profile) === key),

    mergeRow(profile, row, userId) {
      // Pictures of another account can't be shown in this one.
      if (profile.avatarPath && !profile.avatarPath.startsWith(`${userId}/`)) delete profile.avatarPath;
      if (row && isOutdated(row, profile, userId)) return "payload";
      if (row?.deleted_at && profiles.profileWasDeleted(profile)) return remove(profile);
      if (row) rows.adoptCloudPicture(profile, row, userId);
      const [planned] = planCloudProfileSync({
        local: [describeProfile(profile, userId)],
        remote: row ? [describeRow(row)] : [],
      }).actions;
      if (!planned) return "nothing";
      const upload = { uploadOver: planned.revision };
      if (!row || planned.action === CLOUD_PROFILE_ACTIONS.UPLOAD) return upload;
      if (planned.action === CLOUD_PROFILE_ACTIONS.RESOLVE) {
        return "payload" in row ? resolve(profile, row, userId, planned.revision) : "payload";
      }
      if (planned.action === CLOUD_PROFILE_ACTIONS.CONFIRM) {
        rows.confirmCloudProfileRevision(profile, row, userId);
        return "nothing";
      }
      // A deletion in the account must not remove settings that the account never had.
      if (profileIsDefault(profile) || !holdsAll(profile, userId)) return upload;
      return remove(profile);
    },

    addFromCloud(row, userId) {
      const profile = rows.profileFromCloudRow(row, userId);
      // Otherwise each sync would add it again.
      if (profile && cloudProfileKey(profile) === cloudRowKey(row)) state.profiles.push(profile);
    },
  };
}
