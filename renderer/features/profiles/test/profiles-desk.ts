/*
 * Sets up a page for tests with the gamepad and profile controllers and whatever parts the caller
 * adds, then hands it over with its profiles loaded.
 */
import { addParts } from "../../../core/test/studio";
import { openTestBench } from "../../../studio/test/bench";
import { createGamepadController } from "../../gamepad";
import { createProfileController } from "..";
import type { ProfileParts } from "../context";

/** Opens Studio for page tests with the stored profiles, like a separate window. */
export async function openProfilesDesk(parts: Parameters<typeof openTestBench>[0] = () => ({})) {
  const desk = await openTestBench((studio) =>
    addParts(
      {
        gamepad: createGamepadController(studio),
        profiles: createProfileController(studio),
      },
      parts(studio),
    ),
  );
  const profiles = desk.page.profiles as unknown as ProfileParts;
  // Until the storage has been read, `persistProfiles` returns without saving, so tests need this
  // first.
  await profiles.loadStoredProfiles();
  return { ...desk, profiles };
}
