import { afterAll, beforeAll, expect, it } from "vitest";
import { openPlace, type Place } from "./computer";
import { randomUse } from "./journey";

let place: Place;
beforeAll(async () => {
  place = await openPlace();
});
afterAll(() => place.close());

it.concurrent.each([
  ["he-keyboards", 1],
  ["mice", 1],
  ["headset", 1],
] as const)("random use of %s loses nothing (seed %i)", async (family, seed) => {
  const computer = await place.switchOn();
  expect(await randomUse(computer, family, seed)).toBe("");
});
