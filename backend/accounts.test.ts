/*
 * Runs one set of account, profile, device and picture tests against two backends, a Service with
 * a real database and a simulated Backend, so that both have to give the same rows, error codes
 * and messages. A test opens computers by email through the `open` function of its table row, then
 * uses the renderer's cloud calls or goes straight to the tables, pictures and functions with the
 * Supabase client. Both backends live for the whole file and keep their data, so accounts are kept
 * apart by address; only the stranger's appears in two tests. The last two tests need direct SQL
 * and therefore use the Service alone.
 */
import type { SupabaseClient } from "@supabase/supabase-js";
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import type { ProfileRecord } from "../renderer/core/state/profiles";
import { createCloudCalls } from "../renderer/features/profiles/cloud/calls";
import { Backend } from "../simulator/backend/backend";
import { openComputer } from "../simulator/backend/test/computer";
import { Service } from "./test/service";

/**
 * One signed-in session. The Service gives an empty `userId` when a computer is opened without an
 * email, so code that needs a valid id for such a visitor has to borrow one.
 */
interface Computer {
  client: SupabaseClient;
  userId: string;
}

// The client expects a WebSocket, which Node.js 20 doesn't have. Nothing here uses it.
vi.stubGlobal("WebSocket", EventTarget);

const calls = createCloudCalls();

const MODEL = "VE75VIRADU";
/**
 * The cast covers the record's fields that these tests leave out. An argument replaces the default
 * `data` as a whole and is spread last, so { pollRate: 4 } keeps layout and version and only
 * changes the rate.
 */
const profileOf = (id: string, data: object = { pollRate: 8 }) =>
  ({ id, name: "Work, play", data: { layout: MODEL, version: 2, ...data } }) as unknown as ProfileRecord;

/**
 * Builds a row by hand for tests that go around the cloud calls. `more` comes last, so it can
 * replace a column such as model_key or add one that users may not write, such as revision.
 */
const rowOf = (user_id: string, id = "profile-1", more: object = {}) => ({
  user_id,
  client_profile_id: id,
  peripheral_type: "keyboard",
  model_key: MODEL,
  name: "Work",
  schema_version: 2,
  payload: { pollRate: 8 },
  ...more,
});

let service: Service;
// One database serves the whole file. Deploying also replaces the global fetch and Deno, which the
// function's module needs as soon as it is imported.
beforeAll(async () => {
  service = await Service.open();
  await service.deploy("delete-account");
});
// If opening failed, there is nothing to close, and the `?.` keeps a second error from hiding the
// first.
afterAll(() => service?.close());

const simulated = new Backend();

// The table is built before beforeAll has run, while `service` is still unset. It is read inside
// the arrow functions for that reason: they run only once a test calls `open`.
describe.each<[string, (email?: string) => Promise<Computer>]>([
  ["the hosted backend", (email) => service.openComputer(email)],
  ["the simulated one", (email) => openComputer(simulated, email)],
])("%s", (_, open) => {
  // The default of 0 is for a profile that has no row yet. Once a row exists, a write with 0
  // returns null.
  const write = (computer: Computer, profile: ProfileRecord, expectedRevision = 0) =>
    calls.writeCloudProfile(profile, computer.userId, { expectedRevision, client: computer.client });

  // Follows one profile through its revisions: 1 when created, still 1 after equal content, 2
  // after a new poll rate, 3 when deleted and 4 when written again. Both computers belong to the
  // same user.
  test("the revision counts changes of the content, and the first of two computers wins", async () => {
    // The comma would split this id in two if it were sent without quotes in a comma-separated
    // filter.
    const id = "profile-1, its copy";
    const one = await open("revisions@player.example");
    const other = await open("revisions@player.example");
    const created = await write(one, profileOf(id));
    expect(created).toMatchObject({
      revision: 1,
      name: "Work, play",
      payload: { pollRate: 8 },
      deleted_at: null,
    });
    // This computer still expects no row, but the row is at revision 1. A lost race gives null,
    // not an exception.
    expect(await write(other, profileOf(id))).toBeNull();

    expect(await write(one, profileOf(id), 1)).toMatchObject({
      revision: 1,
      updated_at: created?.updated_at,
    });
    // Noting that a profile was applied must not count as a change: the next write still expects
    // revision 1 and succeeds.
    await calls.noteCloudProfileApplied(profileOf(id), one.userId, one.client);
    const changed = await write(one, profileOf(id, { pollRate: 4 }), 1);
    expect(changed?.revision).toBe(2);
    // Equal times are fine, because Date.parse keeps milliseconds and two writes can fall into the
    // same one.
    expect(Date.parse(changed?.updated_at ?? "")).toBeGreaterThanOrEqual(
      Date.parse(created?.updated_at ?? ""),
    );
    // The row is at 2 by now, so a change based on 1 would overwrite the first computer's work and
    // is turned down.
    expect(await write(other, profileOf(id, { pollRate: 2 }), 1)).toBeNull();

    await calls.markCloudProfileDeleted(profileOf(id), one.userId, one.client);
    const listing = await calls.fetchCloudProfileMetadata(other.client);
    // The row outlives its deletion and its revision rises, which is how the other computer can
    // learn that the profile is gone.
    expect(listing).toMatchObject([{ client_profile_id: id, revision: 3, deleted_at: expect.any(String) }]);
    expect(await calls.fetchCloudProfilePayloads(listing, other.client)).toEqual(new Map());
    // Reads the table directly to show that the content is really erased, and not just left out by
    // the call before.
    expect((await other.client.from("device_profiles").select("payload")).data).toEqual([{ payload: {} }]);
    // A write that knows the revision of the deletion brings the profile back under the same id
    // and goes on counting from 3.
    expect(await write(other, profileOf(id, { pollRate: 2 }), 3)).toMatchObject({
      revision: 4,
      payload: { pollRate: 2 },
      deleted_at: null,
    });
  });

  test("a payload may have 262144 bytes, counted like in the studio", async () => {
    const computer = await open("bytes@player.example");
    // The sample holds what makes byte counts differ: "é" takes two bytes in UTF-8, and PostgreSQL
    // prints jsonb with spaces after commas and colons where JSON.stringify has none. The same
    // signs inside a string must still count.
    const { payload } = rowOf("", "", { payload: { keys: [1, 2, { text: "é, : " }], text: "" } });
    // The sample takes 42 bytes with an empty text, which leaves 262102. Each "x" then adds
    // exactly one byte.
    const room = 262_144 - new TextEncoder().encode(JSON.stringify(payload)).length;
    const insert = (id: string, length: number) =>
      computer.client
        .from("device_profiles")
        .insert(rowOf(computer.userId, id, { payload: { ...payload, text: "x".repeat(length) } }));
    expect((await insert("fits", room)).error).toBeNull();
    // PostgreSQL uses 23514 for a failed check constraint. A single byte too many is enough.
    expect((await insert("too-long", room + 1)).error?.code).toBe("23514");
  });

  test("a device can have 20 profiles and an account 200; deleted ones don't count", async () => {
    const { client, userId } = await open("limits@player.example");
    const table = () => client.from("device_profiles");
    const insert = (model_key: string, id: string) => table().insert(rowOf(userId, id, { model_key }));
    // Sends all rows in one statement, so the limits are also tried with rows that arrive
    // together.
    const fill = (model_key: string, count: number) =>
      table().insert(
        Array.from({ length: count }, (_, index) => rowOf(userId, `profile-${index}`, { model_key })),
      );
    // Matches the model as well as the id, because `fill` gives every model the same ids.
    const remove = (model_key: string, id: string) =>
      table().update({ deleted_at: new Date().toISOString() }).match({ model_key, client_profile_id: id });

    expect((await fill("MODEL-0", 20)).error).toBeNull();
    expect((await insert("MODEL-0", "new")).error?.message).toBe("A device can have 20 profiles.");
    await remove("MODEL-0", "profile-0");
    expect((await insert("MODEL-0", "new")).error).toBeNull();
    // Bringing a profile back has to count like adding one: 19 old profiles and the new one
    // already make 20. Only MODEL-0 has rows at this point, so the id alone finds the right one.
    // The request is sent when it is awaited.
    const revive = table().update({ deleted_at: null, payload: {} }).eq("client_profile_id", "profile-0");
    expect((await revive).error?.message).toBe("A device can have 20 profiles.");

    // Nine more models with 20 profiles each bring the account from 20 to 200.
    for (let model = 1; model < 10; model += 1) expect((await fill(`MODEL-${model}`, 20)).error).toBeNull();
    const ids = async () =>
      (await calls.fetchCloudProfileMetadata(client)).map((row) => row.client_profile_id);
    // 201 profiles have been inserted by now and one of them was deleted.
    expect(await ids()).toHaveLength(200);
    expect((await insert("MODEL-10", "new")).error?.message).toBe("An account can hold 200 profiles.");
    // Room on any device will do, since this limit counts the whole account.
    await remove("MODEL-1", "profile-1");
    expect((await insert("MODEL-10", "new")).error).toBeNull();
    expect(await ids()).toHaveLength(200);
  });

  test("users can't access other users' rows or change columns that only the server writes", async () => {
    const owner = await open("owner@player.example");
    const stranger = await open("stranger@player.example");
    const visitor = await open();
    await write(owner, profileOf("profile-1"));
    const device = { peripheral_type: "keyboard", model_key: MODEL, display_name: "Mine" };
    const saved = [
      await owner.client.from("user_peripherals").insert({ ...device, user_id: owner.userId }),
      await owner.client
        .from("user_settings")
        .insert({ user_id: owner.userId, settings: { keyboardView: "2d" } }),
    ];
    expect(saved.map(({ error }) => error)).toEqual([null, null]);
    const tables = ["device_profiles", "user_peripherals", "user_settings"];
    const rowsOf = async ({ client }: Computer) =>
      (await Promise.all(tables.map((table) => client.from(table).select()))).map(({ data }) => data ?? []);
    // Kept for the comparison at the end, after both others have tried to change these rows.
    const before = await rowsOf(owner);
    expect(before.map((rows) => rows.length)).toEqual([1, 1, 1]);

    // With a profile and settings of its own, the stranger has rows that the updates below can
    // match, so a refusal can't be confused with finding nothing.
    await write(stranger, profileOf("profile-1"));
    await stranger.client.from("user_settings").insert({ user_id: stranger.userId, settings: {} });
    for (const { client, userId } of [stranger, visitor]) {
      // Each request must fail with 42501, PostgreSQL's code for missing rights: rows in the
      // owner's name, rows handed over to the owner, and values for revision or updated_at. The
      // visitor has no id, so its row with a revision borrows the owner's.
      const refused = [
        client.from("device_profiles").insert(rowOf(owner.userId, "profile-2")),
        client.from("device_profiles").update({ user_id: owner.userId }).eq("client_profile_id", "profile-1"),
        client.from("user_settings").update({ user_id: owner.userId }).eq("user_id", stranger.userId),
        client.from("device_profiles").insert(rowOf(userId || owner.userId, "profile-3", { revision: 7 })),
        client.from("device_profiles").update({ revision: 7 }).eq("client_profile_id", "profile-1"),
        client
          .from("device_profiles")
          .update({ updated_at: "2020-01-01" })
          .eq("client_profile_id", "profile-1"),
        client
          .from("user_peripherals")
          .upsert({ ...device, user_id: owner.userId }, { onConflict: "user_id,peripheral_type,model_key" }),
        client
          .from("user_settings")
          .upsert({ user_id: owner.userId, settings: {} }, { onConflict: "user_id" }),
      ];
      expect((await Promise.all(refused)).map(({ error }) => error?.code)).toEqual(
        refused.map(() => "42501"),
      );
      // These find no rows.
      await client.from("device_profiles").update({ name: "Taken" }).eq("user_id", owner.userId);
      await client.from("user_settings").update({ settings: {} }).eq("user_id", owner.userId);
    }
    // An update that finds no rows reports no error, so this comparison is what shows that nothing
    // of the owner's has changed.
    expect(await rowsOf(owner)).toEqual(before);
    // The refused inserts left nothing behind: no second profile, and no device.
    expect((await rowsOf(stranger)).map((rows) => rows.length)).toEqual([1, 0, 1]);
    expect((await rowsOf(visitor)).flat()).toEqual([]);
  });

  test("devices are stored once, and settings are replaced", async () => {
    const { client, userId } = await open("devices@player.example");
    // User, type and model together identify a device, so connecting it again updates its row.
    // first_connected_at isn't sent, which leaves the stored value as it was.
    const connect = (display_name: string, last_connected_at: string) =>
      client
        .from("user_peripherals")
        .upsert(
          { user_id: userId, peripheral_type: "mouse", model_key: "OVR100", display_name, last_connected_at },
          { onConflict: "user_id,peripheral_type,model_key" },
        );
    const devices = async () =>
      (await client.from("user_peripherals").select("display_name, first_connected_at, last_connected_at"))
        .data;
    expect((await connect("Mouse", "2030-01-01T00:00:00Z")).error).toBeNull();
    const [first] = (await devices()) ?? [];
    expect((await connect("My mouse", "2030-01-02T00:00:00Z")).error).toBeNull();
    expect(await devices()).toEqual([
      {
        display_name: "My mouse",
        first_connected_at: first?.first_connected_at,
        last_connected_at: expect.stringContaining("2030-01-02"),
      },
    ]);

    // maybeSingle gives null instead of an error while the user has no settings yet.
    const settings = () => client.from("user_settings").select("settings").maybeSingle();
    expect(await settings()).toMatchObject({ data: null, error: null });
    // The first pass inserts the row, and the second meets it and updates it.
    for (const keyboardView of ["2d", "3d"]) {
      const row = { user_id: userId, schema_version: 1, settings: { keyboardView } };
      const { error } = await client.from("user_settings").upsert(row, { onConflict: "user_id" });
      expect(error).toBeNull();
    }
    expect((await settings()).data).toEqual({ settings: { keyboardView: "3d" } });
  });

  test("an account can have 100 devices and 201 pictures", async () => {
    const { client, userId } = await open("much@player.example");
    // Model keys start at MODEL-0 in every call. The one device beyond the limit therefore needs
    // another type, or it would clash with a stored mouse instead of reaching the limit.
    const devices = (count: number, type = "mouse") =>
      client.from("user_peripherals").insert(
        Array.from({ length: count }, (_, index) => ({
          user_id: userId,
          peripheral_type: type,
          model_key: `MODEL-${index}`,
          display_name: "Mouse",
        })),
      );
    // The statement fails as a whole. If even one of the 101 rows stayed, the next 100 wouldn't
    // fit.
    expect((await devices(101)).error?.message).toBe("An account can hold 100 devices.");
    expect((await devices(100)).error).toBeNull();
    expect((await devices(1, "keyboard")).error?.message).toBe("An account can hold 100 devices.");

    const upload = async (model: string, id: string) => {
      const path = `${userId}/keyboard/${model}/${id}/avatar`;
      const picture = new Blob(["picture"], { type: "image/png" });
      return !(await client.storage.from("profile-avatars").upload(path, picture, { upsert: true })).error;
    };
    // Pictures stay when their profiles are deleted to make room for others.
    for (let model = 0; model < 11; model += 1) {
      const model_key = `MODEL-${model}`;
      const ids = Array.from({ length: 20 }, (_, index) => `profile-${index}`);
      await client.from("device_profiles").insert(ids.map((id) => rowOf(userId, id, { model_key })));
      const uploads = ids.map((id) => upload(model_key, id));
      // Ten models fill 200 places. The eleventh finds one place left, so 1 of its 20 uploads
      // succeeds and 19 fail.
      expect((await Promise.all(uploads)).filter(Boolean)).toHaveLength(model < 10 ? 20 : 1);
      // Replacing a stored picture works even at the limit. This counts on profile-0, which was
      // sent first, having taken the last place.
      if (model === 10) expect(await upload(model_key, "profile-0")).toBe(true);
      // Makes room for the next model's profiles. Without this the eleventh model would exceed 200
      // profiles, and a picture needs an existing profile.
      await client.from("device_profiles").update({ deleted_at: "2030-01-01" }).match({ model_key });
    }
  });

  test("an account can have one picture and one for each profile, and deleting it deletes everything", async () => {
    const owner = await open("pictures@player.example");
    const stranger = await open("stranger@player.example");
    const picture = new Blob(["picture"], { type: "image/png" });
    const bucketOf = ({ client }: Computer) => client.storage.from("profile-avatars");
    const upload = async (computer: Computer, path: string) =>
      !(await bucketOf(computer).upload(path, picture, { upsert: true })).error;
    // Returns whether the account's and the profile's picture can be read, in this order. The
    // paths are declared further down, which works because the first call comes after them.
    const signed = async (computer: Computer) =>
      (await bucketOf(computer).createSignedUrls([ofAccount, ofProfile], 60)).data?.map(
        ({ signedUrl }) => !!signedUrl,
      );
    const ofAccount = `${owner.userId}/account/avatar`;
    const ofProfile = `${owner.userId}/keyboard/${MODEL}/profile-1/avatar`;

    // The profile doesn't exist yet. The same path is accepted once it has been written.
    expect(await upload(owner, ofProfile)).toBe(false);
    await write(owner, profileOf("profile-1"));
    // The second picture of the account replaces the first.
    for (const path of [ofProfile, ofAccount, ofAccount]) expect(await upload(owner, path)).toBe(true);
    // Even in the user's own folder, a path that belongs to neither the account nor a profile is
    // refused.
    expect(await upload(owner, `${owner.userId}/more`)).toBe(false);
    expect(await signed(owner)).toEqual([true, true]);

    expect(await upload(stranger, ofAccount)).toBe(false);
    // The result isn't checked here, as removing a file that one can't see needn't be an error.
    // The owner's view two lines on tells whether the picture survived.
    await bucketOf(stranger).remove([ofAccount]);
    expect(await signed(stranger)).toEqual([false, false]);
    expect(await signed(owner)).toEqual([true, true]);
    await bucketOf(owner).remove([ofProfile]);
    expect(await signed(owner)).toEqual([true, false]);

    // Puts back the removed picture, so that the account has both when it is deleted.
    await upload(owner, ofProfile);
    await upload(stranger, `${stranger.userId}/account/avatar`);
    const erase = async ({ client }: Computer, confirmation: string) =>
      !(await client.functions.invoke("delete-account", { body: { confirmation } })).error;
    expect(await erase(owner, "delete")).toBe(false);
    expect(await erase(await open(), "DELETE")).toBe(false);
    // Pictures are the first thing a deletion removes, so a refused request must be turned down
    // before that step.
    expect(await signed(owner)).toEqual([true, true]);
    expect(await erase(owner, "DELETE")).toBe(true);
    // The address is free again, and signing in with it makes a new account instead of finding the
    // old one.
    const again = await open("pictures@player.example");
    expect(again.userId).not.toBe(owner.userId);
    // Its old session would still have access to anything that is left.
    expect(await signed(owner)).toEqual([false, false]);
    expect((await owner.client.from("device_profiles").select()).data).toEqual([]);
    // The old session still names the deleted user. PostgreSQL answers 23503 because the row
    // refers to a user that is gone, so no data can gather under the old id.
    const late = await owner.client.from("device_profiles").insert(rowOf(owner.userId));
    expect([late.status, late.error?.code]).toEqual([409, "23503"]);
    const others = await bucketOf(stranger).createSignedUrls([`${stranger.userId}/account/avatar`], 60);
    expect(others.data?.[0]?.signedUrl).toBeTruthy();
  });
});

test("deleting an account deletes all its pictures, however many there are", async () => {
  const { client, userId } = await service.openComputer("collector@player.example");
  // 1001 is one more than the function handles at once, so it must list a second page and delete
  // in two steps. The rows are written with SQL because an account can't upload that many
  // pictures.
  await service.rows(
    `insert into storage.objects (bucket_id, name)
      select 'profile-avatars', $1 || '/account/' || number from generate_series(1, 1001) as number`,
    [userId],
  );
  const { error } = await client.functions.invoke("delete-account", { body: { confirmation: "DELETE" } });
  expect(error).toBeNull();
  expect(
    await service.rows("select name from storage.objects where starts_with(name, $1)", [userId]),
  ).toEqual([]);
});

test("a password that a stranger has set for an address doesn't work", async () => {
  // `returning *` gives the row as it was stored, so the password has to be dropped during the
  // insert itself, not by a later step.
  const [user] = await service.rows(
    "insert into auth.users (email, encrypted_password) values ('victim@player.example', 'hash') returning *",
  );
  expect(user).toMatchObject({ encrypted_password: "" });
});
