/*
 * Plays two computers with one account. Each call of openComputer gets a page with storage of its
 * own, and the simulated accounts live in that storage, so carryAccounts has to copy them whenever
 * the other computer should see new data. Home tunes a key and signs in first, the office then
 * signs in with different settings, and home finally learns of the copy that this made.
 */
import type { Page } from "playwright";
import { expect, it } from "vitest";
import { actuation, log, plugInstead } from "./desk";
import { signIn } from "./profile-menu";
import { useStudio } from "./studio";

const ACCOUNTS = "simulated-account:backend";
const ADDRESS = "mara@player.example";
const studio = useStudio();

async function tune(page: Page, preset: string): Promise<void> {
  await page.locator('.keycap[title^="A ("]').click();
  await page.locator(".trigger-preset", { hasText: preset }).click();
  await page.locator("#applyTriggerButton").click();
  await log(page, "Trigger synced");
}

/** Copies the simulated accounts, because both computers use the same server. */
async function carryAccounts(from: Page, to: Page): Promise<void> {
  const memory = await from.evaluate((key) => localStorage[key], ACCOUNTS);
  await to.evaluate(([key, value]) => localStorage.setItem(key, value), [ACCOUNTS, memory] as const);
}

async function openComputer(): Promise<Page> {
  const page = await studio.open();
  await plugInstead(page, "VE75VIRADU");
  await log(page, "Device profile seeded");
  return page;
}

const uploaded = (page: Page, text: string) =>
  page.waitForFunction(([key, text]) => localStorage[key]?.includes(text), [ACCOUNTS, text] as const);

it("a change on a second computer doesn't affect the first one's settings and is kept as a copy", async () => {
  const home = await openComputer();
  await tune(home, "Hairline");
  await home.locator(".topbar").getByRole("button", { name: "Log in" }).click();
  await signIn(home, ADDRESS);
  await uploaded(home, '"Default profile"');
  const tuned = await actuation(home);

  const office = await openComputer();
  await tune(office, "Stable");
  const tried = await actuation(office);
  // This must come before signing in, or the office would find no account with home's profile.
  await carryAccounts(home, office);
  await office.locator(".topbar").getByRole("button", { name: "Log in" }).click();
  await signIn(office, ADDRESS);
  await uploaded(office, "Default profile - Copy");
  // After signing in, the office has home's 8 instead of its own 22.
  expect([tuned, tried, await actuation(office)]).toEqual([8, 22, 8]);

  await carryAccounts(office, home);
  // Writing to storage fires no event in the same page, so this makes home look at the accounts
  // again.
  await home.evaluate(() => dispatchEvent(new Event("online")));
  await home.locator("#profileSelectButton").click();
  await home.locator("#profileSelectMenu").getByText("Default profile - Copy").waitFor();
  expect(await actuation(home)).toBe(8);
});
