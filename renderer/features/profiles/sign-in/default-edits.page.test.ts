/*
 * Checks whose account gets the edits of a Default profile if someone else signs in on the same
 * computer before the first user returns. Each case signs in the first user, makes edits in a
 * certain state of the connection or session, lets the next user sign in and out, and signs in the
 * first user again. Then the profiles in both accounts are compared. The last test covers a
 * session that arrives from another window.
 */
import { afterEach, expect, test, vi } from "vitest";
import { openComputer } from "../../../../simulator/backend/test/computer";
import { writeStored } from "../../../core/stored";
import { EMAIL, openSignInDesk } from "../account/test/sign-in-desk";
import { LAST_USER_STORAGE_KEY } from "./session";

const OTHER = "ben@player.example";

afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

async function openDesk() {
  const desk = await openSignInDesk();
  const { backend, dom, press, profiles, signIn, state } = desk;
  // A sync can fail at first, for example right after the connection returns, so it is repeated
  // until it succeeds.
  const synced = () => expect.poll(() => profiles.synchronizeCloudProfiles()).toBe(true);
  return {
    ...desk,
    edit(brightness: number) {
      state.lighting.brightness = brightness;
      profiles.saveActiveProfile();
    },
    signOut: () => press(dom.accountSignOutButton),
    async signInAndSync(email: string) {
      expect(await signIn(email)).toBe(true);
      await synced();
    },
    // Gives a user a Default profile from another computer, so this one doesn't know it before
    // that user signs in. The brightness tells it apart from the local profile.
    async createDefault(email: string, brightness: number) {
      const { client, userId } = await openComputer(backend, email);
      const data = profiles.snapshotProfileState();
      const { error } = await client.from("device_profiles").insert({
        user_id: userId,
        client_profile_id: `default:${data.layout}`,
        peripheral_type: "keyboard",
        model_key: data.layout,
        name: "Default profile",
        payload: { ...data, lighting: { ...(data.lighting as object), brightness } },
      });
      // The client returns a failed insert instead of throwing it. Unchecked, it would look like a
      // profile lost in syncing.
      expect(error).toBeNull();
    },
    /** Returns the names and the brightness of a user's profiles. */
    async inAccount(email: string) {
      const { userId } = await openComputer(backend, email);
      const own = backend.rows("device_profiles").filter(({ user_id }) => user_id === userId);
      return own.map(({ name, payload }) => {
        const { lighting } = payload as { lighting: { brightness: number } };
        // A profile named "Default profile - Copy" with brightness 1 becomes "Default - Copy: 1".
        return `${String(name).replace("Default profile", "Default")}: ${lighting.brightness}`;
      });
    },
  };
}

type Desk = Awaited<ReturnType<typeof openDesk>>;

/** Edits of the first user's Default profile, whose brightness is 3. */
const EDITS: Readonly<Record<string, (desk: Desk) => Promise<void>>> = {
  async "signed out"({ signOut, edit }) {
    await signOut();
    edit(1);
  },
  // The edit is made while signed in but can't be uploaded, so it is still unsent when the user
  // logs out.
  async "offline before logging out"({ connection, signOut, edit }) {
    connection.isDown = true;
    edit(1);
    await signOut();
    connection.isDown = false;
  },
  async "when the session ended"({ backend, state, edit }) {
    // Prepares the answer to one request whose address contains the given part. Other requests
    // reach the backend as usual.
    const refuse = (part: string, status: number) =>
      backend.next(
        ({ url }) => url.includes(part),
        async () => Response.json({ code: "refresh_token_not_found", message: "JWT expired" }, { status }),
      );
    // The upload is refused first, and then the attempt to renew the session. Both answers must be
    // prepared before the edit, because saving it starts the upload.
    refuse("device_profiles", 401);
    refuse("refresh_token", 400);
    edit(1);
    await expect.poll(() => state.auth.user).toBeNull();
  },
  // Two edits with different owners: 1 is made while signed in and 2 after logging out. The second
  // one replaces the first in the same profile.
  async "offline and then signed out"(desk) {
    await EDITS["offline before logging out"]?.(desk);
    desk.edit(2);
  },
  async "offline in an own profile"(desk) {
    // The new profile becomes the active one and is synced first, so the offline edit changes it
    // and leaves the Default at 3.
    await desk.profiles.requestNewProfile();
    await desk.profiles.synchronizeCloudProfiles();
    await EDITS["offline before logging out"]?.(desk);
  },
  async "before the account was deleted elsewhere"({ backend, state, edit }) {
    const { client } = await openComputer(backend, EMAIL);
    await client.functions.invoke("delete-account", { body: { confirmation: "DELETE" } });
    // The account is already gone, so saving this edit is what makes the window notice and end its
    // session.
    edit(1);
    await expect.poll(() => state.auth.user).toBeNull();
  },
  async "in another view only"({ signOut, state, profiles }) {
    await signOut();
    // The view is saved with the profile, but a change of it alone must not count as an edit.
    // Otherwise the next user would get a needless copy.
    state.keyboardView = "2d";
    profiles.saveActiveProfile();
  },
};

// The lists are the final profiles of the first and the other user. Brightness 3 is the first
// user's synced value, 4 belongs to the other user's own Default, and 1 and 2 are the edits. An
// edit made while signed out goes to whoever signs in next: as a copy beside an existing Default,
// or as the Default of a new user. An edit made while signed in must also return to the first
// user, as a copy if someone else came between.
test.each<[edits: string, next: string, first: string[], other: string[]]>([
  ["signed out", "the same user", ["Default: 1"], []],
  ["signed out", "a user with a Default profile", ["Default: 3"], ["Default: 4", "Default - Copy: 1"]],
  ["signed out", "a new user", ["Default: 3"], ["Default: 1"]],
  ["offline before logging out", "the same user", ["Default: 1"], []],
  [
    "offline before logging out",
    "a user with a Default profile",
    ["Default: 3", "Default - Copy: 1"],
    ["Default: 4"],
  ],
  ["offline before logging out", "a new user", ["Default: 3", "Default - Copy: 1"], ["Default: 1"]],
  [
    "when the session ended",
    "a user with a Default profile",
    ["Default: 3", "Default - Copy: 1"],
    ["Default: 4"],
  ],
  ["offline and then signed out", "the same user", ["Default: 2"], []],
  [
    "offline and then signed out",
    "a user with a Default profile",
    ["Default: 3", "Default - Copy: 2"],
    ["Default: 4", "Default - Copy: 2"],
  ],
  ["offline in an own profile", "a new user", ["Default: 3", "Profile 2: 1"], ["Default: 3"]],
  // The first user has a new account then, without any profile.
  [
    "before the account was deleted elsewhere",
    "a user with a Default profile",
    ["Default: 4"],
    ["Default: 4"],
  ],
  ["in another view only", "a user with a Default profile", ["Default: 3"], ["Default: 4"]],
])(
  "edits that were made %s go to the right user if the next sign-in is by %s",
  async (edits, next, first, other) => {
    const desk = await openDesk();
    const { createDefault, inAccount, signInAndSync, signOut } = desk;
    await signInAndSync(EMAIL);
    // This must exist before the other user signs in here, since the sync at that sign-in decides
    // between a copy and a new Default.
    if (next === "a user with a Default profile") await createDefault(OTHER, 4);
    await EDITS[edits]?.(desk);
    if (next !== "the same user") {
      await signInAndSync(OTHER);
      await signOut();
    }
    await signInAndSync(EMAIL);
    expect([await inAccount(EMAIL), await inAccount(OTHER)]).toEqual([first, other]);
  },
);

test("edits that the next user has made in another window stay that user's", async () => {
  const { backend, connection, state, profiles, edit, signInAndSync, inAccount } = await openDesk();
  await signInAndSync(EMAIL);
  const { client, userId } = await openComputer(backend, OTHER);
  const { session } = (await client.auth.getSession()).data;
  if (!session) throw new Error("The other user isn't signed in.");
  // This window has slept meanwhile. It gets the profiles of the other one, and then the new session.
  connection.isDown = true;
  edit(1);
  // Stands in for the other window, which has stored its user as the last one. The edit above
  // therefore counts as that user's, although this window still has the first user's session.
  writeStored(LAST_USER_STORAGE_KEY, userId);
  connection.isDown = false;
  // Reports the new session through the account client, without the sign-in dialog. The window
  // must then switch users by itself.
  await state.auth.client?.auth.setSession(session);
  await expect.poll(() => state.auth.user?.id).toBe(userId);
  await expect.poll(() => profiles.synchronizeCloudProfiles()).toBe(true);
  await signInAndSync(EMAIL);
  // The first user's Default keeps 3 without a copy, and the edit with 1 is only in the other
  // user's account.
  expect([await inAccount(EMAIL), await inAccount(OTHER)]).toEqual([["Default: 3"], ["Default: 1"]]);
});
