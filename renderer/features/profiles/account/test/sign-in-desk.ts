import { onTestFinished, vi } from "vitest";
import { BACKEND_KEY, BACKEND_URL, Backend } from "../../../../../simulator/backend/backend";
import type { PageParts } from "../../../../core/test/studio";
import { addParts } from "../../../../core/test/studio";
import { openTestBench } from "../../../../studio/test/bench";
import { createGamepadController } from "../../../gamepad";
import { createProfileController } from "../..";
import type { ProfileParts } from "../../context";
import { press, signIn } from "./press";

export const EMAIL = "mara@player.example";

interface Options {
  config?: object;
  parts?: PageParts;
  backend?: Backend;
  /** Stands in for the channel to other windows. The pages of earlier tests would also be notified of the sign-in. */
  channel?: object;
}

/** Opens the page for page tests, with a keyboard and an account server that has no accounts yet. */
export async function openSignInDesk({
  config = { supabaseUrl: BACKEND_URL, supabasePublishableKey: BACKEND_KEY },
  parts = {},
  backend = new Backend(),
  channel,
}: Options = {}) {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(console, "info").mockImplementation(() => {});
  vi.stubGlobal("BroadcastChannel", channel);
  const connection = { isDown: false };
  const network = globalThis.fetch.bind(globalThis);
  vi.spyOn(globalThis, "fetch").mockImplementation(async (input, init) => {
    const address = input instanceof Request ? input.url : String(input);
    if (address.endsWith("/api/public-config")) return Response.json(config);
    if (!address.startsWith(BACKEND_URL)) return network(input, init);
    if (connection.isDown) throw new TypeError("Failed to fetch");
    return backend.fetch(input, init);
  });
  const desk = await openTestBench((studio) =>
    addParts(
      {
        gamepad: createGamepadController(studio),
        profiles: createProfileController(studio),
      },
      parts,
    ),
  );
  const { bench, page, state } = desk;
  const profiles = page.profiles as unknown as ProfileParts;
  // The pages of all tests share one storage. This one would notice that the next test clears it.
  onTestFinished(() => {
    state.auth.user = null;
    profiles.forgetCloudSync();
  });
  sessionStorage.clear();
  localStorage.clear();
  await profiles.initializeProfileAuth();
  // The page of the previous test may have saved its own profiles since.
  localStorage.clear();
  await profiles.loadStoredProfiles();
  state.auth.localProfilesReady = true;
  await bench.plug("VE75VIRADU");
  bench.choose("VE75VIRADU");
  await page.connection.connectDevice(false);

  return {
    ...desk,
    backend,
    connection,
    profiles,
    press: (control: HTMLElement) => press(desk, control),
    signIn: (email = EMAIL) => signIn(desk, backend, email),
    names: () => state.profiles.map(({ name, ownerId }) => (ownerId ? name : "Default")),
  };
}
