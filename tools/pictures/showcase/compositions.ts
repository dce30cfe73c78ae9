/*
 * Operates the studio's own controls until the profile menu shows a set of example profiles.
 * Signing in must come first, since the later steps rename the profile that it leads to. Waits
 * between the stages keep a step from running before the page has caught up.
 */
import type { Studio } from "./studio";

const PROFILES = {
  Ranked: "Counter-Strike 2",
  Arena: "League of Legends",
  Work: "Deadlock",
};
const ACTIVE = "Ranked";

/** Signs in, creates profiles and opens their menu. Only the menu is visible. */
export async function composeProfiles({ page, choose }: Studio): Promise<void> {
  const menu = page.locator("#profileSelectMenu");
  await page.locator("#profileSelectButton").click();
  await menu.getByRole("menuitem", { name: "New profile" }).click();
  await page.getByLabel("Email address").fill("mara@player.example");
  await choose("Email me a code");
  const mail = page.frameLocator(".simulated-panel").getByText("your code is");
  // Takes the six digits at the very end of the simulated mail's sentence.
  const code = (await mail.textContent())?.match(/\d{6}$/)?.[0] ?? "";
  await page.getByLabel("Verification code").fill(code);
  await choose("Verify & continue");
  await page.locator("#profileSelectLabel", { hasText: "Profile 2" }).waitFor();

  await page.locator("#profileSelectButton").click();
  await choose("Profile settings");
  // Profile 2 exists already, so the first round only renames it. The second round, with place 1,
  // creates a profile and expects it to be called Profile 3.
  for (const [place, [name, game]] of Object.entries(PROFILES).entries()) {
    if (place) await choose("New profile");
    await choose(`Rename Profile ${place + 2}`);
    await page.getByRole("textbox", { name: "Rename" }).fill(name);
    await page.keyboard.press("Enter");
    await choose(`Change avatar for ${name}`);
    await choose(`Use ${game} for ${name}`);
  }
  const active = page.locator("#profileManagerList > .profile-row", { hasText: ACTIVE });
  await active.getByRole("button", { name: "Use" }).click();
  await active.getByRole("button", { name: "Active" }).waitFor();
  await choose("Close profile settings");
  await page.locator("#profileSelectButton").click();
  // Counting starts at 0, so with three names this waits for a fourth synced entry: the new
  // profiles and the one from before.
  await menu.locator('[data-state="synced"]').nth(Object.keys(PROFILES).length).waitFor();

  await menu.evaluate((element) => {
    // The menu has no shadow, because there is nothing behind it on the card.
    const studio = document.querySelector<HTMLElement>(".app-shell");
    // A descendant can undo inherited `visibility`, which `display` would not allow, and the
    // layout stays the same. The menu's `positionVisibility` keeps it drawn even if its anchor is
    // hidden.
    Object.assign(studio?.style ?? {}, { visibility: "hidden" });
    Object.assign(element.style, { visibility: "visible", positionVisibility: "always", boxShadow: "none" });
  });
}
