/*
 * Checks that a server that doesn't answer can't keep a keyboard from getting its profile, and
 * that newer data still arrives afterwards. `fetch` is replaced: requests go to a simulated
 * backend, and those that match `silent` wait for `wake`. Each case leaves a profile and an
 * expired session in `localStorage`, changes the stored profile from a second computer, and then
 * opens the studio again with one kind of request silent. The brightness tells the versions apart:
 * 2 is this computer's, 4 the account's.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { BACKEND_KEY, BACKEND_URL, Backend } from "../../../../simulator/backend/backend";
import { openComputer } from "../../../../simulator/backend/test/computer";
import type { Memory } from "../../../../simulator/he-keyboard/memory";
import type { ProfileData } from "../../../core/state/profiles";
import { startStudio } from "../../../studio/start-up/start-up";
import { openTestBench } from "../../../studio/test/bench";
import { passing, until } from "../../../studio/test/time";
import { createCloudRefresh } from "../../../studio/workspaces/cloud-refresh";
import { createGamepadController } from "../../gamepad";
import { createProfileController } from "..";
import type { ProfileParts } from "../context";
import { signIn } from "./test/press";

const OV75 = "VE75VIRADU";
const EMAIL = "mara@player.example";
const TABLE = "device_profiles";

const config = "/api/public-config";
let backend: Backend;
/** Requests to addresses that contain this text get no answer, until `wake` is called. */
let silent = "";
let wake = () => {};

beforeEach(() => {
  // The studios of one test share this storage, but a profile or session from an earlier test must
  // not get in.
  localStorage.clear();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.stubGlobal("BroadcastChannel", undefined);
  backend = new Backend();
  // Stays resolved after `wake`, so later requests pass too, even though `silent` is still set.
  const awake = new Promise<void>((resolve) => {
    wake = resolve;
  });
  // Taken before `fetch` is replaced, or the replacement would end up calling itself.
  const network = globalThis.fetch.bind(globalThis);
  vi.spyOn(globalThis, "fetch").mockImplementation(async (input, init) => {
    const address = input instanceof Request ? input.url : String(input);
    // Read for each request, so the preparations run normally while `silent` is empty.
    if (silent && address.includes(silent)) await awake;
    if (address.endsWith(config)) {
      return Response.json({ supabaseUrl: BACKEND_URL, supabasePublishableKey: BACKEND_KEY });
    }
    return address.startsWith(BACKEND_URL) ? backend.fetch(input, init) : network(input, init);
  });
});
afterEach(() => {
  silent = "";
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

async function openStudio() {
  const desk = await openTestBench(
    (studio) => ({
      gamepad: createGamepadController(studio),
      profiles: createProfileController(studio),
      workspaces: createCloudRefresh(studio),
    }),
    { started: false },
  );
  const profiles = desk.page.profiles as unknown as ProfileParts;
  const keyboard = await desk.bench.plug(OV75, { granted: true });
  // Reads the simulated keyboard's memory and not the page's state, which shows that the profile
  // was really written to it.
  const brightness = () => (keyboard.memory() as Memory).lighting.brightness;
  return { ...desk, profiles, brightness, start: () => startStudio(desk, desk.start, desk.readJson) };
}

/** Lets the session expire, so that the next start has to request a new one. */
function letSessionExpire(): void {
  const key = Object.keys(localStorage).find((key) => key.endsWith("-auth-token")) ?? "";
  // The time is in seconds since 1970, so 1 has long passed. The rest of the session stays, so it
  // can still be renewed.
  localStorage.setItem(key, JSON.stringify({ ...JSON.parse(localStorage[key]), expires_at: 1 }));
}

/** Creates a profile that is in use on this computer and stored in the account. */
async function leaveStudioWithProfile(brightness: number): Promise<string> {
  const studio = await openStudio();
  const { state, profiles, start } = studio;
  await start();
  expect(await signIn(studio, backend, EMAIL)).toBe(true);
  // The profile can't be created while settings from the account are still being written to the keyboard.
  const profile = await vi.waitFor(async () => {
    const created = await profiles.requestNewProfile();
    // Throwing makes `vi.waitFor` try again.
    if (!created) throw new Error("There is no new profile.");
    return created;
  }, 20_000);
  state.lighting.brightness = brightness;
  profiles.saveActiveProfile();
  await profiles.syncProfileToHardware(profile);
  await expect.poll(() => profiles.synchronizeCloudProfiles()).toBe(true);
  // Otherwise this client's timer could renew the session that is about to expire.
  await state.auth.client?.auth.stopAutoRefresh();
  profiles.forgetCloudSync();
  // Clears just the user in memory. A real sign-out would also remove the stored session that the
  // next start needs.
  state.auth.user = null;
  letSessionExpire();
  return profile.id;
}

test.each([
  ["the request for the configuration", config],
  ["requests about the session", "/auth/"],
  ["requests for the account's data", "/rest/"],
])("a keyboard gets its profile within seconds, even if no server answers %s", async (_what, address) => {
  const id = await leaveStudioWithProfile(2);
  const { client } = await openComputer(backend, EMAIL);
  const payload = backend.rows(TABLE).find((row) => row.client_profile_id === id)?.payload as ProfileData;
  // Changes the backend's copy alone, so this computer still has the profile with brightness 2.
  const newer = { ...payload, lighting: { ...(payload.lighting as object), brightness: 4 } };
  await client.from(TABLE).update({ payload: newer }).eq("client_profile_id", id);

  // Starts after the preparations, which wait in real time.
  vi.useFakeTimers();
  // Set before the studio opens, so that its first requests are caught as well.
  silent = address;
  const { state, brightness, start } = await passing(openStudio());
  const plugged = Date.now();
  // Not awaited yet, because the start may depend on requests that are answered only after `wake`.
  const started = start();
  await until(() => state.connected && !state.profileBusy && brightness() === 2);
  // Measured with the simulated clock, so a slow computer doesn't make the test fail.
  expect(Date.now() - plugged).toBeLessThan(5000);
  expect(state.activeProfileId).toBe(id);

  wake();
  await passing(started);
  await until(() => brightness() === 4);
  expect(state.lighting.brightness).toBe(4);
  // The older profile of this computer must not have replaced the newer one in the account.
  const row = backend.rows(TABLE).find((row) => row.client_profile_id === id);
  expect(row?.payload).toMatchObject({ lighting: { brightness: 4 } });
});
