import { expect, test } from "vitest";
import { memoryStore } from "../store";
import { Backend } from "./backend";
import { openComputer } from "./test/computer";

const profileOf = (user_id: string, id = "profile-1") => ({
  user_id,
  client_profile_id: id,
  peripheral_type: "keyboard",
  model_key: "VE75VIRADU",
  name: "Work, play",
  schema_version: 2,
  payload: { pollRate: 8 },
  deleted_at: null,
});

test("a code signs in once, and only the right one", async () => {
  const backend = new Backend();
  const { client } = await openComputer(backend);
  await client.auth.signInWithOtp({ email: "a@player.example" });
  const { code = "" } = backend.mails[0] ?? {};
  const verify = (token: string) =>
    client.auth
      .verifyOtp({ email: "a@player.example", token, type: "email" })
      .then(({ error }) => error?.message);
  expect(await verify("000000")).toBe("Token has expired or is invalid");
  expect(await verify(code)).toBeUndefined();
  expect(await verify(code)).toBe("Token has expired or is invalid");
});

test("a revision counts changes of the content, and guards them", async () => {
  const { client, userId } = await openComputer(new Backend(), "a@player.example");
  const table = () => client.from("device_profiles");
  const created = await table().insert(profileOf(userId)).select().maybeSingle();
  expect(created.data).toMatchObject({ revision: 1, payload: { pollRate: 8 } });
  expect((await table().insert(profileOf(userId))).error?.code).toBe("23505");

  const update = async (change: object, revision: number) =>
    (
      await table()
        .update(change)
        .eq("client_profile_id", "profile-1")
        .eq("revision", revision)
        .select()
        .maybeSingle()
    ).data;
  expect(await update({ last_applied_at: "2026-01-01", payload: { pollRate: 8 } }, 1)).toMatchObject({
    revision: 1,
    updated_at: created.data?.updated_at,
  });
  expect(await update({ payload: { pollRate: 4 } }, 1)).toMatchObject({ revision: 2 });
  expect(await update({ payload: { pollRate: 2 } }, 1)).toBeNull();
  expect(await update({ deleted_at: "2026-01-01" }, 2)).toMatchObject({ revision: 3, payload: {} });

  const alive = await table()
    .select("name")
    .in("client_profile_id", ["profile-1", "a,b"])
    .is("deleted_at", null);
  expect(alive.data).toEqual([]);
  expect((await table().select("name, revision")).data).toEqual([{ name: "Work, play", revision: 3 }]);
});

test("each account sees and changes its own rows only, within its limits", async () => {
  const backend = new Backend();
  const first = await openComputer(backend, "a@player.example");
  const second = await openComputer(backend, "b@player.example");
  const visitor = await openComputer(backend);
  const insert = ({ client }: typeof first, row: object) => client.from("device_profiles").insert(row);
  for (let count = 1; count <= 20; count += 1) {
    expect((await insert(first, profileOf(first.userId, `profile-${count}`))).error).toBeNull();
  }
  expect((await insert(first, profileOf(first.userId, "profile-21"))).error).not.toBeNull();
  const large = { ...profileOf(second.userId), payload: { text: "x".repeat(262_144) } };
  expect((await insert(second, large)).error).not.toBeNull();
  expect((await insert(second, profileOf(first.userId, "mine"))).error?.code).toBe("42501");
  expect((await insert(visitor, profileOf(first.userId, "mine"))).error?.code).toBe("42501");
  expect((await second.client.from("device_profiles").select()).data).toEqual([]);
  await second.client.from("device_profiles").update({ name: "Taken" }).eq("client_profile_id", "profile-1");
  expect(backend.rows("device_profiles").some(({ name }) => name === "Taken")).toBe(false);
});

test("settings, devices and pictures are kept until the account is deleted", async () => {
  const store = memoryStore();
  const { client, userId } = await openComputer(new Backend({ store }), "a@player.example");
  const save = (settings: object) =>
    client.from("user_settings").upsert({ user_id: userId, settings }, { onConflict: "user_id" });
  await save({ keyboardView: "2d" });
  await save({ keyboardView: "3d" });
  const bucket = client.storage.from("profile-avatars");
  const picture = new Blob(["picture"], { type: "image/png" });
  expect((await bucket.upload(`${userId}/account/avatar`, picture, { upsert: true })).error).toBeNull();
  expect((await bucket.upload("someone/account/avatar", picture)).error).not.toBeNull();

  const backend = new Backend({ store });
  const again = await openComputer(backend, "a@player.example");
  expect(again.userId).toBe(userId);
  expect((await again.client.from("user_settings").select("settings")).data).toEqual([
    { settings: { keyboardView: "3d" } },
  ]);
  const signed = await again.client.storage
    .from("profile-avatars")
    .createSignedUrls([`${userId}/account/avatar`, `${userId}/none`], 60);
  const [shown, missing] = signed.data ?? [];
  expect(missing?.signedUrl).toBeFalsy();
  expect(await (await backend.fetch(shown?.signedUrl ?? "")).text()).toBe("picture");

  const erase = (confirmation: string) =>
    again.client.functions.invoke("delete-account", { body: { confirmation } }).then(({ error }) => error);
  expect(await erase("delete")).not.toBeNull();
  expect(await erase("DELETE")).toBeNull();
  expect(backend.rows("user_settings")).toEqual([]);
  expect((await openComputer(backend, "a@player.example")).userId).not.toBe(userId);
});
