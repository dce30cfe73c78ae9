/*
 * Exercises profile synchronization from end to end, with a real page state on one side and a
 * simulated account server on the other. openStudio builds both, plus a second client of the same
 * account, and returns helpers that change one side, run a pass with sync and read the outcome
 * from the page, the browser storage or the table. Brightness serves as the fingerprint of a set
 * of settings, so a single number shows whose data won. Hooks such as during and loseAnswer catch
 * a coming request, so they have to be registered before the sync they disturb. Windows of one
 * computer share localStorage, and passing an existing backend to openStudio opens another one.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Backend, type Delay } from "../../../../simulator/backend/backend";
import { openComputer } from "../../../../simulator/backend/test/computer";
import type { DeviceHandle } from "../../../../simulator/handle";
import type { Memory } from "../../../../simulator/he-keyboard/memory";
import type { ProfileData, ProfileRecord } from "../../../core/state/profiles";
import { openTestBench } from "../../../studio/test/bench";
import { passing } from "../../../studio/test/time";
import { wireHeadset } from "../../../studio/wiring/peripherals";
import { createCloudRefresh } from "../../../studio/workspaces/cloud-refresh";
import { createGamepadController } from "../../gamepad";
import { createOvCordaController } from "../../headset";
import { createProfileController } from "..";
import type { ProfileParts } from "../context";
import { profileSettingsDigest } from "../effective-settings";
import { cloudRowSignature, cloudSignatureDigest } from "../signatures";

const OV75 = "VE75VIRADU";
const DEFAULT = `default:${OV75}`;
const HEADSET = "OVCORDA";
const OV61 = "DT61USQMHMHEARGB";
const TABLE = "device_profiles";
const STORE = "ov-he-studio-profiles-v1";
/**
 * As the time of a local edit, this is older than the rows that the simulated server has just
 * written. A comparison by time alone would therefore drop the edit, and tests that still expect
 * it to survive prove that its content is compared as well.
 */
const LONG_AGO = "2000-01-01T00:00:00.000Z";

/** Signs out the pages of earlier tests, because all of them share one storage. */
const signOuts: (() => Promise<unknown>)[] = [];

// The storage outlives a test, so profiles left there would be loaded by the next page.
beforeEach(() => localStorage.clear());
afterEach(async () => {
  // Real timers come back first, because the sign-outs below wait for running syncs, and these
  // might depend on a timer that a fake clock no longer moves. This also undoes a changed system
  // time.
  vi.useRealTimers();
  // splice(0) empties the list while handing over its entries, so no page is signed out again
  // after a later test.
  for (const signOut of signOuts.splice(0)) await signOut();
  vi.restoreAllMocks();
});

/**
 * Data without lighting, such as the empty payload of a deleted row, gives undefined. Undefined
 * data itself throws, which is why callers add "?? {}" where the row or copy may be absent.
 */
const brightnessOf = (data: unknown) => (data as { lighting?: { brightness: number } }).lighting?.brightness;

/** Opens a page with a signed-in user, and another computer with the same account. */
async function openStudio(backend = new Backend()) {
  // Both clients sign in with the same address, so the second one reaches the same rows as the
  // page.
  const email = "mara@player.example";
  const { client, userId } = await openComputer(backend, email);
  const elsewhere = (await openComputer(backend, email)).client;
  // The headset controller needs the finished desk, but the desk is built with an object that
  // already has to offer the headset. The variable is filled afterwards, and the getter below
  // reads it at the time of use. A plain property would stay undefined.
  let headset: ReturnType<typeof createOvCordaController> | undefined;
  const desk = await openTestBench((studio) => ({
    gamepad: createGamepadController(studio),
    profiles: createProfileController(studio),
    get headset() {
      return headset;
    },
    workspaces: createCloudRefresh(studio),
  }));
  const { bench, page, state } = desk;
  headset = createOvCordaController(wireHeadset(desk));
  const profiles = page.profiles as unknown as ProfileParts;
  // Stored profiles are loaded while nobody is signed in, and the user is then written into the
  // state directly, without handleProfileAuthSession. Tests that need the sign-in handling call
  // that method themselves.
  await profiles.loadStoredProfiles();
  Object.assign(state.auth, { client, user: { id: userId, email } });
  // Opening and signing in have already left requests in the list. Clearing it lets the first call
  // of requests() show only what the test caused.
  backend.requests.length = 0;
  signOuts.push(async () => {
    // The user is cleared before waiting, because a running sync stops uploading once nobody is
    // signed in. Only after it has ended is the sync state forgotten, so the pass can't write to
    // it again.
    state.auth.user = null;
    await state.auth.syncPromise;
    profiles.forgetCloudSync();
  });

  /** Returns settings that differ only in their brightness, which the tests use to tell them apart. */
  const settings = (brightness: number): ProfileData => {
    // The snapshot is taken from the current page state, so the result follows whatever keyboard
    // or view is active at the time of the call. Nothing in the page changes.
    const data = profiles.snapshotProfileState();
    // An undefined needsDeviceSeed disappears when the payload is turned into JSON, so the account
    // doesn't receive that flag. The lighting object is copied, which keeps the page's own
    // brightness as it is.
    return { ...data, needsDeviceSeed: undefined, lighting: { ...(data.lighting as object), brightness } };
  };
  // Looks at the id alone, not at the user. If two users have a Default profile for the same
  // model, the first row found is returned, so tests with several users filter by user_id instead.
  const row = (id: string) => backend.rows(TABLE).find(({ client_profile_id }) => client_profile_id === id);
  const local = (id: string) => state.profiles.find((profile) => profile.id === id);
  /** Merges what another window has saved. */
  function noticeOtherWindow() {
    // A browser sends storage events only to the other windows, and here the windows of a test
    // live in one document. The event is therefore built by hand from what the storage holds now.
    const newValue = localStorage.getItem(STORE);
    profiles.handleExternalProfileStoreChange(new StorageEvent("storage", { key: STORE, newValue }));
  }
  return {
    ...desk,
    backend,
    client,
    userId,
    profiles,
    settings,
    row,
    local,
    // Reads the storage anew on each call, so it shows what a reload would find, while local shows
    // what the page has in memory. The two differ until the page has saved.
    stored: (id: string): ProfileRecord | undefined =>
      JSON.parse(localStorage.getItem(STORE) ?? "{}").profiles?.find(
        (profile: ProfileRecord) => profile.id === id,
      ),
    // An absent message gives an empty string, so a missing entry fails a toContain check but
    // passes a not.toContain check.
    logged: (message: string) => state.log.find((entry) => entry.message === message)?.detail ?? "",
    /** Returns a short form of the requests since the last call. */
    requests: () =>
      backend.requests
        .splice(0)
        .map((request) => `${request.split(" ")[0]}${request.includes("payload") ? " payload" : ""}`),
    sync: () => profiles.synchronizeCloudProfiles(),
    /** Signs in like another tab does, without notifying the page. */
    async signIn(email: string) {
      // Only the client's session changes. state.auth keeps the earlier user, so the page and its
      // client disagree until handleProfileAuthSession gets the returned session.
      await client.auth.signInWithOtp({ email });
      const token = backend.mails.at(-1)?.code ?? "";
      return (await client.auth.verifyOtp({ email, token, type: "email" })).data.session;
    },
    // Puts the profile straight into the page state, without saving it or starting a sync. The
    // values in more come last and win, so a test can even remove the owner with ownerId:
    // undefined. The returned object is the one that was added, and tests change it further.
    add(id: string, brightness: number, more: Partial<ProfileRecord> = {}): ProfileRecord {
      const updatedAt = new Date().toISOString();
      const profile = { id, name: id, data: settings(brightness), ownerId: userId, updatedAt, ...more };
      state.profiles.push(profile);
      return profile;
    },
    // The data object is replaced rather than changed in place, so a pass that still holds the old
    // one keeps uploading what it started with. An explicit updatedAt separates the order of edits
    // from their times.
    edit(id: string, brightness: number, updatedAt = new Date().toISOString()) {
      const profile = local(id);
      if (!profile) throw new Error(`There is no profile ${id}.`);
      profile.data = { ...profile.data, lighting: { ...(profile.data.lighting as object), brightness } };
      profile.updatedAt = updatedAt;
    },
    /** Changes that the other computer makes. */
    elsewhere: {
      // The JSON round trip removes keys that are undefined, as a real request would. Fields in
      // more come last and can replace the payload too, in which case the brightness has no
      // effect. Like the other queries here, it is sent only when it is awaited.
      create: (id: string, brightness: number, more: object = {}) =>
        elsewhere.from(TABLE).insert({
          user_id: userId,
          client_profile_id: id,
          peripheral_type: "keyboard",
          model_key: OV75,
          name: "From elsewhere",
          schema_version: 2,
          payload: JSON.parse(JSON.stringify({ ...settings(brightness), exportedAt: undefined })),
          deleted_at: null,
          ...more,
        }),
      // Replaces the whole payload but sends no revision and no time. The server counts revisions
      // itself: a created row has 1, and the next update makes it 2.
      edit: (id: string, brightness: number) =>
        elsewhere
          .from(TABLE)
          .update({ payload: settings(brightness) })
          .eq("client_profile_id", id),
      change: (id: string, change: object) =>
        elsewhere.from(TABLE).update(change).eq("client_profile_id", id),
      // A deletion only sets a time on the row. The row stays, so that other computers can learn
      // of the deletion instead of uploading the profile again.
      delete: (id: string) =>
        elsewhere.from(TABLE).update({ deleted_at: LONG_AGO }).eq("client_profile_id", id),
    },
    /** Returns the profile as another window of this computer has it after a sync. */
    inOtherWindow(id: string) {
      // The cloud fields are taken from the current row, as if the other window had just finished
      // a sync with it. The settings and their time still come from this page, so a test that
      // wants the row's settings has to pass them over the result. The clone keeps later edits
      // here from reaching it.
      const synced = row(id) ?? {};
      return {
        ...structuredClone(local(id)),
        cloudOwnerId: userId,
        cloudRevision: synced.revision,
        cloudUpdatedAt: synced.updated_at,
        cloudSignatureDigest: cloudSignatureDigest(cloudRowSignature(synced)),
        cloudSettingsDigest: profileSettingsDigest(synced.payload as ProfileData),
      };
    },
    noticeOtherWindow,
    saveInOtherWindow(profile: object) {
      // Replaces the entire store with this one profile. The page has to keep its other profiles
      // by merging, not by taking over the list.
      localStorage.setItem(STORE, JSON.stringify({ version: 2, profiles: [profile] }));
      noticeOtherWindow();
    },
    /** Deletes a profile and confirms it. */
    async remove(id: string) {
      // The promise isn't awaited yet, because it settles only after the confirmation. Waiting for
      // it before the click below would hang.
      const deletion = profiles.deleteLocalProfile(id);
      await expect.poll(() => desk.dom.deleteProfileOverlay.hidden).toBe(false);
      desk.dom.confirmDeleteProfileButton.click();
      return deletion;
    },
    /** Runs a task during the next matching request. */
    during(method: string, task: () => unknown, { mentions = "", late = true } = {}) {
      // The order decides what is tested. With late, the server handles the request first and the
      // task runs before the page hears of it. Without late, the task runs first, so the request
      // meets a server that has already changed. Either way the request is handled exactly once.
      const delay: Delay = async (answer) => {
        // The server has already made the change, but the page doesn't know it yet.
        const response = late ? await answer() : null;
        await task();
        return response ?? answer();
      };
      backend.next((request) => request.method === method && request.url.includes(mentions), delay);
    },
    /** Lets the network fail once the account has the next change. */
    loseAnswer(method: "POST" | "PATCH") {
      backend.next(
        (request) => request.method === method,
        async (answer) => {
          await answer();
          // fetch rejects with a TypeError when the network fails, so the page sees the same kind
          // of error here, although the server has stored the change.
          throw new TypeError("The network is gone.");
        },
      );
    },
    async connect(): Promise<{ keyboard: DeviceHandle; memory: () => Memory }> {
      // The device is plugged in and chosen before connecting, since the connection asks for a
      // chosen device. Calling connect again after an unplug gives a new handle, so tests use the
      // newest one.
      const keyboard = await bench.plug(OV75);
      bench.choose(OV75);
      expect(await page.connection.connectDevice()).toBe(true);
      return { keyboard, memory: () => keyboard.memory() as Memory };
    },
  };
}

test("a profile is uploaded once, and a sync without changes needs only one request", async () => {
  const { add, sync, requests, row, profiles, stored } = await openStudio();
  const profile = add("work", 2);
  expect(await sync()).toBe(true);
  // The first GET brings an overview of the rows without their payloads. A second GET for payloads
  // follows only if the account has settings that the page needs, which an empty account doesn't.
  expect(requests()).toEqual(["GET", "POST payload"]);
  expect(row("work")).toMatchObject({ revision: 1, name: "work", payload: { lighting: { brightness: 2 } } });
  expect(profiles.profileIsCloudSynced(profile)).toBe(true);
  expect(stored("work")).toMatchObject({ cloudRevision: 1 });
  expect(await sync()).toBe(true);
  expect(requests()).toEqual(["GET"]);
});

test("an edit made while its profile is being uploaded is uploaded next", async () => {
  const { add, edit, sync, during, row, state, profiles, stored, requests } = await openStudio();
  const profile = add("work", 2);
  await sync();
  edit("work", 3);
  // The second edit gets an older time than the first on purpose. The page has to notice it by
  // comparing the content with what was sent, because its time suggests that nothing new has
  // happened.
  during("PATCH", () => edit("work", 4, LONG_AGO));
  // The pass isn't complete, since the account has 3 and the page has 4. That is no failure,
  // though, so no profile is marked with an error.
  expect(await sync()).toBe(false);
  expect(brightnessOf(row("work")?.payload)).toBe(3);
  expect(brightnessOf(stored("work")?.data)).toBe(4);
  expect(state.auth.syncErrorProfileKeys.size).toBe(0);
  requests();
  // No sync is called here. The page has to start the next pass itself, and the requests cleared
  // above show that it takes one GET and one PATCH.
  await expect.poll(() => brightnessOf(row("work")?.payload)).toBe(4);
  await state.auth.syncPromise;
  expect(requests()).toEqual(["GET", "PATCH payload"]);
  expect(profiles.profileIsCloudSynced(profile)).toBe(true);
  expect(state.auth.syncTimer).toBeNull();
});

test("if another computer creates the same profile during an upload, it isn't overwritten", async () => {
  const { add, sync, during, elsewhere, row, local, requests } = await openStudio();
  add("race", 1, { updatedAt: LONG_AGO });
  // The row appears after the page has seen an empty account but before its POST arrives, so the
  // insert meets an existing row. The page then has to read that row instead of forcing its own
  // settings into it.
  during("POST", () => elsewhere.create("race", 4), { late: false });
  expect(await sync()).toBe(true);
  expect(brightnessOf(local("race")?.data)).toBe(4);
  expect(local("race")).toMatchObject({ name: "From elsewhere", cloudRevision: 1 });
  expect(row("race")).toMatchObject({ revision: 1 });
  expect(requests().filter((request) => request.startsWith("PATCH"))).toEqual([]);
});

// Covers three moments at which an edit can meet a deletion: never, before the sync, and while the
// payloads are being read. The "unheard" profile adds a row that this computer has no record of
// uploading.
test("a profile that was deleted elsewhere is removed, unless it has edits that the account doesn't have", async () => {
  const { add, edit, sync, during, elsewhere, row, local, profiles } = await openStudio();
  for (const id of ["clean", "edited", "edited-now"]) add(id, 1);
  await sync();
  for (const id of ["clean", "edited", "edited-now"]) await elsewhere.delete(id);
  await elsewhere.create("other", 3);
  // The upload worked, but this computer never got the answer.
  await elsewhere.create("unheard", 1);
  await elsewhere.delete("unheard");
  add("unheard", 2);
  edit("edited", 2);
  // This edit comes after the page has read the list of rows, so a decision made from that list
  // alone would remove the profile together with the edit. The request for payloads happens
  // because "other" is new to this computer.
  during("GET", () => edit("edited-now", 3, LONG_AGO), { mentions: "payload" });
  await sync();
  expect(local("clean")).toBeUndefined();
  expect(row("clean")?.deleted_at).not.toBeNull();
  expect(brightnessOf(row("edited")?.payload)).toBe(2);
  expect(brightnessOf(row("edited-now")?.payload)).toBe(3);
  // Creation, deletion and the renewed upload make revision 3, so the row was revived rather than
  // replaced by another one.
  expect(row("edited-now")).toMatchObject({ deleted_at: null, revision: 3 });
  expect(brightnessOf(row("unheard")?.payload)).toBe(2);
  expect(brightnessOf(local("other")?.data)).toBe(3);
  expect(profiles.profileDeletionTombstones()).toEqual([]);
});

test("newer settings of the active profile change the record, the page and the keyboard, or none of them", async () => {
  const { state, profiles, connect, sync, elsewhere, local, logged, row } = await openStudio();
  const { keyboard } = await connect();
  expect(state.activeProfileId).toBe(DEFAULT);
  expect(await sync()).toBe(true);
  const everywhere = ({ memory }: DeviceHandle) => [
    brightnessOf(local(DEFAULT)?.data),
    state.lighting.brightness,
    (memory() as Memory).lighting.brightness,
  ];
  await elsewhere.edit(DEFAULT, 1);
  // The count is far higher than one attempt needs, so neither the write nor a repetition of it
  // succeeds. The keyboard stays connected meanwhile, and the page has to go back to 3 in all
  // three places.
  keyboard.fail("ignore-write", { times: 10_000 });
  expect(await sync()).toBe(false);
  expect(logged("Cloud profile apply paused")).toContain("The previous settings were restored.");
  expect(everywhere(keyboard)).toEqual([3, 3, 3]);
  // Saving the restored settings must not count as an edit. Otherwise the 3 would be uploaded over
  // the 1 that the account still holds.
  profiles.saveActiveProfile();
  await sync();
  expect(brightnessOf(row(DEFAULT)?.payload)).toBe(1);

  keyboard.unplug();
  await expect.poll(() => state.connected).toBe(false);
  const again = await connect();
  // The settings that couldn't be written earlier are applied when the keyboard connects again,
  // without another edit in the account.
  expect(everywhere(again.keyboard)).toEqual([1, 1, 1]);
  await elsewhere.edit(DEFAULT, 2);
  expect(await sync()).toBe(true);
  expect(everywhere(again.keyboard)).toEqual([2, 2, 2]);
});

test.each(["before", "during"])(
  "newer settings from another computer don't replace an edit made %s a sync",
  async (when) => {
    const { state, profiles, connect, sync, elsewhere, row, during } = await openStudio();
    await connect();
    await sync();
    await elsewhere.edit(DEFAULT, 1);
    // Changes the page's settings without saving them, so the profile record still has the old
    // brightness. A sync that looked only at the record would see nothing to protect.
    const edit = () => {
      state.lighting = { ...state.lighting, brightness: 4 };
    };
    if (when === "right before") edit();
    else during("GET", edit);
    expect(await sync()).toBe(false);
    expect(state.lighting.brightness).toBe(4);
    profiles.saveActiveProfile();
    await expect.poll(() => brightnessOf(row(DEFAULT)?.payload)).toBe(4);
  },
);

test("newer settings from another computer don't replace an edit that is still being written", async () => {
  const { state, page, profiles, connect, sync, elsewhere, row, during } = await openStudio();
  await connect();
  await sync();
  await elsewhere.edit(DEFAULT, 1);
  state.lighting = { ...state.lighting, brightness: 4 };
  // A placeholder until the promise below hands over its resolve function, which happens at once,
  // because the executor runs synchronously.
  let answer = () => {};
  const answered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  // Occupies the keyboard's turn until answer is called, and saves the profile only afterwards.
  // Until then the edit exists in the page state but not in the record.
  const edit = page.keymap.inDeviceTurn(() => answered).then(() => profiles.saveActiveProfile());
  // When the keyboard has answered, the sync already has everything that it needs from the account.
  during("GET", () => setTimeout(answer, 100), { mentions: "payload" });
  // The timer in the hook isn't awaited, so the payload arrives immediately and the keyboard stays
  // busy for about 100 ms more. In that gap the sync knows the account's 1 and must not apply it
  // over the 4.
  await Promise.all([edit, sync()]);
  expect(state.lighting.brightness).toBe(4);
  await expect.poll(() => brightnessOf(row(DEFAULT)?.payload)).toBe(4);
});

test("a setting that only a newer version knows stays in the profile", async () => {
  const { connect, sync, elsewhere, settings, row, state, profiles } = await openStudio();
  await connect();
  await sync();
  // newSetting is a key that the page has no use for. It has to survive being taken over, edited
  // and uploaded, or an older page would erase what a newer one has saved.
  await elsewhere.change(DEFAULT, { payload: { ...settings(2), newSetting: 5 } });
  await sync();
  state.lighting.brightness = 4;
  profiles.saveActiveProfile();
  expect(await sync()).toBe(true);
  expect(row(DEFAULT)?.payload).toMatchObject({ newSetting: 5, lighting: { brightness: 4 } });
});

test("if the active profile is deleted elsewhere, the keyboard gets the next one", async () => {
  const { state, profiles, connect, sync, elsewhere, add, local } = await openStudio();
  const { memory } = await connect();
  add("work", 1);
  expect(await profiles.selectLocalProfile("work")).toBe(true);
  expect(await sync()).toBe(true);
  await elsewhere.delete("work");
  expect(await sync()).toBe(true);
  expect(local("work")).toBeUndefined();
  expect(state.activeProfileId).toBe(DEFAULT);
  // The keyboard held the 1 of the deleted profile. Reading 3 from its memory shows that the next
  // profile was really written, not merely selected.
  expect([brightnessOf(local(DEFAULT)?.data), memory().lighting.brightness]).toEqual([3, 3]);
});

test.each([
  ["the user signs out", ""],
  ["another user signs in", "ben@player.example"],
])("if %s, the Default profile stays as it was", async (_name, next) => {
  const { state, profiles, connect, sync, add, local, signIn, backend } = await openStudio();
  const { memory } = await connect();
  add("work", 1);
  await profiles.selectLocalProfile("work");
  expect(await sync()).toBe(true);
  const session = next ? await signIn(next) : null;
  // A null session is a sign-out. The profile "work" belongs to the account and leaves the page,
  // and the keyboard, which still has its brightness of 1, must not pass that on to the Default
  // profile.
  await profiles.handleProfileAuthSession(session);
  expect(local("work")).toBeUndefined();
  expect(state.activeProfileId).toBe(DEFAULT);
  expect([
    brightnessOf(local(DEFAULT)?.data),
    state.lighting.brightness,
    memory().lighting.brightness,
  ]).toEqual([3, 3, 3]);
  // Without a session the user id is undefined, which matches no row, so the list is empty. A new
  // user gets the Default profile uploaded, but not the earlier user's "work".
  const rows = backend.rows(TABLE).filter(({ user_id }) => user_id === session?.user.id);
  expect(rows.map((row) => row.client_profile_id)).toEqual(next ? [DEFAULT] : []);
});

test("a new computer uses the account's Default profile and doesn't fill it from its own keyboard", async () => {
  const { connect, sync, elsewhere, row, local } = await openStudio();
  await elsewhere.create(DEFAULT, 1, { name: "Default profile" });
  // The sync comes before the connection, so the account's settings are already here when the
  // keyboard appears with a brightness of its own. Reading that into the profile would replace the
  // 1.
  await sync();
  const { memory } = await connect();
  expect(brightnessOf(local(DEFAULT)?.data)).toBe(1);
  expect(memory().lighting.brightness).toBe(1);
  await sync();
  expect(brightnessOf(row(DEFAULT)?.payload)).toBe(1);
});

test.each([
  [
    "one with changes only to the view or the keyboard is replaced",
    { layer: "fn", pollRate: 4 },
    {},
    undefined,
  ],
  ["a changed one here stays as a copy", {}, { brightness: 4 }, 4],
])(
  "at the first sign-in, this computer gets the account's Default profile, and %s",
  async (_name, view, light, kept) => {
    const { connect, sync, elsewhere, row, state, profiles, backend, local } = await openStudio();
    await elsewhere.create(DEFAULT, 1, { name: "Default profile" });
    // The user is only set aside, so that the profile is created and saved as it would be before a
    // first sign-in. Putting the same user back later plays that sign-in.
    const { user } = state.auth;
    state.auth.user = null;
    const { keyboard } = await connect();
    Object.assign(state, view);
    Object.assign(state.lighting, light);
    // The record now contains the view or lighting change. Of these, only the lighting counts as
    // work worth keeping, so the layer and the poll rate alone don't lead to a copy.
    profiles.saveActiveProfile();
    keyboard.unplug();
    await expect.poll(() => state.connected).toBe(false);
    // A new page begins with this layer.
    state.layer = "default";
    const { memory } = await connect();
    state.auth.user = user;
    await sync();
    expect([row(DEFAULT)?.payload, local(DEFAULT)?.data].map(brightnessOf)).toEqual([1, 1]);
    expect(memory().lighting.brightness).toBe(1);
    // The first pass settles the Default profile, and by the end of the second a copy, if there is
    // one, has reached the account. Without a copy its brightness is undefined, which equals kept
    // in the first case.
    await sync();
    const copy = backend.rows(TABLE).find(({ name }) => name === "Default profile - Copy");
    expect(brightnessOf(copy?.payload ?? {})).toBe(kept);
    expect(state.profiles).toHaveLength(kept ? 2 : 1);
  },
);

test("a headset's settings give way to the account's if nobody has changed them, even after a reload", async () => {
  const { bench, page, profiles, state, elsewhere, sync } = await openStudio();
  const payload = { ovCorda: { features: { surround: true } } };
  const headset = { peripheral_type: "headset", model_key: HEADSET, payload };
  // The payload in headset replaces the one with brightness, so the 1 passed here goes unused.
  await elsewhere.create(`default:${HEADSET}`, 1, headset);
  await bench.plug(HEADSET);
  bench.choose(HEADSET);
  expect(await page.headset?.connect()).toBe(true);
  state.deviceLibrary.profileModelKey = HEADSET;
  profiles.ensureLayoutDefaultProfile();
  // Loading again reads the Default profile back from the storage, as a reload does. It has to be
  // recognizable there as untouched, or it would be kept against the account's settings.
  await profiles.loadStoredProfiles();
  await sync();
  expect(profiles.profilesForLayout()).toMatchObject([{ data: payload }]);
});

test("one user's Default profile never replaces another's, and its picture stays with its owner", async () => {
  const { sync, elsewhere, row, local, add, edit } = await openStudio();
  const other = `default:${OV61}`;
  await elsewhere.create(DEFAULT, 1, { name: "Default profile" });
  await sync();
  // Makes the local record look as if it had come from another account. The edit to 4 is then
  // newer than the account's 1, so only the owner can tell the page not to upload it.
  Object.assign(local(DEFAULT) ?? {}, { cloudOwnerId: "someone else" });
  edit(DEFAULT, 4);
  const own = add(other, 2, { cloudOwnerId: "someone else", avatarPath: "someone else/picture" });
  own.data.layout = OV61;
  // Runs passes until one reports that everything is in the account, because sorting out foreign
  // records may take more than one.
  await expect.poll(sync).toBe(true);
  expect(brightnessOf(row(DEFAULT)?.payload)).toBe(1);
  expect(brightnessOf(local(DEFAULT)?.data)).toBe(1);
  // The path belongs to the other user's pictures. The settings are uploaded for this user, but
  // without a reference to that picture.
  expect(row(other)).toMatchObject({ avatar_path: null });
});

test("an empty copy in the account doesn't reset a profile, and a picture from elsewhere is added", async () => {
  const { sync, elsewhere, row, local, add, userId } = await openStudio();
  add("emptied", 2);
  add("pictured", 2);
  await sync();
  // An empty payload has a newer revision than the local record, yet carries no settings. Taking
  // it over would lose the 2, so the page uploads its own settings again.
  await elsewhere.change("emptied", { payload: {} });
  await elsewhere.change("pictured", { avatar_path: `${userId}/picture` });
  expect(await sync()).toBe(true);
  expect(brightnessOf(local("emptied")?.data)).toBe(2);
  expect(brightnessOf(row("emptied")?.payload)).toBe(2);
  expect(local("pictured")).toMatchObject({ avatarPath: `${userId}/picture` });
});

test("a profile that is created while another one is uploaded isn't reported as failed, and is uploaded next", async () => {
  const { sync, add, during, logged, row, state } = await openStudio();
  add("first", 1);
  // The second profile appears when the first is already in the account but the page is still
  // waiting. It wasn't part of this pass, so the result is false while the list of failures stays
  // empty.
  during("POST", () => add("second", 2));
  expect(await sync()).toBe(false);
  expect([logged("Some profiles remain local"), state.auth.syncErrorProfileKeys.size]).toEqual(["", 0]);
  await expect.poll(() => row("second")).toBeDefined();
});

test.each([
  ["the later edit wins and the other one stays as a copy", "2099-01-01T00:00:00.000Z", 3, 2],
  ["the account's edit wins and this computer's stays as a copy", LONG_AGO, 2, 3],
])("if two computers edit a profile, %s", async (_name, updatedAt, winner, loser) => {
  // The edit elsewhere has brightness 2 and the one here 3. With a time in 2099 the 3 wins and the
  // 2 becomes the copy, and with a time in the past it is the other way round. Neither edit is
  // lost.
  const { sync, add, edit, elsewhere, row, local, backend, state } = await openStudio();
  add("work", 1);
  await sync();
  await elsewhere.edit("work", 2);
  edit("work", 3, updatedAt);
  await sync();
  expect([row("work")?.payload, local("work")?.data].map(brightnessOf)).toEqual([winner, winner]);
  // Waits until no sync runs and none is scheduled. If syncPromise is null, the expression gives
  // the timer, so null means that both have gone.
  await expect.poll(() => state.auth.syncPromise ?? state.auth.syncTimer).toBeNull();
  const kept = backend.rows(TABLE).filter(({ name }) => String(name).endsWith(" - Copy"));
  expect(kept.map(({ payload }) => brightnessOf(payload))).toEqual([loser]);
  expect(state.auth.syncErrorProfileKeys.size).toBe(0);
});

test.each([
  ["another computer's", "2099-01-01T00:00:00.000Z", 2],
  ["this computer's", LONG_AGO, 3],
])("a copy of %s settings stays here until the account has room for it", async (_name, updatedAt, loser) => {
  const { sync, add, edit, elsewhere, row, stored, state, dom, logged, requests, profiles } =
    await openStudio();
  // "work" and 19 others make 20 profiles, which fill the account. The copy made by the conflict
  // would be one more.
  const ids = ["work", ...Array.from({ length: 19 }, (_, index) => `other ${index}`)];
  for (const id of ids) add(id, 1);
  await sync();
  await elsewhere.edit("work", 2);
  edit("work", 3, updatedAt);
  // A copy that has no room is no failed sync. The pass succeeds, the copy is kept in the storage,
  // and the log and the profile manager tell the user about it.
  expect(await sync()).toBe(true);
  const copy = state.profiles.find(({ name }) => name === "work - Copy");
  const id = copy?.id ?? "";
  expect([brightnessOf(stored(id)?.data), row(id)]).toEqual([loser, undefined]);
  expect(logged("Profile limit reached")).toContain("work - Copy");
  await profiles.openProfileManager();
  expect(dom.profileManagerList.querySelectorAll('[title*="Delete another profile"]')).toHaveLength(1);
  await expect.poll(() => state.auth.syncPromise ?? state.auth.syncTimer).toBeNull();
  requests();
  expect(await sync()).toBe(true);
  // The list of rows already shows that the account is full, so the page neither tries to upload
  // the copy nor schedules another attempt.
  expect(requests()).toEqual(["GET"]);

  // A deletion on the other computer frees one place. The waiting copy then has to be uploaded
  // without any action by the user.
  await elsewhere.delete("other 0");
  await sync();
  await expect.poll(() => brightnessOf(row(id)?.payload ?? {})).toBe(loser);
});

type Studio = Awaited<ReturnType<typeof openStudio>>;

// Each case changes the name on one side and the settings on the other, or the settings here and
// just the view there. Both sides are compared with the last synced state, so such changes fit
// together. The local edits are dated in the past, so letting the newer side win as a whole would
// lose them.
test.each<[string, string, (studio: Studio) => unknown, (studio: Studio) => unknown, object]>([
  [
    "a new name here",
    "new settings there",
    ({ local }) => Object.assign(local("work") ?? {}, { name: "Aim", updatedAt: LONG_AGO }),
    ({ elsewhere }) => elsewhere.edit("work", 2),
    { name: "Aim", payload: { lighting: { brightness: 2 } } },
  ],
  [
    "new settings here",
    "a new name there",
    ({ edit }) => edit("work", 2, LONG_AGO),
    ({ elsewhere }) => elsewhere.change("work", { name: "Aim" }),
    { name: "Aim", payload: { lighting: { brightness: 2 } } },
  ],
  [
    "new settings here",
    "another view there",
    ({ edit }) => edit("work", 2, LONG_AGO),
    ({ elsewhere, settings }) => elsewhere.change("work", { payload: { ...settings(1), layer: "fn" } }),
    { name: "work", payload: { lighting: { brightness: 2 } } },
  ],
])("%s and %s are merged", async (_here, _there, here, there, merged) => {
  const studio = await openStudio();
  const { add, sync, backend, state } = studio;
  add("work", 1);
  await sync();
  // Both changes are made before the next sync, so they start from the same synced profile with
  // brightness 1. That common state is what makes a merge possible.
  await there(studio);
  here(studio);
  await sync();
  await expect.poll(() => state.auth.syncPromise ?? state.auth.syncTimer).toBeNull();
  // Matching a list also compares its length, so a single expected row proves that the merge left
  // no copy in the account.
  expect(backend.rows(TABLE)).toMatchObject([merged]);
  expect(state.profiles.map(({ name }) => name)).toContain(backend.rows(TABLE)[0]?.name);
});

test("settings that an upload replaces are copied first, because its answer may get lost", async () => {
  const { sync, add, edit, elsewhere, backend, loseAnswer } = await openStudio();
  add("work", 1);
  await sync();
  await elsewhere.edit("work", 2);
  edit("work", 3, "2099-01-01T00:00:00.000Z");
  loseAnswer("PATCH");
  const inAccount = () => backend.rows(TABLE).map(({ payload }) => brightnessOf(payload));
  expect(await sync()).toBe(false);
  // The account has 3 in "work" and 2 in the copy, although the PATCH seemed to fail. The copy
  // must therefore have been uploaded first. In the opposite order the 2 would exist nowhere once
  // the answer was lost.
  expect(inAccount()).toEqual([3, 2]);
  expect(await sync()).toBe(true);
  // Repeating the sync recognizes the earlier upload and the copy. A third row here would mean
  // that the same conflict had been handled twice.
  expect(inAccount()).toEqual([3, 2]);
});

test.each([
  ["2099-01-01T00:00:00.000Z", 3, 2],
  [LONG_AGO, 2, 3],
])(
  "two computers edit a profile after the answer to its first upload got lost (%s)",
  async (updatedAt, winner, loser) => {
    const { sync, add, edit, elsewhere, backend, loseAnswer } = await openStudio();
    add("work", 1);
    loseAnswer("POST");
    // The account has the profile now, but the page never learned its revision. It has to find out
    // from the content which settings both sides began with.
    expect(await sync()).toBe(false);
    await elsewhere.edit("work", 2);
    edit("work", 3, updatedAt);
    await sync();
    await expect
      .poll(() => backend.rows(TABLE).map(({ payload }) => brightnessOf(payload)))
      .toEqual([winner, loser]);
  },
);

// The account already has "work - Copy" when the first conflict happens, so that copy becomes
// "work - Copy 2" and the next one "work - Copy 3". The local "Profile 2" meets a row of that name
// and becomes "Profile 3".
test("copies and profiles from several computers have distinct names", async () => {
  const { sync, add, edit, elsewhere, backend } = await openStudio();
  add("work", 1);
  await sync();
  for (const [id, name] of [
    ["copied-there", "work - Copy"],
    ["created-there", "Profile 2"],
  ] as const) {
    await elsewhere.create(id, 5, { name });
  }
  add("created-here", 4, { name: "Profile 2" });
  for (const brightness of [2, 3]) {
    await elsewhere.edit("work", brightness);
    // In the two rounds the account gets 2 and 3 while this computer has 4 and 5. The old time
    // makes this computer lose both times, so each round produces one copy.
    edit("work", brightness + 2, LONG_AGO);
    await sync();
  }
  await sync();
  expect(backend.rows(TABLE).map(({ name }) => name)).toEqual(
    expect.arrayContaining(["work - Copy", "work - Copy 2", "work - Copy 3", "Profile 2", "Profile 3"]),
  );
});

test("an edit that is undone before its upload isn't uploaded, and doesn't restore a deleted profile", async () => {
  const { sync, add, edit, elsewhere, during, row, local, requests } = await openStudio();
  for (const id of ["first", "undone", "undone-and-deleted"]) add(id, 1);
  await sync();
  await elsewhere.delete("undone-and-deleted");
  for (const id of ["first", "undone", "undone-and-deleted"]) edit(id, 2);
  requests();
  // The hook runs during the upload of "first", when the other two are still waiting in the same
  // pass. Their settings have to be compared again just before their own upload, not only when the
  // pass begins.
  during("PATCH", () => {
    for (const id of ["undone", "undone-and-deleted"]) edit(id, 1);
  });
  expect(await sync()).toBe(true);
  expect(requests()).toEqual(["GET", "PATCH payload"]);
  // Revision 1 shows that the row wasn't written again, not even with equal content.
  expect(row("undone")).toMatchObject({ revision: 1 });
  expect(row("undone-and-deleted")?.deleted_at).not.toBeNull();
  expect(local("undone-and-deleted")).toBeUndefined();
});

test("nothing more is uploaded after the user has signed out", async () => {
  const { sync, add, backend, during, state } = await openStudio();
  add("first", 1);
  add("second", 1);
  // The first row is already stored when the user goes. The pass has to check the user again
  // before the next upload, or "second" would follow.
  during("POST", () => {
    state.auth.user = null;
  });
  expect(await sync()).toBe(false);
  expect(backend.rows(TABLE)).toHaveLength(1);
});

test("if another user signs in in another tab, neither sees the other's profiles", async () => {
  const { sync, add, edit, signIn, client, settings, state, local, stored, requests } = await openStudio();
  add("mine", 1);
  await sync();
  edit("mine", 2);
  // From here on the shared client acts for the other user, while the page still believes in the
  // first. The rows below are inserted with that session.
  const other = (await signIn("ben@player.example"))?.user.id;
  for (const id of ["theirs", DEFAULT]) {
    // One row has an id that this page doesn't know, and the other has the id of its own Default
    // profile. The second would be mistaken for a newer state of the same profile if only the ids
    // were compared.
    await client.from(TABLE).insert({
      user_id: other,
      client_profile_id: id,
      peripheral_type: "keyboard",
      model_key: OV75,
      name: "Theirs",
      payload: JSON.parse(JSON.stringify(settings(4))),
    });
  }
  requests();
  // This page hasn't been notified yet.
  expect(await sync()).toBe(false);
  // The pass ends after its first request. The unsent edit of "mine" isn't uploaded, because it
  // would land in the other user's account.
  expect(requests()).toEqual(["GET"]);
  expect(local("theirs") ?? stored("theirs")).toBeUndefined();
  expect(brightnessOf(local(DEFAULT)?.data)).not.toBe(4);
  expect(state.auth.syncErrorProfileKeys.size).toBe(0);
});

test.each([
  ["on the same page", false],
  ["on a new page", true],
])(
  "an edit made %s after an upload whose answer got lost is kept, even if the clock is slow",
  async (_, isClosed) => {
    const studio = await openStudio();
    const { sync, add, edit, backend, row, loseAnswer } = studio;
    add("work", 1);
    await sync();
    edit("work", 2);
    loseAnswer("PATCH");
    expect(await sync()).toBe(false);
    expect(brightnessOf(row("work")?.payload)).toBe(2);
    // A studio with the same backend reads the same storage, so it stands for a page opened after
    // the first was closed. What it knows about the lost upload can only come from there.
    const next = isClosed ? await openStudio(backend) : studio;
    // The page still has the old revision, and the row has a newer one with 2. It must recognize
    // that 2 as its own upload. Taken for a foreign edit, it would win, since this edit has the
    // older time.
    next.edit("work", 3, LONG_AGO);
    expect(await next.sync()).toBe(true);
    expect([brightnessOf(next.local("work")?.data), brightnessOf(row("work")?.payload)]).toEqual([3, 3]);
  },
);

test("an edit that another window has uploaded doesn't replace a later one", async () => {
  const { sync, add, edit, elsewhere, row, local, inOtherWindow, saveInOtherWindow } = await openStudio();
  add("work", 1);
  await sync();
  edit("work", 2, LONG_AGO);
  await elsewhere.edit("work", 2);
  // The copy is taken while this page still has 2, so it describes a window that has uploaded
  // exactly that edit. Taken after the next line, it would contain the 3.
  const other = inOtherWindow("work");
  // One second after the edit that the other window knows, but still far before the row's own
  // time. The comparison has to be made between the two edits, not with the time of the upload.
  edit("work", 3, "2000-01-01T00:00:01.000Z");
  saveInOtherWindow(other);
  expect(await sync()).toBe(true);
  expect([brightnessOf(local("work")?.data), brightnessOf(row("work")?.payload)]).toEqual([3, 3]);
});

test("if another window has loaded the account's Default profile, it still replaces this window's", async () => {
  const { sync, add, elsewhere, row, inOtherWindow, saveInOtherWindow, state } = await openStudio();
  // The list is emptied so that the only Default profile is one without an owner, as it is before
  // a sign-in.
  state.profiles = [];
  add(DEFAULT, 4, { name: "Default profile", ownerId: undefined });
  await elsewhere.create(DEFAULT, 1, { name: "Default profile" });
  saveInOtherWindow({ ...inOtherWindow(DEFAULT), data: row(DEFAULT)?.payload, updatedAt: LONG_AGO });
  await sync();
  expect(brightnessOf(row(DEFAULT)?.payload)).toBe(1);
  // The account's 1 takes the place of the Default profile, and the 4 made here stays behind it as
  // a separate profile. The other window's cloud fields must not make the page believe that its 4
  // is already synced.
  expect(state.profiles.map(({ data }) => brightnessOf(data))).toEqual([1, 4]);
});

test("new settings from elsewhere reach every window, even if the clock is fast", async () => {
  const first = await openStudio();
  const { add, sync, elsewhere, row, local, noticeOtherWindow } = first;
  // The local time lies far ahead of the server's, so a later change from elsewhere looks older.
  // The revision has to decide, both in the window that syncs and in the one that only reads the
  // storage.
  add("work", 1, { updatedAt: "2099-01-01T00:00:00.000Z" });
  await sync();
  const second = await openStudio(first.backend);
  await elsewhere.edit("work", 2);
  expect(await second.sync()).toBe(true);
  noticeOtherWindow();
  await sync();
  expect([row("work")?.payload, local("work")?.data].map(brightnessOf)).toEqual([2, 2]);
});

test("a profile that was chosen in another window stays chosen, and this one's keyboard gets it too", async () => {
  const first = await openStudio();
  first.add("work", 1);
  await first.sync();
  const second = await openStudio(first.backend);
  expect(await first.profiles.selectLocalProfile("work")).toBe(true);
  second.noticeOtherWindow();
  await second.sync();
  // The second window has synced and saved since the choice was made. Its own earlier selection
  // must not have been written over the one in the storage.
  expect(JSON.parse(localStorage.getItem(STORE) ?? "")).toMatchObject({
    activeProfileId: "work",
    activeProfileIds: { [OV75]: "work" },
  });
  // A sync may end while the keyboard is being opened.
  const saves = setInterval(() => second.profiles.persistProfiles({ syncCloud: false }), 1);
  const { memory } = await second.connect();
  clearInterval(saves);
  expect([second.state.activeProfileId, memory().lighting.brightness]).toEqual(["work", 1]);
});

test("a profile that was chosen in another window doesn't replace the one on this window's keyboard", async () => {
  const first = await openStudio();
  await first.connect();
  first.add("work", 1);
  await first.sync();
  const second = await openStudio(first.backend);
  await second.profiles.selectLocalProfile("work");
  // This window has a keyboard with the Default profile on it. It learns of the other choice but
  // keeps its own, because switching only the selection would direct later edits to a profile that
  // isn't on the keyboard.
  first.noticeOtherWindow();
  first.edit(DEFAULT, 4);
  first.profiles.persistProfiles();
  expect(JSON.parse(localStorage.getItem(STORE) ?? "")).toMatchObject({ activeProfileId: DEFAULT });
});

test("after a sign-out, no window keeps the profiles that are in the account", async () => {
  const { add, sync, state, noticeOtherWindow } = await openStudio();
  add("synced", 2);
  await sync();
  add("unsent", 3);
  state.auth.user = null;
  // An empty list is what a signed-out window leaves behind. "synced" can go, since the account
  // has it, but "unsent" exists only here and has to survive the merge.
  localStorage.setItem(STORE, JSON.stringify({ profiles: [] }));
  noticeOtherWindow();
  expect(state.profiles.map(({ id }) => id)).toEqual([DEFAULT, "unsent"]);
});

test("a profile that was chosen instead of a deleted one stays chosen in every window", async () => {
  const first = await openStudio();
  first.add("work", 1);
  first.add("game", 2);
  await first.sync();
  const second = await openStudio(first.backend);
  await second.profiles.selectLocalProfile("work");
  await second.sync();
  first.noticeOtherWindow();
  // "game" is chosen before "work" is deleted. The second window still uses "work", and when that
  // disappears it has to follow the stored choice instead of falling back to the Default profile.
  expect(await first.profiles.selectLocalProfile("game")).toBe(true);
  await first.remove("work");
  second.noticeOtherWindow();
  await second.sync();
  expect(second.state.activeProfileId).toBe("game");
});

// An unsent edit revives a profile that another computer has deleted, but not one that was deleted
// in a window of this computer. Here the user's confirmed deletion counts for every window.
test("a profile stays deleted, even if another window uses it and hasn't uploaded its last edit", async () => {
  const first = await openStudio();
  first.add("work", 1);
  await first.sync();
  const second = await openStudio(first.backend);
  await second.profiles.selectLocalProfile("work");
  await second.sync();
  second.state.lighting.brightness = 4;
  second.profiles.saveActiveProfile();
  first.noticeOtherWindow();
  expect(await first.remove("work")).toBe(true);
  second.noticeOtherWindow();
  // The removal may need the sync that follows the notice, so the test waits for it. The row is
  // checked afterwards to show that the pending edit didn't bring it back.
  await expect.poll(() => second.local("work")).toBeUndefined();
  expect(first.row("work")?.deleted_at).not.toBeNull();
});

test("if another window gets newer settings during a sync, older ones don't replace them", async () => {
  const { sync, add, elsewhere, row, local, during, inOtherWindow, saveInOtherWindow } = await openStudio();
  add("work", 1);
  await sync();
  await elsewhere.edit("work", 2);
  const replace = async () => {
    await elsewhere.edit("work", 3);
    const updatedAt = new Date().toISOString();
    saveInOtherWindow({ ...inOtherWindow("work"), data: row("work")?.payload, updatedAt });
  };
  // The server has already answered with the 2 when the task puts 3 into the account and the
  // storage. The pass continues with an outdated answer and must compare it with the record as it
  // is now.
  during("GET", replace, { mentions: "payload" });
  await sync();
  expect(brightnessOf(local("work")?.data)).toBe(3);
  await expect.poll(sync).toBe(true);
  expect([row("work")?.payload, local("work")?.data].map(brightnessOf)).toEqual([3, 3]);
});

test("an invalid answer doesn't change any profile", async () => {
  const { sync, add, elsewhere, backend, local, row, logged, state } = await openStudio();
  add("work", 1);
  await sync();
  // These are JSON that isn't a list, a page of HTML as a public network may send it, and an empty
  // body. The responses have the status 200, so the status alone doesn't reveal them. Taken for an
  // empty account, they could cause uploads or removals.
  for (const answer of ["null", '{"rows":[]}', "<html>Sign in to this network</html>", ""]) {
    backend.next(
      () => true,
      async () => new Response(answer),
    );
    expect(await sync()).toBe(false);
    expect(logged("Cloud profile sync paused")).not.toContain("undefined");
  }
  // The row itself is valid, but its payload is a text instead of settings. The page keeps its 1
  // and repairs the row with it.
  await elsewhere.change("work", { payload: "none" });
  // This id lacks the model key that the Default profile's id has. It must not lead to a second
  // Default profile.
  await elsewhere.create("default", 4);
  await sync();
  await sync();
  expect(brightnessOf(local("work")?.data)).toBe(1);
  expect(brightnessOf(row("work")?.payload)).toBe(1);
  expect(state.profiles.filter(({ id }) => id === DEFAULT)).toHaveLength(1);
});

test("if a profile can't be uploaded, the log names it, and the others are still uploaded", async () => {
  const { sync, add, row, logged, state } = await openStudio();
  const large = add("large", 1);
  // Each of these letters takes two bytes in UTF-8, so the text has 131,072 characters but 262,144
  // bytes. A limit checked by the number of characters would see only half of its size.
  large.data.macros = "ä".repeat(131_072);
  // Added after the large one, so the pass has to go on after the failure to reach it.
  add("small", 1);
  expect(await sync()).toBe(false);
  expect(row("small")).toBeDefined();
  expect(logged("Some profiles remain local")).toBe(
    "1 profile could not be verified: large is too large to sync to the cloud.",
  );
  expect(state.auth.syncErrorProfileKeys.size).toBe(1);
});

test("a connecting device gets newer settings from elsewhere, even if the clock was set back", async () => {
  const { page, sync, add, elsewhere, local } = await openStudio();
  add("work", 1);
  await sync();
  // Only the date changes, and timers keep running. The last sync now seems to lie an hour in the
  // future, so the time since then is negative, and a check for a recent sync must not skip the
  // request because of that.
  vi.setSystemTime(Date.now() - 3_600_000);
  await elsewhere.edit("work", 2);
  await page.workspaces.refreshCloudProfilesBeforeDeviceApply();
  expect(brightnessOf(local("work")?.data)).toBe(2);
});

test("if the server doesn't answer, a connecting device doesn't wait for long", async () => {
  const { sync, backend, logged, page } = await openStudio();
  // Switched on after the page has opened, so that opening it runs on real time. From here the
  // waiting costs no real time.
  vi.useFakeTimers();
  backend.next(
    () => true,
    () => new Promise(() => {}),
  );
  // Not awaited, because its request never gets an answer. The connecting device therefore meets a
  // sync that is already running and stuck.
  const pass = sync();
  const asked = Date.now();
  expect(await passing(page.workspaces.refreshCloudProfilesBeforeDeviceApply())).toBe(false);
  // The date is faked along with the timers, so this measures simulated time. The device gives up
  // in less than five seconds, while the sync itself may wait longer before it reports the
  // failure.
  expect(Date.now() - asked).toBeLessThan(5000);
  expect(await passing(pass)).toBe(false);
  expect(logged("Cloud profile sync paused")).toBe("The account server didn't answer. Try again later.");
});

test("a profile is deleted everywhere, or stays as it is everywhere", async () => {
  const { sync, add, row, local, remove, backend, edit, during, requests } = await openStudio();
  for (const id of ["goes", "stays"]) add(id, 1);
  await sync();
  requests();
  // A sync during the deletion would bring the profile back.
  during("PATCH", async () => expect(await sync()).toBe(false));
  expect(await remove("goes")).toBe(true);
  // The sync started inside the hook sent nothing, so the deletion is the only request.
  expect(requests()).toEqual(["PATCH"]);
  // The settings are erased from the account, but the row stays with revision 2 as a sign for
  // other computers.
  expect(row("goes")).toMatchObject({ payload: {}, revision: 2 });
  expect(local("goes")).toBeUndefined();

  edit("stays", 2);
  backend.next(
    ({ method }) => method === "PATCH",
    () => Promise.reject(new TypeError("The network is gone.")),
  );
  expect(await remove("stays")).toBe(false);
  // The failed deletion must not swallow the unsent edit. The profile stays in use, and its 2 is
  // uploaded without another call of sync.
  await expect.poll(() => brightnessOf(row("stays")?.payload)).toBe(2);
  expect(local("stays")).toBeDefined();
});
