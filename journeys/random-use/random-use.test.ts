/*
 * Plays each subject with a fixed seed and expects an empty text, since a fault would be returned
 * as text.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { openPlace, type Place } from "./computer";
import { createPlayer } from "./player";

let place: Place;
beforeAll(async () => {
  place = await openPlace();
});
afterAll(() => place.close());

it.concurrent.each([
  ["he-keyboards", 1],
  ["mechanical-keyboards", 23],
  ["mice", 1],
  ["headset", 1],
  ["accounts", 68],
] as const)("random use of %s loses nothing (seed %i)", async (subject, seed) => {
  // Each case has its own player, so concurrent cases share only the place.
  expect(await createPlayer(place)(subject, { seed })).toBe("");
});
