/*
 * Simulates a crash by rolling `localStorage` back to a snapshot while the change database keeps
 * its records, then checks that the restore repeats only newer changes.
 */
import { afterEach, expect, test } from "vitest";
import { lastingStorage, restoreLostChanges } from "./lasting-storage";

afterEach(() => localStorage.clear());

/** Takes the storage back to an earlier moment, as a crash does. */
function loseChangesSince(earlier: Record<string, string>): void {
  localStorage.clear();
  Object.assign(localStorage, earlier);
}

test("after a crash, the storage gets the lost changes again, and no older ones", async () => {
  lastingStorage.setItem("profile", "old");
  lastingStorage.setItem("backup", "keys");
  // The snapshot includes the change count, here 2. The two later changes get the numbers 3 and 4,
  // so the restore repeats both.
  const earlier = { ...localStorage };
  lastingStorage.setItem("profile", "new");
  lastingStorage.removeItem("backup");
  loseChangesSince(earlier);
  await restoreLostChanges();
  expect({ ...localStorage }).toMatchObject({ profile: "new" });
  expect(localStorage.getItem("backup")).toBeNull();

  // Nothing was lost this time.
  localStorage.setItem("profile", "changed without a copy");
  await restoreLostChanges();
  expect(localStorage.getItem("profile")).toBe("changed without a copy");
});
