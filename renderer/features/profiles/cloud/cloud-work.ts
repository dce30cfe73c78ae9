/*
 * Assembles the parts that sync profiles with the account server, and adds the deletion of a
 * profile. The sync pass and the take-over get the same merging object, and the sync pass and
 * merging the same rows object. Deletion removes the picture first and marks the row last.
 */
import type { ProfileRecord } from "../../../core/state/profiles";
import { accountErrorMessage } from "../account-error";
import type { ProfileContext } from "../context";
import { PROFILE_AVATAR_BUCKET } from "../lists/avatar-files";
import { type CloudCalls, createCloudCalls } from "./calls";
import type { CloudEligibility } from "./eligibility";
import { createRowMerging } from "./merge-row";
import { createCloudRows } from "./rows";
import { type CloudSession, createSyncPass, type SyncPass } from "./sync-pass";
import { createTakeOver, type TakeOver } from "./take-over";

/** Functions that load when a user has signed in. */
export interface CloudWork
  extends SyncPass,
    Pick<TakeOver, "applyActiveProfileAfterCloudSync">,
    Pick<CloudCalls, "noteCloudProfileApplied"> {
  /** Deletes the profile and its picture. Returns false if the picture can't be deleted. */
  deleteFromCloud(profile: ProfileRecord, session: CloudSession): Promise<boolean>;
}

export function createCloudWork(context: ProfileContext, eligibility: CloudEligibility): CloudWork {
  const { page, profiles } = context;
  const rows = createCloudRows(context, eligibility);
  const calls = createCloudCalls();
  const merging = createRowMerging(context, eligibility, rows);
  const takeOver = createTakeOver(context, merging);
  return {
    ...createSyncPass(context, eligibility, rows, calls, merging, takeOver),
    applyActiveProfileAfterCloudSync: takeOver.applyActiveProfileAfterCloudSync,
    noteCloudProfileApplied: calls.noteCloudProfileApplied,

    async deleteFromCloud(profile, { client, userId }) {
      const { avatarPath } = profile;
      if (avatarPath) {
        // The picture has to go first, because marking the row as deleted also clears its avatar
        // path.
        const { error } = await client.storage.from(PROFILE_AVATAR_BUCKET).remove([avatarPath]);
        if (error) {
          page.core.log(
            "Profile deletion paused",
            `The avatar could not be deleted: ${accountErrorMessage(error)}`,
          );
          // The row is still unchanged here, so the deletion can be tried again with the same
          // path.
          return false;
        }
        profiles.forgetAvatarUrls(avatarPath);
      }
      // Throws if the server refuses or doesn't answer, so a caller has to expect an error as well
      // as false.
      await calls.markCloudProfileDeleted(profile, userId, client);
      return true;
    },
  };
}
