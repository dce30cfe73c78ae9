import type { SupabaseClient } from "@supabase/supabase-js";
import type { ProfileRecord } from "../../../core/state/profiles";
import { peripheralTypeForModel } from "../../../registry";
import { accountErrorMessage } from "../account-error";
import type { ProfileContext } from "../context";
import { cloneProfileValue, displayNameOfModel, profileLayout } from "../records";
import {
  cloudProfileKey,
  cloudRowKey,
  cloudRowMatchesProfile,
  profileCloudSignatureDigest,
} from "../signatures";
import { withTimeout } from "../with-timeout";
import type { CloudCalls } from "./calls";
import type { CloudEligibility } from "./eligibility";
import type { RowMerging } from "./merge-row";
import {
  CLOUD_PROFILE_ACTIONS,
  type CloudProfilePlan,
  cloudProfilePayloadTargets,
  planCloudProfileSync,
} from "./planner";
import { type CloudProfileRow, type CloudRows, cloudRowForProfile, rowHoldsSettings } from "./rows";
import type { TakeOver } from "./take-over";

export interface CloudSession {
  readonly client: SupabaseClient;
  readonly userId: string;
}

/** The state of the profiles that aren't synced, by key. */
interface Outcome {
  readonly planned: ReadonlySet<string>;
  readonly failures: Map<string, unknown>;
  /** Profiles that need another sync. */
  readonly pending: Set<string>;
  /** Copies that were uploaded before their originals were replaced. */
  readonly copies: Set<string>;
  /** Rows whose changes the page and the device still have to adopt. */
  readonly takeOvers: Map<string, CloudProfileRow>;
}

export interface SyncPass {
  /** Syncs the account and this computer. Returns true if all profiles are synced. */
  runSyncPass(session: CloudSession): Promise<boolean>;
}

const MISMATCH = "The cloud copy did not match after verification.";

export function createSyncPass(
  context: ProfileContext,
  { profileCanSyncToCloud, profileIsCloudSynced, cloudIsFullFor }: CloudEligibility,
  rows: CloudRows,
  calls: CloudCalls,
  merging: RowMerging,
  takeOver: TakeOver,
): SyncPass {
  const { state, page, profiles } = context;
  const { findProfile, mergeRow } = merging;
  /** Ids of the profiles that were reported as too many for the account. */
  const surplus = new Set<string>();

  /**
   * Returns true if the same user is still signed in. If the user has signed out in another tab, the client
   * knows it before the page.
   */
  async function isCurrent({ client, userId }: CloudSession): Promise<boolean> {
    const { data, error } = await withTimeout(client.auth.getSession());
    if (state.auth.user?.id !== userId) return false;
    // The user has deleted the browser's data, and the session with it. The client doesn't report that.
    if (!data.session && !error) void profiles.handleProfileAuthSession(null);
    return data.session?.user.id === userId;
  }

  function persist(): void {
    state.auth.suppressCloudSync = true;
    profiles.persistProfiles({ syncCloud: false });
    state.auth.suppressCloudSync = false;
  }

  /** Adds devices that have profiles in the account to the account's devices. */
  function mergeCloudProfileModelsIntoDeviceLibrary(listing: readonly CloudProfileRow[]): void {
    const { records } = state.deviceLibrary;
    for (const { model_key = "", peripheral_type = "", updated_at = "", deleted_at } of listing) {
      if (deleted_at || !peripheral_type || peripheralTypeForModel(model_key) !== peripheral_type) continue;
      if (records.some((known) => known.model_key === model_key)) continue;
      records.push({
        peripheral_type,
        model_key,
        display_name: displayNameOfModel(model_key),
        first_connected_at: updated_at,
        last_connected_at: updated_at,
      });
    }
    page.hub.renderDeviceHub();
  }

  /** Makes all changes that need no request. Returns the keys of the profiles to upload. */
  function mergeAll(
    { actions }: CloudProfilePlan,
    known: ReadonlyMap<string, CloudProfileRow>,
    { userId }: CloudSession,
    outcome: Outcome,
  ): string[] {
    return actions.flatMap(({ key, action }) => {
      const row = known.get(key);
      const profile = findProfile(key);
      try {
        if (profile) return note(key, mergeRow(profile, row, userId), row, outcome) === null ? [] : [key];
        const isNew = action === CLOUD_PROFILE_ACTIONS.CREATE && row && "payload" in row;
        if (isNew && rowHoldsSettings(row)) merging.addFromCloud(row, userId);
      } catch (error) {
        outcome.failures.set(key, error);
      }
      return [];
    });
  }

  /** Returns the revision to replace with an upload, or null if there is none. */
  function note(
    key: string,
    rest: ReturnType<typeof mergeRow>,
    row: CloudProfileRow | undefined,
    outcome: Outcome,
  ): number | null {
    if (typeof rest === "object") return rest.uploadOver;
    if (rest === "payload") outcome.pending.add(key);
    if (rest === "take-over" && row) outcome.takeOvers.set(key, row);
    return null;
  }

  /** Renames a new profile if another computer has given the same name, such as "Profile 2". */
  function renameNamesake(profile: ProfileRecord): void {
    const { name } = profile;
    profiles.nameDistinctly(profile);
    if (profile.name !== name)
      page.core.log("Profile renamed", `${name} is now ${profile.name}, because you have another ${name}.`);
  }

  /** Uploads a profile. Returns the keys of the profiles to upload next, if something else has to come first. */
  async function upload(
    key: string,
    known: Map<string, CloudProfileRow>,
    session: CloudSession,
    outcome: Outcome,
  ): Promise<string[]> {
    const { client, userId } = session;
    const row = known.get(key);
    const profile = findProfile(key);
    if (!profile || !profileCanSyncToCloud(profile, userId)) return [];
    const revision = note(key, mergeRow(profile, row, userId), row, outcome);
    if (revision === null) return [];

    if (revision === 0) renameNamesake(profile);
    const overwritten = row ? rows.copyOfLoser(profile, row, userId, "local") : null;
    const copy = overwritten && merging.keep(overwritten, "another computer");
    const copyKey = copy ? cloudProfileKey(copy) : "";
    if (copy && !profileIsCloudSynced(copy, userId) && !outcome.copies.has(copyKey)) {
      // Perhaps only the account has these settings. Copy them there first, because this page may be closed.
      outcome.copies.add(copyKey);
      persist();
      return [copyKey, key];
    }
    // The profile may be edited during the upload.
    const sent = cloneProfileValue(profile);
    const { cloudSentDigest } = profile;
    profile.cloudSentDigest = profileCloudSignatureDigest(sent);
    persist();
    const stored = await calls.writeCloudProfile(sent, userId, { expectedRevision: revision, client });
    if (!(await isCurrent(session))) return [];
    if (!stored) {
      // Perhaps an earlier upload has arrived after all.
      Object.assign(findProfile(key) ?? {}, { cloudSentDigest });
      const wanted = cloudRowForProfile(sent, userId);
      const newer = (await calls.fetchCloudProfilePayloads([wanted], client)).get(key);
      if (newer) known.set(key, newer);
      else outcome.pending.add(key);
      // Another computer was faster.
      return newer ? [key] : [];
    }
    known.set(key, stored);
    if (!cloudRowMatchesProfile(stored, sent)) throw new Error(MISMATCH);
    // The record may have been replaced in the meantime.
    const live = findProfile(key);
    if (live && !rows.confirmCloudProfile(live, stored, userId, sent)) outcome.pending.add(key);
    // Save now, because the tab may be closed before the other uploads are done.
    persist();
    return [];
  }

  async function uploadAll(
    keys: readonly string[],
    known: Map<string, CloudProfileRow>,
    session: CloudSession,
    outcome: Outcome,
  ): Promise<void> {
    const queue = [...keys];
    for (const key of queue) {
      if (!(await isCurrent(session))) return;
      try {
        queue.push(...(await upload(key, known, session, outcome)));
      } catch (error) {
        outcome.failures.set(key, error);
      }
    }
  }

  /** Marks profiles as failed that are neither synced nor waiting for another sync. */
  function findFailures({ planned, failures, pending, takeOvers }: Outcome, userId: string): void {
    for (const profile of state.profiles) {
      const key = cloudProfileKey(profile);
      if (profileIsCloudSynced(profile, userId)) failures.delete(key);
      else if (failures.has(key) || takeOvers.has(key) || !profileCanSyncToCloud(profile, userId)) continue;
      // The profile was created or edited during the requests for others.
      else if (!planned.has(key) || (profile.cloudOwnerId === userId && profile.cloudRevision)) {
        pending.add(key);
      } else if (!pending.has(key)) failures.set(key, new Error(MISMATCH));
    }
    for (const key of failures.keys()) if (!findProfile(key)) failures.delete(key);
  }

  function reportSurplus(userId: string): void {
    for (const profile of state.profiles) {
      if (surplus.has(profile.id) || !cloudIsFullFor(profile, userId)) continue;
      surplus.add(profile.id);
      const device = displayNameOfModel(profileLayout(profile));
      page.core.log(
        "Profile limit reached",
        `${profile.name} is only on this computer. Delete another ${device} profile to sync it.`,
      );
    }
  }

  return {
    async runSyncPass(session) {
      const { client, userId } = session;
      const started = Date.now();
      const onPage = takeOver.settingsOnPage();
      const listing = await calls.fetchCloudProfileMetadata(client);
      if (!(await isCurrent(session))) return false;
      mergeCloudProfileModelsIntoDeviceLibrary(listing);

      const plan = planCloudProfileSync({
        local: state.profiles.map((profile) => merging.describeProfile(profile, userId)),
        remote: listing.map(merging.describeRow),
      });
      const wanted = cloudProfilePayloadTargets(plan, listing, cloudRowKey);
      const payloads = await calls.fetchCloudProfilePayloads(wanted, client);
      if (!(await isCurrent(session))) return false;

      const known = new Map([...listing.map((row) => [cloudRowKey(row), row] as const), ...payloads]);
      const planned = new Set(plan.actions.map(({ key }) => key));
      const outcome: Outcome = {
        planned,
        failures: new Map(),
        pending: new Set(),
        copies: new Set(),
        takeOvers: new Map(),
      };
      await uploadAll(mergeAll(plan, known, session, outcome), known, session, outcome);
      if (!(await isCurrent(session))) return false;

      for (const [key, row] of outcome.takeOvers) {
        const profile = findProfile(key);
        if (profile && (await takeOver.takeOverFromCloud(profile, row, userId, onPage))) {
          outcome.takeOvers.delete(key);
        }
        if (!(await isCurrent(session))) return false;
      }

      const { failures, pending, takeOvers } = outcome;
      findFailures(outcome, userId);
      reportSurplus(userId);
      for (const key of failures.keys()) state.auth.syncErrorProfileKeys.add(key);
      if (pending.size > 0) state.auth.syncPending = true;
      state.auth.cloudProfilesLoadedFor = userId;
      // A device that connects next needs the settings that this one didn't accept.
      state.auth.cloudProfilesSyncedAt = takeOvers.size > 0 ? 0 : started;
      persist();
      if (state.profiles.some(({ avatarPath }) => avatarPath)) await profiles.refreshProfileAvatarUrls();
      const [reason] = failures.values();
      if (failures.size > 0) {
        const count = `${failures.size} profile${failures.size === 1 ? "" : "s"}`;
        page.core.log(
          "Some profiles remain local",
          `${count} could not be verified: ${accountErrorMessage(reason)}`,
        );
      }
      return failures.size === 0 && pending.size === 0 && takeOvers.size === 0;
    },
  };
}
