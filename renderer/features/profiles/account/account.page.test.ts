/*
 * Runs the account features of the page against a simulated backend: signing in and out,
 * synchronization, expired sessions and account deletion. Nearly every test opens its own desk,
 * which gives it the page's elements and state, the backend and a connection that can be cut.
 * `backend.next` takes a condition and an answer for one matching request; later ones are answered
 * normally again. Results that come after the awaited call are polled. The last two tests call
 * plain rules without a page.
 */
import { afterEach, expect, test, vi } from "vitest";
import { openComputer } from "../../../../simulator/backend/test/computer";
import type { MouseController } from "../../../core/controllers";
import type { Studio } from "../../../core/page";
import { nextTask } from "../../../devices/hid/next-task";
import { passing } from "../../../studio/test/time";
import { accountDeviceEntries } from "./device-entries";
import { mergeAccountSettings } from "./settings-rules";
import { EMAIL, openSignInDesk } from "./test/sign-in-desk";

// Runs after failed tests too, so a changed clock or a spy can't reach the next test.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test("a user who wants a new profile signs in first, then gets it", async () => {
  const { dom, state, profiles, signIn, names, backend } = await openSignInDesk();
  await profiles.requestNewProfile();
  // Without a user, the request only opens the sign-in form. No profile is made yet.
  expect([dom.profileAuthOverlay.hidden, names()]).toEqual([false, ["Default"]]);

  expect(await signIn("not an address")).toBe(false);
  expect(dom.profileAuthStatus.textContent).toBe("Enter a valid email address.");
  // Spaces around the address don't matter.
  expect(await signIn(" Mara@Player.example ")).toBe(true);
  expect([dom.profileAuthOverlay.hidden, state.auth.user?.email]).toEqual([true, EMAIL]);
  // The request from before the sign-in is remembered and carried out without a second call.
  // Polled, because the sign-in may end before the profile exists.
  await expect.poll(names).toHaveLength(2);
  await profiles.synchronizeCloudProfiles();
  expect(backend.rows("device_profiles")).toHaveLength(2);
});

test("a sign-in that is reported twice loads the account's settings once", async () => {
  const { state, profiles, signIn, backend } = await openSignInDesk();
  // Reports the same session again in the middle of the first sign-in, while its request for the
  // devices is still open.
  backend.next(
    ({ url }) => url.includes("user_peripherals"),
    async (answer) => {
      // Not awaited: if this call waits for the running sign-in, which itself waits for this
      // answer, neither would ever end.
      void profiles.handleProfileAuthSession(state.auth.session);
      return answer();
    },
  );
  await signIn();
  // Each recorded request is a text that starts with its method, so writes to the same table
  // aren't counted.
  const readings = backend.requests.filter((request) => /^GET .*user_settings/.test(request));
  expect(readings).toHaveLength(1);
});

/** Work that may be in progress on the device. Each function begins it and returns a function to end it. */
const WORK: [string, (studio: Studio) => () => void][] = [
  [
    "has its profile",
    ({ state }) => {
      state.profileBusy = true;
      return () => {
        state.profileBusy = false;
      };
    },
  ],
  [
    "was read",
    ({ page }) => {
      // Replaced at once, since a promise runs its function synchronously. The returned `end` is
      // therefore already the one that resolves `read`.
      let end = () => {};
      const read = new Promise<void>((resolve) => {
        end = resolve;
      });
      // Not awaited, because it stays open until the test calls `end`.
      void page.readIn.whileSettingsAreMixed(() => read);
      return end;
    },
  ],
];

test.each(WORK)("a new profile waits until the device %s", async (_case, begin) => {
  const studio = await openSignInDesk();
  await studio.profiles.requestNewProfile();
  const end = begin(studio);
  // The sign-in itself succeeds during the work. Only the new profile has to wait.
  expect(await studio.signIn()).toBe(true);
  expect(studio.names()).toEqual(["Default"]);
  end();
  await expect.poll(studio.names).toEqual(["Default", "Profile 2"]);
});

test.each(WORK)("after a log-out, the Default profile waits until the device %s", async (_case, begin) => {
  const studio = await openSignInDesk();
  const { dom, state, profiles, press, signIn } = studio;
  await signIn();
  // The new profile is now the current one. Logging out removes it, so the device needs the
  // Default profile instead.
  expect(await profiles.requestNewProfile()).toBe(profiles.currentProfile());
  const end = begin(studio);
  // Awaiting the press here would block the test: logging out waits for the work, which only ends
  // further down.
  const signedOut = press(dom.accountSignOutButton);
  // The user is already gone while the device is still busy.
  await expect.poll(() => state.auth.user).toBeNull();
  end();
  await signedOut;
  // The profile's own name is "Default profile", while the lists in these tests show it as
  // "Default".
  expect(profiles.currentProfile()?.name).toBe("Default profile");
});

test("after a wrong code, the user can type it again at once", async () => {
  const { dom, profiles, press, signIn, backend } = await openSignInDesk();
  await profiles.openProfileAuth();
  dom.profileAuthEmail.value = EMAIL;
  await press(dom.profileEmailForm);
  await expect.poll(() => document.activeElement).toBe(dom.profileAuthOtp);
  dom.profileAuthOtp.value = "12a 34-5678";
  dom.profileAuthOtp.dispatchEvent(new Event("input"));
  // Only digits are kept, and at most six: "12a 34-5678" becomes 12345678 and then 123456.
  expect(dom.profileAuthOtp.value).toBe("123456");
  // Picks a code that is wrong for certain, even if the mailed one happens to be 111111.
  dom.profileAuthOtp.value = backend.mails[0]?.code === "111111" ? "222222" : "111111";
  await press(dom.profileOtpForm);
  // The focus is back in the code field, so the user needs no click before typing.
  expect([dom.profileAuthStatus.textContent, document.activeElement]).toEqual([
    "This code is wrong or has expired. Send a new one.",
    dom.profileAuthOtp,
  ]);
  expect(await signIn()).toBe(true);
});

test("if signing in with Google fails, the user reads why and can try again", async () => {
  // Google sends the user back with the error in the address. It is put there before the page
  // opens, because the page looks for it at its start.
  const address = location.href;
  const back = new URL(address);
  back.searchParams.set("error", "access_denied");
  back.searchParams.set("error_description", "The user denied access");
  history.replaceState(null, "", back);
  const { dom } = await openSignInDesk();
  expect([dom.profileAuthOverlay.hidden, dom.profileAuthStatus.textContent]).toEqual([
    false,
    "The user denied access",
  ]);
  // Browsers may encode spaces differently.
  const query = (url: string) => [...new URL(url).searchParams];
  // The page has removed the error from the address but kept all other parameters. Otherwise a
  // reload would show the error again.
  expect([query(location.href), dom.profileGoogleButton.disabled]).toEqual([query(address), false]);
});

test("if the server doesn't answer, the sign-in doesn't wait for long", async () => {
  const { state, backend, signIn, profiles } = await openSignInDesk();
  vi.useFakeTimers();
  // The first request to each of the two tables is never answered, so the sign-in has to give up
  // waiting by itself.
  for (const table of ["user_settings", "user_peripherals"]) {
    backend.next(
      ({ url }) => url.includes(table),
      () => new Promise(() => {}),
    );
  }
  const asked = Date.now();
  expect(await passing(signIn())).toBe(true);
  // The clock is fake, so this is simulated time: both silent tables together may cost less than
  // 15 seconds.
  expect(Date.now() - asked).toBeLessThan(15_000);

  // Lets the sign-in be initialized a second time, now with a client whose session never arrives.
  Object.assign(state.auth, { ready: false });
  // The substitute object is there for the types, as the client may be null.
  vi.spyOn(state.auth.client?.auth ?? { getSession() {} }, "getSession").mockReturnValue(
    new Promise(() => {}),
  );
  await passing(profiles.initializeProfileAuth());
  expect(state.auth.message).toMatch(/^Sign-in is temporarily/);
});

test("the account lists a keyboard as the model that was read from it", async () => {
  const { bench, page, signIn, backend } = await openSignInDesk();
  await signIn();
  // When plugged in, it could also be the other 61-size board.
  const compact = "DT61USQMHMHEPLRGB";
  await bench.plug(compact);
  bench.choose(compact);
  await page.connection.connectDevice(false);
  const models = () => backend.rows("user_peripherals").map(({ model_key }) => model_key);
  // The board from the sign-in stays in the list, and the newly connected one is added under the
  // key that was read from it.
  await expect.poll(models).toEqual(["VE75VIRADU", compact]);
});

test("devices that were connected before the sign-in are added to the account", async () => {
  // Has just the few functions that this test needs, hence the cast by way of `unknown`.
  const mouse = { connected: () => true, modelKey: () => "PB318", matchesCard: () => true, setVisible() {} };
  const { signIn, backend } = await openSignInDesk({ parts: { mouse: mouse as unknown as MouseController } });
  await signIn();
  const models = () => backend.rows("user_peripherals").map(({ model_key }) => model_key);
  // Sorted, because the order in which the two devices are added doesn't matter here.
  await expect.poll(() => models().sort()).toEqual(["PB318", "VE75VIRADU"]);
});

test("a changed preference is saved in the account after a pause, unless it was changed back", async () => {
  const { state, profiles, signIn, backend } = await openSignInDesk();
  await signIn();
  vi.useFakeTimers();
  // Sets the values 500 ms apart and returns the saves that this caused. With two values, the
  // changes are at 0 and 500 ms and the count ends at 1600 ms, so the last change has 1100 ms to
  // be saved.
  const writes = async (...values: boolean[]) => {
    const before = backend.requests.length;
    for (const value of values) {
      state.riloLegendsVisible = value;
      profiles.scheduleAccountSettingsSave();
      await vi.advanceTimersByTimeAsync(500);
    }
    await vi.advanceTimersByTimeAsync(600);
    return backend.requests
      .slice(before)
      .filter((request) => request.startsWith("POST /rest/v1/user_settings"));
  };
  // The first value must not be saved within its 500 ms, and the second equals what the account
  // already has.
  expect(await writes(false, true)).toHaveLength(0);
  // Three changes end on a new value and are saved together, in one request.
  expect(await writes(false, true, false)).toHaveLength(1);
});

test("a preference that was changed offline is saved in the account later", async () => {
  const { state, profiles, signIn, backend, connection } = await openSignInDesk();
  await signIn();
  connection.isDown = true;
  state.riloLegendsVisible = false;
  profiles.scheduleAccountSettingsSave();
  // Waits until the save has failed. The newest log entry is the first.
  await expect.poll(() => state.log[0]?.message).toBe("Account settings sync paused");
  connection.isDown = false;
  // Reports the unchanged session again. The preference that wasn't saved must win over the older
  // one in the account.
  await profiles.handleProfileAuthSession(state.auth.session);
  expect(backend.rows("user_settings")).toMatchObject([{ settings: { riloLegendsVisible: false } }]);
});

test("signing out removes the user's data, except profiles with edits that the account doesn't have", async () => {
  const { dom, state, profiles, press, signIn, names, connection } = await openSignInDesk();
  await signIn();
  // The two requests run one after the other, since the second `await` starts after the first has
  // ended.
  const [synced, edited] = [await profiles.requestNewProfile(), await profiles.requestNewProfile()];
  await profiles.synchronizeCloudProfiles();
  expect(names()).toHaveLength(3);
  // Makes sure that both are in the account first. Otherwise, the later difference between them
  // would prove nothing.
  expect([synced, edited].map((profile) => profile && profiles.profileIsCloudSynced(profile))).toEqual([
    true,
    true,
  ]);
  connection.isDown = true;
  // The edit is made on the stored object itself. Its newer time shows that the account has an
  // older version.
  Object.assign(edited ?? {}, { name: "Edited offline", updatedAt: new Date().toISOString() });
  expect(dom.activityLog.textContent).toContain("Profile created");
  await press(dom.accountSignOutButton);
  // The activity log belongs to the user's data as well and is emptied of it.
  expect(dom.activityLog.textContent).not.toContain("Profile created");
  // The synchronized profile can be loaded from the account again, but the edited one exists only
  // here.
  expect(names()).toEqual(["Default", "Edited offline"]);
  expect([state.auth.user, state.deviceLibrary.records, profiles.currentProfile()?.name]).toEqual([
    null,
    [],
    "Default profile",
  ]);
});

test("an edit right before logging out is uploaded, but a silent server doesn't delay the user for long", async () => {
  const { dom, state, page, profiles, press, signIn, backend } = await openSignInDesk();
  // Changes the state at once but saves the profile only after a turn of the device. A log-out
  // that starts directly afterwards must wait for this save, or the upload would miss the edit.
  const edit = (brightness: number) => {
    state.lighting.brightness = brightness;
    // The profile is saved when the keyboard has answered.
    void page.keymap.inDeviceTurn(() => nextTask()).then(() => profiles.saveActiveProfile());
  };
  await signIn();
  edit(1);
  await press(dom.accountSignOutButton);
  expect(backend.rows("device_profiles")).toMatchObject([{ payload: { lighting: { brightness: 1 } } }]);

  await signIn();
  edit(2);
  vi.useFakeTimers();
  // The upload of the second edit gets no answer at all.
  backend.next(
    ({ url }) => url.includes("device_profiles"),
    () => new Promise(() => {}),
  );
  const begun = Date.now();
  // The user is signed out although the upload never ended. The wait for it is limited to less
  // than 6 simulated seconds.
  await passing(press(dom.accountSignOutButton));
  expect(state.auth.user).toBeNull();
  expect(Date.now() - begun).toBeLessThan(6000);
});

/** Lets the access token expire, so that the client requests a new session. */
const letHoursPass = () => vi.setSystemTime(Date.now() + 7_200_000);

test("signing out works without the server, even if the session has expired", async () => {
  const { dom, state, press, signIn, connection } = await openSignInDesk();
  await signIn();
  // Only the date jumps, by 7,200,000 ms or two hours. The timers stay real.
  letHoursPass();
  connection.isDown = true;
  await press(dom.accountSignOutButton);
  // No notice, because the user ended the session on purpose.
  expect([state.auth.user, dom.signedOutNotice.hidden]).toEqual([null, true]);
  // A token left in the storage could bring the session back when the page is loaded again.
  expect(Object.keys(localStorage).filter((key) => key.endsWith("-auth-token"))).toEqual([]);
});

test.each(["has expired", "was ended by the server"])(
  "if a session %s, a notice says so until the user opens the sign-in form",
  async (end) => {
    const { dom, state, profiles, signIn, backend } = await openSignInDesk();
    await signIn();
    // In the first case, the client sees by its clock that the token is too old. In the second,
    // the token still looks valid here, and the server's 401 tells the page.
    if (end === "has expired") letHoursPass();
    else {
      backend.next(
        ({ url }) => url.includes("device_profiles"),
        async () => Response.json({ message: "JWT expired" }, { status: 401 }),
      );
    }
    // In both cases, the attempt to renew the session is refused for good, so the user has to sign
    // in again.
    backend.next(
      ({ url }) => url.includes("refresh_token"),
      async () => Response.json({ code: "refresh_token_not_found", message: "Not found" }, { status: 400 }),
    );
    await profiles.synchronizeCloudProfiles();
    await expect.poll(() => dom.signedOutNotice.hidden).toBe(false);
    expect(state.auth.user).toBeNull();
    // The form replaces the notice, which has done its work by then.
    await profiles.openProfileAuth();
    expect(dom.signedOutNotice.hidden).toBe(true);
    expect(await signIn()).toBe(true);
  },
);

test("a session stays if the server refuses to renew it for a moment", async () => {
  const { state, profiles, signIn, backend } = await openSignInDesk();
  await signIn();
  letHoursPass();
  // Status 429 means too many requests. Unlike a refresh token that isn't found, this passes, so
  // the session must be kept.
  const tooMany = async () => Response.json({ code: "over_request_rate_limit" }, { status: 429 });
  backend.next(({ url }) => url.includes("refresh_token"), tooMany);
  await profiles.synchronizeCloudProfiles();
  // Array elements are evaluated in order: the user is read before the second synchronization,
  // which then renews the session.
  expect([state.auth.user?.email, await profiles.synchronizeCloudProfiles()]).toEqual([EMAIL, true]);
});

test("if the browser's data is deleted, a notice says that the session is over", async () => {
  const { state, dom, profiles, signIn } = await openSignInDesk();
  await signIn();
  // Takes the stored session away from the client without any report of a log-out.
  localStorage.clear();
  expect(await profiles.synchronizeCloudProfiles()).toBe(false);
  await expect.poll(() => dom.signedOutNotice.hidden).toBe(false);
  expect(state.auth.user).toBeNull();
});

test("an edit made offline is uploaded once the session is renewed", async () => {
  const { state, profiles, signIn, backend, connection } = await openSignInDesk();
  await signIn();
  connection.isDown = true;
  state.lighting.brightness = 1;
  profiles.saveActiveProfile();
  // Null only if no upload is planned and none is running. The attempt without a connection is
  // then over, and a later upload must come from the renewal.
  await expect.poll(() => state.auth.syncTimer ?? state.auth.syncPromise).toBeNull();
  connection.isDown = false;
  // The account client does this by itself every hour.
  await state.auth.client?.auth.refreshSession();
  await expect
    .poll(() => backend.rows("device_profiles"))
    .toMatchObject([{ payload: { lighting: { brightness: 1 } } }]);
});

test("a session that another window reports late doesn't sign the user in again", async () => {
  // Becomes the listener that the page registers, so that the test can send messages as if it were
  // another window.
  let report = (_message: object) => {};
  class Channel {
    addEventListener(_type: string, listener: typeof report) {
      report = listener;
    }
    postMessage() {}
  }
  const { dom, state, press, signIn } = await openSignInDesk({ channel: Channel });
  await signIn();
  // Kept before the log-out, which removes it from the state.
  const { session } = state.auth;
  await press(dom.accountSignOutButton);
  report({ data: { event: "SIGNED_IN", session } });
  // There is nothing to poll for if nothing should happen, so a wrong sign-in gets 50 ms to show
  // itself.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(state.auth.user).toBeNull();
});

test("a user who signs out and in again in another window stays signed in here", async () => {
  const { state, profiles, signIn } = await openSignInDesk();
  await signIn();
  const { session } = state.auth;
  // Both reports are handed over without waiting in between: first the log-out, then the session.
  // The later one must win, even if handling the first takes longer.
  await Promise.all([null, session].map(profiles.handleProfileAuthSession));
  expect(state.auth.user?.email).toBe(EMAIL);
});

test("users can sign in even if the browser's storage is full", async () => {
  const { profiles, signIn, state } = await openSignInDesk();
  // Fills the storage completely: each size is written until the browser refuses, then half of it
  // is tried, from 4,000,000 characters down to 1. The growing `length` gives each entry a new
  // key.
  for (let size = 4_000_000; size >= 1; size = Math.floor(size / 2)) {
    try {
      for (;;) localStorage.setItem(`filler ${localStorage.length}`, "x".repeat(size));
    } catch {
      // A smaller value may still fit.
    }
  }
  expect(await signIn()).toBe(true);
  expect([state.auth.user?.email, await profiles.synchronizeCloudProfiles()]).toEqual([EMAIL, true]);
  // Frees the storage for the tests that follow.
  localStorage.clear();
});

test.each([
  ["TypeError: Failed to fetch", () => Promise.reject(new TypeError("Failed to fetch"))],
  [
    "permission denied",
    async () =>
      Response.json(
        { code: "42501", message: "permission denied for table device_profiles" },
        { status: 403 },
      ),
  ],
])("instead of '%s', the log says that the account can't be reached", async (_reason, answer) => {
  const { state, profiles, signIn, backend } = await openSignInDesk();
  await signIn();
  // Fails a single request. The synchronization after it succeeds, which the log must report as
  // well.
  backend.next(({ url }) => url.includes("device_profiles"), answer);
  expect(await profiles.synchronizeCloudProfiles()).toBe(false);
  expect(state.log[0]).toMatchObject({
    message: "Cloud profile sync paused",
    detail: "Your account can't be reached.",
  });
  expect(await profiles.synchronizeCloudProfiles()).toBe(true);
  expect(state.log[0]?.message).toBe("Cloud profile sync resumed");
});

test("if the server fails to send a code, the user reads that the account can't be reached", async () => {
  const { dom, signIn, backend } = await openSignInDesk();
  backend.next(
    ({ url }) => url.includes("/otp"),
    async () => Response.json({ message: "Internal error" }, { status: 500 }),
  );
  // The server's own text isn't shown, as it would tell the user nothing.
  expect(await signIn()).toBe(false);
  expect(dom.profileAuthStatus.textContent).toBe("Your account can't be reached.");
});

test("an account is only deleted after the user has typed the word", async () => {
  const { dom, state, profiles, press, signIn, names, backend } = await openSignInDesk();
  await signIn();
  await profiles.requestNewProfile();
  // The word must match exactly: neither small letters nor a space at the end are accepted.
  for (const word of ["delete", "DELETE "]) {
    dom.deleteAccountConfirmationInput.value = word;
    dom.deleteAccountConfirmationInput.dispatchEvent(new Event("input"));
    expect(dom.confirmDeleteAccountButton.disabled).toBe(true);
  }
  dom.deleteAccountConfirmationInput.value = "DELETE";
  // The first attempt fails on the server, and nothing may be deleted here because of it.
  backend.next(
    ({ url }) => url.endsWith("/delete-account"),
    async () => Response.json({ message: "The server has a problem." }, { status: 500 }),
  );
  dom.deleteAccountConfirmationInput.dispatchEvent(new Event("input"));
  await press(dom.confirmDeleteAccountButton);
  expect(dom.deleteAccountStatus.textContent).toBe("Account deletion failed: The server has a problem.");
  // The word is still in the field and the button still works, so the user can simply press it
  // again.
  await press(dom.confirmDeleteAccountButton);
  await expect
    .poll(() => [state.auth.user, names(), backend.rows("device_profiles")])
    .toEqual([null, ["Default"], []]);
});

test("if the account was deleted on another computer, the next edit signs out and says why", async () => {
  const { dom, state, profiles, signIn, names, backend } = await openSignInDesk();
  await signIn();
  await profiles.requestNewProfile();
  expect(await profiles.synchronizeCloudProfiles()).toBe(true);
  // A second computer on the same backend deletes the account, and this page isn't told.
  const { client } = await openComputer(backend, EMAIL);
  await client.functions.invoke("delete-account", { body: { confirmation: "DELETE" } });
  state.lighting.brightness = 1;
  profiles.saveActiveProfile();
  // The upload now refers to a user that doesn't exist. The database refuses it because of a
  // foreign key, which `accountErrorMessage` turns into the reason shown below.
  await profiles.synchronizeCloudProfiles();
  await expect.poll(() => [state.auth.user, names()]).toEqual([null, ["Default"]]);
  expect([dom.signedOutNotice.hidden, dom.signedOutNoticeDetail.textContent]).toEqual([
    false,
    "Your account was deleted.",
  ]);
  // The log must contain neither the database's own words nor the claim that the account can't be
  // reached.
  expect(state.log.map(({ detail }) => detail).join()).not.toMatch(/constraint|reached/);
});

test("if accounts are unavailable, the sign-in form says so, and profiles still work", async () => {
  // An empty configuration names no server, so there is no account to sign in to.
  const { dom, profiles } = await openSignInDesk({ config: {} });
  await profiles.openProfileAuth();
  await vi.waitFor(() => expect(dom.profileAuthStatus.textContent).toMatch(/^Sign-in is temporarily/));
  expect([dom.profileGoogleButton.disabled, profiles.currentProfile()?.name]).toEqual([
    true,
    "Default profile",
  ]);
});

// A valid value from the account wins, then a valid local one, then the default "3d" or true. In
// the first case, "4d" and "no" aren't valid and `theme` isn't a known setting, so only the local
// values remain.
test.each([
  {
    remote: { keyboardView: "4d", riloLegendsVisible: "no", theme: "red" },
    local: { keyboardView: "2d", riloLegendsVisible: false },
    merged: { keyboardView: "2d", riloLegendsVisible: false },
  },
  {
    remote: { keyboardView: "3d" },
    local: { keyboardView: "2d", riloLegendsVisible: false },
    merged: { keyboardView: "3d", riloLegendsVisible: false },
  },
  { remote: null, local: {}, merged: { keyboardView: "3d", riloLegendsVisible: true } },
])("the account has $remote, this computer $local", ({ remote, local, merged }) => {
  expect(mergeAccountSettings(remote, local)).toEqual(merged);
});

test("two boards of one catalog model get different finishes, and the connected one comes first", () => {
  const record = (type: string, model: string, name: string) => ({
    ...{ peripheral_type: type, model_key: model, display_name: name },
    ...{ first_connected_at: "", last_connected_at: "" },
  });
  // The account knows a mouse and a keyboard. The connected keyboard has another key, but both
  // keys lead to the same catalog model.
  const entries = accountDeviceEntries(
    [record("mouse", "TORMAK_V2", "Tormak V2"), record("keyboard", "VO61PROFACTORY", "")],
    { modelKey: "VO61PRO", name: "VO61PRO Larkhen" },
  );
  // The connected board comes first with the finish from its name, and the records follow in their
  // own order. The other board gets a different finish, so the two can be told apart.
  expect(entries.map(({ name, skin }) => [name, skin])).toEqual([
    ["VO61 Pro Larkhen", "larkhen"],
    ["Tormak V2", ""],
    ["VO61 Pro Embrin", "embrin"],
  ]);
});
