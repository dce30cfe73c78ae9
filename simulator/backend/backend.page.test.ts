/*
 * Runs the simulated backend against a real client, from sign-in to the deletion of an account.
 * Each test creates its own backend and opens computers on it, signed in if an e-mail address is
 * given. Tests read mailed codes from the backend and compare what the client gets back, so they
 * cover the requests and the stored state together.
 */
import { expect, test } from "vitest";
import { memoryStore } from "../store";
import { Backend } from "./backend";
import { openComputer } from "./test/computer";

test("a code signs in once, and only the right one", async () => {
  const backend = new Backend();
  const { client } = await openComputer(backend);
  await client.auth.signInWithOtp({ email: "a@player.example" });
  const { code = "" } = backend.mails[0] ?? {};
  const verify = (token: string) =>
    client.auth
      .verifyOtp({ email: "a@player.example", token, type: "email" })
      .then(({ error }) => error?.message);
  // Codes start at 100000, so this one is never right by chance. The failed attempt must leave the
  // mailed code usable.
  expect(await verify("000000")).toBe("Token has expired or is invalid");
  expect(await verify(code)).toBeUndefined();
  expect(await verify(code)).toBe("Token has expired or is invalid");
});

// The sessions are the one that signs out, another of the same user, and one of a different user,
// which has to last in every case.
test.each([
  ["local", [false, true, true]],
  ["others", [true, false, true]],
  ["global", [false, false, true]],
] as const)("a sign-out with the scope %s ends only these sessions", async (scope, lasts) => {
  const backend = new Backend();
  const sessions = [];
  for (const email of ["a@player.example", "a@player.example", "b@player.example"]) {
    const { auth } = (await openComputer(backend, email)).client;
    sessions.push((await auth.getSession()).data.session);
  }
  const { auth } = (await openComputer(backend)).client;
  await auth.admin.signOut(sessions[0]?.access_token ?? "", scope);
  const outcomes = [];
  for (const session of sessions) {
    // Renewal shows whether a session has ended. Its access token wouldn't, because it stays valid
    // until it expires.
    const { error } = await auth.refreshSession({ refresh_token: session?.refresh_token ?? "" });
    outcomes.push(!error);
  }
  expect(outcomes).toEqual(lasts);
});

test("a session continues if the answer to its renewal was lost", async () => {
  const backend = new Backend();
  const { auth } = (await openComputer(backend, "a@player.example")).client;
  const first = (await auth.getSession()).data.session?.refresh_token ?? "";
  const renew = async (refresh_token: string) =>
    (await auth.refreshSession({ refresh_token })).data.session?.refresh_token;
  const second = (await renew(first)) ?? "";
  expect(second).not.toBe(first);
  // The first token still works and gives the same replacement, as if the client had never
  // received it. Once the second is used, the first is refused.
  expect(await renew(first)).toBe(second);
  expect(await renew(second)).toBeDefined();
  expect(await renew(first)).toBeUndefined();
});

test("settings, devices and pictures are kept until the account is deleted", async () => {
  const store = memoryStore();
  const { client, userId } = await openComputer(new Backend({ store }), "a@player.example");
  const save = (settings: object) =>
    client.from("user_settings").upsert({ user_id: userId, settings }, { onConflict: "user_id" });
  await save({ keyboardView: "2d" });
  // The second save has to replace the row of the first, so a single row with "3d" is expected
  // below.
  await save({ keyboardView: "3d" });
  const bucket = client.storage.from("profile-avatars");
  const picture = new Blob(["picture"], { type: "image/png" });
  expect((await bucket.upload(`${userId}/account/avatar`, picture, { upsert: true })).error).toBeNull();
  // The path has to begin with the user's own id.
  expect((await bucket.upload("someone/account/avatar", picture)).error).not.toBeNull();

  // A new backend on the same store acts like a restart: the address leads to the same user.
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
  // The signed address is enough to load the picture; the request carries no token.
  expect(await (await backend.fetch(shown?.signedUrl ?? "")).text()).toBe("picture");

  const erase = (confirmation: string) =>
    again.client.functions.invoke("delete-account", { body: { confirmation } }).then(({ error }) => error);
  expect(await erase("delete")).not.toBeNull();
  expect(await erase("DELETE")).toBeNull();
  expect(backend.rows("user_settings")).toEqual([]);
  // The same address can sign in again, but as a new user with a new id.
  expect((await openComputer(backend, "a@player.example")).userId).not.toBe(userId);
});
