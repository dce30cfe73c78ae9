import type { ProfileRecord } from "../core/state/profiles";
import { nextTask } from "../devices/hid/next-task";
import type { TestHooksContext } from "../studio/wiring/test-hooks";
import { keepFields } from "./kept-fields";
import { type Answer, changeRow, createProfileTable, type TableRow } from "./profile-table";
import { storedProfile } from "./stored-profile";

const USER_ID = "cloud-test-user";
const START_WITHIN_MS = 5000;

export type AccountDesk = Awaited<ReturnType<typeof openAccountDesk>>;

export const modeOf = (data: object | undefined): number | null =>
  (data as { lighting?: { mode: number } } | undefined)?.lighting?.mode ?? null;

/**
 * Sets the page up for a signed-in user without a keyboard, with an account in memory. `close` restores the
 * page.
 */
export async function openAccountDesk(context: TestHooksContext) {
  const { state, dom } = context;
  const { auth, deviceLibrary } = state;
  await auth.syncPromise;
  // This deletes nothing, but loads the code for deletions, so that later requests don't wait for it.
  await context.deleteLocalProfile("");

  const { client, rows, next, stats } = createProfileTable(context.CLOUD_PROFILES_TABLE, USER_ID);
  const releases: (() => void)[] = [];
  const deletions: Promise<boolean>[] = [];
  const putBack = [
    keepFields(auth, "client", "user", "localProfilesReady", "suppressCloudSync", "syncPending"),
    keepFields(auth, "cloudProfilesLoadedFor", "cloudProfilesSyncedAt"),
    keepFields(state, "profiles", "activeProfileId", "activeProfileIds", "lighting"),
    keepFields(state, "manager", "connected"),
    keepFields(deviceLibrary, "profileModelKey", "records"),
  ];
  // Cancel any scheduled sync, because its requests would be counted.
  context.forgetCloudSync();
  Object.assign(auth, { client, user: { id: USER_ID }, localProfilesReady: true, suppressCloudSync: true });
  Object.assign(auth, { cloudProfilesLoadedFor: "", syncPending: false });
  Object.assign(state, { profiles: [], activeProfileIds: { ...state.activeProfileIds } });
  Object.assign(state, { manager: null, connected: false });
  deviceLibrary.profileModelKey = state.layoutName;

  const lightingOf = (mode: number) => ({ ...context.DEFAULT_PROFILE_LIGHTING, mode });
  const local = (id: string) => state.profiles.find((profile) => profile.id === id);
  const row = (id: string) => rows.find((each) => each.client_profile_id === id);

  function profile(id: string, name: string, mode: number, updatedAt = new Date().toISOString()) {
    const settings = context.snapshotProfileState();
    const data = { ...settings, layout: state.layoutName, lighting: lightingOf(mode) };
    return { id, name, ownerId: USER_ID, updatedAt, data };
  }

  return {
    rows,
    next,
    stats,
    local,
    row,
    sync: () => context.synchronizeCloudProfiles(),
    save: () => context.persistProfiles({ syncCloud: false }),

    add(...made: Parameters<typeof profile>): void {
      state.profiles.push(profile(...made));
    },

    activate(id: string): void {
      state.activeProfileId = id;
      state.activeProfileIds[state.layoutName] = id;
    },

    edit(id: string, mode: number, updatedAt?: string): ProfileRecord {
      const profile = local(id);
      if (!profile) throw new Error(`There is no profile ${id}.`);
      profile.data = { ...profile.data, lighting: lightingOf(mode) };
      if (updatedAt) profile.updatedAt = updatedAt;
      // Otherwise the page would save the old settings over it.
      if (id === state.activeProfileId) state.lighting = lightingOf(mode);
      return profile;
    },

    /** Deletes a profile as a user does, including the confirmation. */
    async delete(id: string): Promise<{ result: Promise<boolean> }> {
      const result = context.deleteLocalProfile(id);
      deletions.push(result);
      let isOver = false;
      const end = () => {
        isOver = true;
      };
      void result.then(end, end);
      while (dom.deleteProfileOverlay.hidden && !isOver) await nextTask();
      dom.confirmDeleteProfileButton.click();
      await nextTask();
      return { result };
    },

    stored: (id: string) => storedProfile(context, id),

    isSynced(id: string): boolean {
      const profile = local(id);
      return profile !== undefined && context.profileIsCloudSynced(profile);
    },

    isInError(id: string): boolean {
      const profile = local(id);
      return profile !== undefined && auth.syncErrorProfileKeys.has(context.cloudProfileKey(profile));
    },

    /** Returns the row of a profile that another client has created. */
    rowFromElsewhere(...made: Parameters<typeof profile>): TableRow {
      const row = context.cloudRowForProfile(profile(...made), USER_ID);
      return { ...row, revision: 1, updated_at: new Date().toISOString() } as TableRow;
    },

    /** Deletes a profile from another client. Returns the new revision of its row. */
    deleteElsewhere(id: string): number {
      const found = row(id);
      if (!found) throw new Error(`There is no row of ${id}.`);
      changeRow(found, { deleted_at: new Date().toISOString() });
      return found.revision;
    },

    /** Returns a function that counts the requests made since this call. */
    count() {
      const before = { ...stats };
      return () => ({
        listings: stats.metaSelects - before.metaSelects,
        payloadFetches: stats.payloadSelects - before.payloadSelects,
        inserts: stats.inserts - before.inserts,
        updates: stats.updates - before.updates,
      });
    },

    /**
     * Delays the next request of a kind, or its answer, until `release` is called. If `failure` is set, the
     * request fails with it.
     */
    hold(hook: "writeRequest" | "writeResponse" | "payloadResponse", failure = "") {
      let start = () => {};
      let release = () => {};
      const started = new Promise<void>((resolve) => {
        start = resolve;
      });
      const released = new Promise<void>((resolve) => {
        release = resolve;
      });
      releases.push(release);
      next[hook] = async (answer?: Answer) => {
        start();
        await released;
        if (failure) throw new Error(failure);
        return answer as Answer;
      };
      return {
        release,
        /** Waits for the request. Throws an error with this message if none is sent. */
        async begins(message: string): Promise<void> {
          let timer: ReturnType<typeof setTimeout> | undefined;
          const late = new Promise<never>((_, fail) => {
            timer = setTimeout(() => fail(new Error(message)), START_WITHIN_MS);
          });
          await Promise.race([started, late]).finally(() => clearTimeout(timer));
        },
      };
    },

    async close(): Promise<void> {
      for (const release of releases) release();
      await Promise.allSettled([auth.syncPromise, ...deletions]);
      context.forgetCloudSync();
      for (const put of putBack) put();
      context.persistProfiles({ syncCloud: false });
      context.renderProfileLists();
      context.renderLightingControls();
    },
  };
}
