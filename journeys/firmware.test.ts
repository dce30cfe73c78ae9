/*
 * Checks firmware updates of a simulated keyboard, including two disturbances in the middle of the
 * transfer. A test first changes settings and waits until the keyboard has them, then starts the
 * update and chooses the keyboard again in update mode. The disturbance is installed in the page
 * before that choice, because the transfer follows it. At the end, the keyboard's memory is
 * compared with the settings from before.
 */
import type { Page } from "playwright";
import { expect, it } from "vitest";
import type { Memory } from "../simulator/he-keyboard/memory";
import { plugInstead } from "./desk";
import { useStudio } from "./studio";

const studio = useStudio();

const CALCULATOR = "7,50,0,0";
/**
 * Only the first number of W's action is compared with this.
 */
const MACRO = 16;

/** Returns what the keyboard has stored: its version, polling rate, the action of Q and the type of W's. */
const kept = (page: Page) =>
  page.evaluate(() => {
    // While no keyboard is present, the values are undefined, so polling simply goes on.
    const memory = simulator.devices()[0]?.memory() as Memory | undefined;
    return [memory?.version, memory?.pollRate, memory?.keys.KeyQ?.base.join(), memory?.keys.KeyW?.base[0]];
  });

const title = (page: Page, name: string) => page.getByRole("heading", { name }).waitFor();

/** Waits for the end of the update. On a busy computer, the transfer takes minutes. */
const ready = (page: Page) =>
  page.getByRole("heading", { name: "RI75 RO is ready" }).waitFor({ timeout: 180_000 });

/** Chooses the keyboard in update mode, which the browser treats as a different device. */
async function chooseDevice(page: Page, button: string): Promise<void> {
  // The simulator has to know the answer before the click, because the click makes the page ask
  // for a device.
  await page.evaluate(() => simulator.choose("VE75VIRADU"));
  await page.getByRole("button", { name: button }).click();
}

/**
 * Reloads the page or plugs in a second keyboard during the transfer, from inside the page. On a busy computer, the test
 * itself might only notice the end of the update.
 */
function disturbTransfer(how: "reload" | "second keyboard"): void {
  // Playwright sends this function to the page as text, so it can use only its argument and what
  // exists in the page.
  const percent = document.getElementById("firmwareUpdatePercent") as HTMLElement;
  const watch = new MutationObserver(() => {
    // An empty text counts as 0 and is ignored, as is "9", while "10" sets off the disturbance.
    // The text has to be a bare number: "5%" would become NaN, which is not below 10.
    if (Number(percent.textContent) < 10) return;
    // The number keeps changing, so without this the disturbance would be repeated.
    watch.disconnect();
    if (how === "reload") location.reload();
    else void simulator.plug("VE75VIRADU", { granted: true });
  });
  watch.observe(percent, { childList: true, characterData: true, subtree: true });
}

it("updates an old keyboard and restores its settings, even if the page is reloaded during the update", async () => {
  const page = await studio.open();
  await plugInstead(page, "VE75VIRADU", { firmware: "3.21.08" });
  await page.getByRole("button", { name: "Key mapping" }).click();
  await page.locator('.keycap[title^="Q ("]').click();
  await page.getByRole("tab", { name: "Special" }).click();
  await page.getByRole("button", { name: "Calculator", exact: true }).click();
  await page.locator('[data-remap-action="apply"]').click();
  await page.locator('.keycap[title^="W ("]').click();
  await page.locator('[data-advanced-remap="macro"] summary').click();
  await page.getByRole("button", { name: "Bind Macro" }).click();
  await page.getByRole("button", { name: "Update now" }).click();
  await page.locator("#pollRateGroup").getByText("8K").click();
  // The update may start only when the keyboard has all four values. Otherwise the comparison at
  // the end would say nothing about restoring them.
  await expect.poll(() => kept(page)).toEqual(["3.21.08", 8, CALCULATOR, MACRO]);

  await page.getByRole("button", { name: "Update to 3.22.13" }).click();
  await page.getByRole("button", { name: "Update firmware" }).click();
  await title(page, "Select the unknown device");
  // The keyboard goes away and comes back in update mode. There is nothing to choose until it is
  // back.
  await expect.poll(() => page.evaluate(() => simulator.devices()[0]?.name)).toBeDefined();
  // Starts listening before the disturbance is installed, so the reload can't be missed.
  const reloaded = page.waitForEvent("load");
  await page.evaluate(disturbTransfer, "reload" as const);
  await chooseDevice(page, "Choose unknown device");
  await reloaded;

  // Nobody chooses a device after the reload, so the page has to finish the update by itself.
  await ready(page);
  await page.getByText("Your saved profile settings were restored.").waitFor();
  expect(await kept(page)).toEqual(["3.22.13", 8, CALCULATOR, MACRO]);
  await page.getByRole("button", { name: "Done" }).click();
  await page.locator('.keycap[title^="Calc"]').waitFor();
  expect(await page.evaluate(() => simulator.devices()[0]?.violations())).toEqual([]);
});

it("a second keyboard of the same model, plugged in during the transfer, is left alone", async () => {
  const page = await studio.open();
  await plugInstead(page, "VE75VIRADU", { firmware: "3.21.08" });
  await page.getByRole("button", { name: "Update now" }).click();
  await page.locator("#pollRateGroup").getByText("8K").click();
  await expect.poll(async () => (await kept(page))[1]).toBe(8);
  await page.getByRole("button", { name: "Update to 3.22.13" }).click();
  await page.getByRole("button", { name: "Update firmware" }).click();
  await title(page, "Select the unknown device");
  await page.evaluate(disturbTransfer, "second keyboard" as const);
  await chooseDevice(page, "Choose unknown device");
  await ready(page);
  // This test changes only the polling rate, so the two keys are left out of the comparison.
  expect((await kept(page)).slice(0, 2)).toEqual(["3.22.13", 8]);
  // Zero also proves that the second keyboard was plugged in, since a missing one would give
  // undefined. It was plugged in as already granted, so the page could have used it.
  expect(await page.evaluate(() => simulator.devices()[1]?.exchanges)).toBe(0);
});
