/*
 * Checks that a keyboard's profile in the browser's storage isn't lost or overwritten while the
 * keyboard is away, another device is open, or the page is reloaded too early. Both tests begin by
 * tuning the A key and keep the stored profile as text to compare with later. The log lines on the
 * page show when a step has finished, and the keyboard's memory shows which settings it really
 * got.
 */
import type { Page } from "playwright";
import { expect, it } from "vitest";
import { log, plug, plugInstead, unplugAll } from "./desk";
import { useStudio } from "./studio";

const OV75 = "VE75VIRADU";
const SELKA = "SELKA";
const studio = useStudio();

/** Returns the settings of A that the keyboard has. */
const keyA = (page: Page) =>
  page.evaluate(() => {
    // Finds the keyboard by its model, because the mouse may be in the list too. The name is
    // written out since constants of the test don't exist in the page.
    const keyboard = simulator.devices().find(({ modelKey }) => modelKey === "VE75VIRADU");
    const memory = keyboard?.memory() as
      | { keys: Record<string, { trigger: { actuation: number } }> }
      | undefined;
    return memory?.keys.KeyA;
  });

/** Returns the keyboard's settings in the stored profile. */
const saved = (page: Page) =>
  page.evaluate(() => {
    // An empty store has no profiles and would make the next line fail, so the keyboard must have
    // been connected before.
    const store = JSON.parse(localStorage.getItem("ov-he-studio-profiles-v1") ?? "{}");
    const profile = store.profiles.find(({ id }: { id: string }) => id === "default:VE75VIRADU");
    // Only the settings are compared. Other fields, such as the time of the last change, may
    // differ.
    const { triggers, lighting, keyMaps } = profile.data;
    return JSON.stringify({ triggers, lighting, keyMaps });
  });

/** Connects a keyboard and tunes A in its Default profile. */
async function tuneKeyboard(page: Page): Promise<string> {
  await plugInstead(page, OV75, { firmware: "3.22.13" });
  await log(page, "Device profile seeded");
  await page.locator('.keycap[title^="A ("]').click();
  await page.locator(".trigger-preset", { hasText: "Hairline" }).click();
  await page.locator("#applyTriggerButton").click();
  // The profile is read only after the keyboard has the new value, otherwise the text could still
  // hold the old one.
  await log(page, "Trigger synced");
  return saved(page);
}

async function openMouse(page: Page): Promise<void> {
  await page.locator("#deviceConnectedGrid .device-card", { hasText: "Selka" }).click();
  await page.locator("#tormakMouseActionStatus").getByText("connected · settings verified").waitFor();
}

it("a disconnected keyboard keeps its profile while other devices are used, and gets it when it reconnects", async () => {
  const page = await studio.open();
  const settings = await tuneKeyboard(page);
  await plug(page, SELKA);
  await page.locator("#deviceHubButton").click();
  await openMouse(page);

  await page.evaluate(() =>
    simulator
      .devices()
      .find(({ modelKey }) => modelKey === "VE75VIRADU")
      ?.unplug(),
  );
  await page.reload();
  await page.locator("#deviceHubLibrary").waitFor();
  await openMouse(page);
  // A second reload starts the studio once more with the mouse as the device used last and the
  // keyboard still absent.
  await page.reload();
  await page.locator("#deviceHubLibrary").waitFor();
  expect(await saved(page)).toBe(settings);

  // While the mouse's page is open, the keyboard is connected with settings from another computer.
  await openMouse(page);
  await plug(page, OV75, { firmware: "3.21.08" });
  await log(page, "Profile hardware synchronized");
  // The keyboard came with other settings, so the 8 is the tuned value from the profile. The next
  // check shows that nothing went the other way.
  expect((await keyA(page))?.trigger.actuation).toBe(8);
  expect(await saved(page)).toBe(settings);

  // While the mouse's page is open, another window changes the keyboard's profile.
  await page.locator("#deviceHubButton").click();
  await openMouse(page);
  const other = await page.context().newPage();
  // A page of the same origin shares the storage, so it can change the profile like another window
  // of the studio.
  await other.goto(`${studio.url}/data/`);
  await other.evaluate(() => {
    const key = "ov-he-studio-profiles-v1";
    const store = JSON.parse(localStorage.getItem(key) ?? "{}");
    const profile = store.profiles.find(({ id }: { id: string }) => id === "default:VE75VIRADU");
    // Each entry is a pair, and its second part has the settings. The value 12 differs from the
    // tuned 8, so the last check can tell them apart.
    for (const [, trigger] of profile.data.triggers) trigger.travel = 12;
    // One second in the future makes this version newer than the one the first window has.
    profile.updatedAt = new Date(Date.now() + 1000).toISOString();
    localStorage.setItem(key, JSON.stringify(store));
  });
  await other.close();
  await page.locator("#deviceHubButton").click();
  await page.locator("#deviceConnectedGrid .device-card", { hasText: "RI75" }).click();
  await expect.poll(async () => (await keyA(page))?.trigger.actuation).toBe(12);
});

it("reloading the page during its start doesn't empty any profile", async () => {
  const page = await studio.open();
  const settings = await tuneKeyboard(page);
  await unplugAll(page);
  await plug(page, "OVR87");
  await log(page, "Device profile seeded");

  // The last keyboard's profile has to wait until its part of the studio is loaded.
  const part = /bundle\/mechanical-keyboard-/;
  const asked = page.waitForRequest(part);
  // A handler that does nothing leaves the request unanswered, which freezes the start at this
  // point.
  await page.route(part, () => {});
  // Waits only until the new page begins, because its load event may never come while the request
  // hangs.
  await page.reload({ waitUntil: "commit" });
  // The second reload must hit the start while the part is still missing, so the test first waits
  // for its request.
  await asked;
  await page.unroute(part);
  await page.reload();
  await log(page, "OVR87");
  expect(await saved(page)).toBe(settings);
});
