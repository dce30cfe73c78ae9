/*
 * Checks that a keyboard gets its settings back from the profile, and that two profiles don't mix.
 * The actuation value of one key serves as the probe: `tune` changes it with a preset, and
 * `actuation` reads it back. Waiting for entries in the activity log keeps the reads behind the
 * writes.
 */
import { readFile } from "node:fs/promises";
import type { Page } from "playwright";
import { expect, it } from "vitest";
import { actuation, log, plugInstead } from "./desk";
import { addSecondProfile, chooseProfile } from "./profile-menu";
import { useStudio } from "./studio";

const OV75 = "VE75VIRADU";
const studio = useStudio();

const plugOv75 = (page: Page, firmware: string) => plugInstead(page, OV75, { firmware });

/**
 * Returns right after the click on the apply button, without waiting for the keyboard. Callers
 * that read the value next must wait for a log entry first.
 */
async function tune(page: Page, preset: string): Promise<void> {
  await page.locator('.keycap[title^="A ("]').click();
  await page.locator(".trigger-preset", { hasText: preset }).click();
  await page.locator("#applyTriggerButton").click();
}

it("restores a keyboard that was reset on another computer, also after a reload", async () => {
  const page = await studio.open();
  await plugOv75(page, "3.22.13");
  await log(page, "Device profile seeded");
  const factory = await actuation(page);

  await tune(page, "Hairline");
  await log(page, "Trigger synced");
  const chosen = await actuation(page);
  // If the preset left the value as it was, the comparisons below would prove nothing.
  expect(chosen).not.toEqual(factory);

  await plugOv75(page, "3.21.08");
  await log(page, "Profile hardware synchronized");
  expect(await actuation(page)).toEqual(chosen);

  await page.reload();
  await log(page, "Profile ready");
  expect(await actuation(page)).toEqual(chosen);
});

it("keeps two profiles separate when switching, reloading and using a file", async () => {
  const page = await studio.open();
  const active = page.locator("#profileSelectLabel");
  const choose = async (name: string) => {
    await chooseProfile(page, name);
    // The button is disabled while the profile is written to the keyboard.
    await page.locator("#profileSelectButton:enabled").waitFor();
  };
  await plugOv75(page, "3.22.13");
  await log(page, "Device profile seeded");
  await addSecondProfile(page);

  // An edit belongs to the profile that was active, even if the user switches immediately afterwards.
  await tune(page, "Hairline");
  // There is deliberately no wait between the edit and the switch. The value 15 shows that the
  // edit didn't reach the default profile, and the 8 further down that it was kept in the second
  // one.
  await choose("Default profile");
  expect(await actuation(page)).toBe(15);
  await tune(page, "Stable");
  await page.reload();
  await log(page, /Profile (ready|hardware synchronized)/);
  // The reload followed the edit at once, so 22 shows that the edit wasn't lost with the page.
  expect(await actuation(page)).toBe(22);
  await choose("Profile 2");
  expect(await actuation(page)).toBe(8);

  await page.getByRole("button", { name: "Performance", exact: true }).click();
  await page.getByText("Local backup").click();
  // The wait starts before the click and is awaited after it, because the event could otherwise
  // fire before anyone listens.
  const download = page.waitForEvent("download");
  await page.getByRole("button", { name: "Export JSON" }).click();
  const file = await download;
  expect(file.suggestedFilename()).toBe("ve75viradu-profile.json");

  await choose("Default profile");
  expect(await actuation(page)).toBe(22);
  await page.getByLabel("Import JSON").setInputFiles({
    name: "mine.json",
    mimeType: "application/json",
    buffer: await readFile(await file.path()),
  });
  await log(page, "Profile imported");
  // The file came from the second profile, so its 8 replaces the 22 of the default profile. The
  // import changes the settings but not the profile's name.
  expect(await actuation(page)).toBe(8);
  expect(await active.innerText()).toBe("Default profile");
});
