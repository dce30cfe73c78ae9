/*
 * Imitates a new computer by deleting the locally stored profiles and reloading, so the profiles
 * in the menu have to come from the simulated account.
 */
import { expect, it } from "vitest";
import { plugInstead } from "./desk";
import { addSecondProfile } from "./profile-menu";
import { useStudio } from "./studio";

const studio = useStudio();

it("stores profiles in the account and loads them on a new computer", async () => {
  const page = await studio.open();
  await plugInstead(page, "VE75VIRADU");
  await page.locator("#activityLog", { hasText: "Device profile seeded" }).waitFor();

  await addSecondProfile(page, "Mara@player.example");
  // The simulated account is kept in localStorage too, under its own key. The second profile has
  // to arrive there before the local copy is removed, or it would be lost.
  await page.waitForFunction(() => localStorage["simulated-account:backend"]?.includes('"name":"Profile 2"'));

  await page.evaluate(() => localStorage.removeItem("ov-he-studio-profiles-v1"));
  await page.reload();
  await page.locator("#activityLog", { hasText: "Profile ready" }).waitFor();
  await page.locator("#profileSelectButton").click();
  const names = page.locator("#profileSelectMenu");
  await names.getByText("Profile 2").waitFor();
  expect(await names.innerText()).toContain("Default profile");
});
