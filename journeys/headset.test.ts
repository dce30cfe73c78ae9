/*
 * Checks that a headset's settings reach the device at once and stay with the profile in which
 * they were made. One long test switches between two profiles, replugs a headset that has been
 * reset, and reloads the page. After each step it compares two switches on the page with the
 * device's memory.
 */
import type { Page } from "playwright";
import { expect, it } from "vitest";
import { plug, unplugAll } from "./desk";
import { addSecondProfile, chooseProfile } from "./profile-menu";
import { useStudio } from "./studio";

const studio = useStudio();

/**
 * These numbers are keys in the headset's memory. The first value stored under each one tells
 * whether the feature is on.
 */
const SURROUND = 2;
const NOISE_REDUCTION = 14;

function hands(page: Page) {
  const held = () =>
    page.evaluate(
      (features) => {
        // Takes the device at the end of the list. If there is none, both features count as off.
        const memory = simulator.devices().at(-1)?.memory() as Record<number, number[]> | undefined;
        return features.map((feature) => memory?.[feature]?.[0] === 1);
      },
      [SURROUND, NOISE_REDUCTION],
    );
  return {
    held,
    /** Expects these settings on the headset and then on the page. */
    async shows(surround: boolean, noiseReduction: boolean) {
      await expect.poll(held).toEqual([surround, noiseReduction]);
      // Playwright returns matches in the order of the page, not of this selector, so the surround
      // switch has to come first there.
      const toggles = page.locator("#ovCordaSurroundToggle, #ovCordaAiNrToggle");
      const states = () =>
        toggles.evaluateAll((all) => all.map((toggle) => (toggle as HTMLInputElement).checked));
      await expect.poll(states).toEqual([surround, noiseReduction]);
    },
    section: (name: string) => page.locator(`[data-rail-item="${name}"]`).click(),
    finish: page.locator("#ovCordaSkinSelectButton"),
    connection: page.locator("#ovCordaConnectionLabel"),
    unplugAll: () => unplugAll(page),
  };
}

it("settings are on the headset at once, and in the profile that was active", async () => {
  const page = await studio.open();
  const { shows, section, finish, connection, unplugAll } = hands(page);
  // The studio starts with a device of its own. Unplugging before it exists would leave it in the
  // list.
  await page.waitForFunction(() => simulator.devices().length > 0);
  await unplugAll();
  await page.evaluate(() => simulator.plug("OVCORDA").then(() => simulator.choose("OVCORDA")));
  await page.locator("#gateConnectButton").click();
  await connection.getByText("Connected", { exact: true }).waitFor({ state: "attached" });
  await page.getByLabel("Virtual 7.1").click();
  await shows(true, false);
  await finish.click();
  await page.getByRole("option", { name: "White" }).click();

  // The second profile starts as a copy of this one and is changed separately.
  await addSecondProfile(page);
  await page.getByLabel("Virtual 7.1").click();
  // Surround was on in the copied profile and is now off in this one only, which the switch back
  // to the default profile confirms.
  await shows(false, false);
  await section("microphone");
  await page.getByLabel("AI noise reduction").click();
  await shows(false, true);

  await chooseProfile(page, "Default profile");
  await shows(true, false);
  await chooseProfile(page, "Profile 2");
  await shows(false, true);

  // The page stays open, and the headset returns with factory settings.
  await unplugAll();
  await connection.getByText("Disconnected").waitFor({ state: "attached" });
  // After the reset, the headset no longer holds the noise reduction setting, so the next check
  // can succeed only if the page sends the profile again.
  await page.evaluate(() => simulator.reset());
  await plug(page, "OVCORDA");
  await shows(false, true);

  await page.reload();
  await page.getByRole("button", { name: "OV Corda White" }).first().click();
  await shows(false, true);
  // White was chosen before the second profile was made, so the copy has it as well.
  expect((await finish.innerText()).trim()).toBe("White");
  expect(await page.evaluate(() => simulator.devices().at(-1)?.violations())).toEqual([]);
});
