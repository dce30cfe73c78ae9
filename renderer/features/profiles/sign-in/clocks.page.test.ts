/*
 * Checks that sessions and syncing survive a computer clock that differs from the server's. The
 * simulated backend takes its time from the computer's clock plus an offset, and each edit is
 * followed by a sync and a look at the stored row. Renewals are counted from the backend's
 * requests.
 */
import { afterEach, expect, test, vi } from "vitest";
import { Backend } from "../../../../simulator/backend/backend";
import { openSignInDesk } from "../account/test/sign-in-desk";

const MINUTE = 60_000;

afterEach(() => {
  // The tests set the time without fake timers, which replaces only the date. This brings back the
  // real one.
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/** Signs in. The server's clock is ahead of the computer's by this time. */
async function signIn(ahead: () => number) {
  const desk = await openSignInDesk({ backend: new Backend({ now: () => Date.now() + ahead() }) });
  await desk.signIn();
  const { backend, profiles, state } = desk;
  return {
    async edit(brightness: number) {
      state.lighting.brightness = brightness;
      profiles.saveActiveProfile();
      const synced = await profiles.synchronizeCloudProfiles();
      const [row] = backend.rows("device_profiles");
      return [synced, row?.payload];
    },
    renewals: () => backend.requests.filter((request) => request.includes("grant_type=refresh_token")).length,
  };
}

const uploaded = (brightness: number) => [true, { lighting: { brightness } }];

test.each([-120, 120])(
  "if the clock is %i minutes off, the session is neither renewed too early nor ended",
  async (minutes) => {
    const { edit, renewals } = await signIn(() => minutes * MINUTE);
    for (const brightness of [1, 2, 4]) expect(await edit(brightness)).toMatchObject(uploaded(brightness));
    expect(renewals()).toBe(0);
    // Both clocks move on by 70 minutes, since the server's follows the computer's. Now the
    // session has to be renewed.
    vi.setSystemTime(Date.now() + 70 * MINUTE);
    expect(await edit(3)).toMatchObject(uploaded(3));
    // The account client may renew it once more by itself at the same moment.
    const renewed = renewals();
    expect(renewed).toBeGreaterThan(0);
    expect(await edit(5)).toMatchObject(uploaded(5));
    // The renewed session must be kept, not renewed for each sync.
    expect(renewals()).toBe(renewed);
  },
);

test("if the clock is corrected after the sign-in, profiles are still synced", async () => {
  let ahead = -120;
  const { edit } = await signIn(() => ahead * MINUTE);
  ahead = 0;
  // The server moves on by 70 minutes while the computer's clock is set right. If the computer
  // showed 12:00 and the server 10:00 at the sign-in, both show 11:10 now.
  vi.setSystemTime(Date.now() - 120 * MINUTE + 70 * MINUTE);
  expect(await edit(2)).toMatchObject(uploaded(2));
});
