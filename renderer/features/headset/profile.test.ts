/*
 * Feeds stored values, malformed ones included, to `normalizedHeadsetProfile` and checks what
 * becomes of each.
 */
import { expect, test } from "vitest";
import { normalizedHeadsetProfile } from "./profile";

/**
 * Ten entries, as many as the equalizer needs: 25 and -99 are clamped to 20 and -20, -3.6 rounds
 * to -4, "4" counts as a number, and null and "loud" become 0. An eleventh entry makes the whole
 * equalizer null.
 */
const LEVELS = [25, -3.6, "4", null, "loud", 0, 0, 0, 0, -99];

test.each([
  [{ skin: "white" }, { schemaVersion: 1, skin: "white" }],
  [{ skin: "pink" }, { skin: "black" }],
  [
    { features: { surround: true, aiNoiseReduction: 1 } },
    { features: { surround: true, aiNoiseReduction: null } },
  ],
  [{ output: { volume: 37.5 } }, { output: { enabled: true, volume: 37.5 } }],
  [{ output: { enabled: 0, volume: 150 } }, { output: { enabled: true, volume: 100 } }],
  [{ input: { enabled: false, volume: "loud" } }, { input: null }],
  [{ output: { enabled: true, volume: null } }, { output: null }],
  [
    { equalizer: { enabled: 1, bands: LEVELS } },
    { equalizer: { enabled: true, bands: [20, -4, 4, 0, 0, 0, 0, 0, 0, -20] } },
  ],
  [{ equalizer: { bands: [...LEVELS, 1] } }, { equalizer: null }],
  // Settings that were never read are never written.
  [
    null,
    { features: { surround: null, aiNoiseReduction: null }, output: null, input: null, equalizer: null },
  ],
])("%j becomes %j", (stored, profile) => {
  // `toMatchObject` ignores properties that a row doesn't list.
  expect(normalizedHeadsetProfile(stored)).toMatchObject(profile);
});
