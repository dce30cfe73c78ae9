/*
 * Checks how the desktop app finds keyboards and asks about them. Keyboards are plugged in through
 * the simulator inside the page, while the questions appear as message boxes on the simulated
 * desk. What the user has allowed is read back from a file in the app's data folder.
 */
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright";
import { expect, it } from "vitest";
import { type RunningStudio, useDesktop } from "./desktop";

const desktop = useDesktop();

const opens = (page: Page, name: string) =>
  page.locator("#deviceName", { hasText: name }).waitFor({ state: "visible" });
/**
 * Until the app has written the file, this returns an empty list, so a test can poll it right
 * after pressing a button.
 */
const grants = ({ app }: RunningStudio) => {
  const file = join(app.getPath("userData"), "hid-grants.json");
  return existsSync(file) ? JSON.parse(readFileSync(file, "utf8")) : [];
};

it("reports that nothing is plugged in, opens a keyboard automatically, and reconnects it after a restart", async () => {
  const computer = desktop.computer();
  const { page, desk, quit } = await desktop.start({ computer });
  await page.locator("#gateConnectButton").click();
  await page.getByRole("button", { name: "RI75 RO Rilo" }).click();
  (await desk.box("No device found")).press("OK");
  await page.evaluate(() => simulator.plug("VE75VIRADU"));
  await opens(page, "RI75 RO");
  await quit();

  // Nothing is plugged in this time. The keyboard has to come back from what belongs to the same
  // computer, and without a question.
  const second = await desktop.start({ computer });
  await opens(second.page, "RI75 RO");
  expect(second.desk.openBoxes).toEqual([]);
});

it("asks which keyboard to use, and remembers the answer", async () => {
  const studio = await desktop.start();
  const { page, desk } = studio;
  await page.evaluate(() => simulator.plug("VE75VIRADU"));
  await opens(page, "RI75 RO");
  // A second keyboard of the same model leaves the app two equal candidates to ask about.
  await page.evaluate(() => simulator.plug("VE75VIRADU"));
  await page.locator("#deviceHubButton").click();

  const absent = page.getByRole("button", { name: "VO61HE-PL Ostrel White" });
  await absent.click();
  const box = await desk.box("Select keyboard");
  expect(box.buttons).toEqual(["OV75HE (0x2e3c:0xc365)", "OV75HE (0x2e3c:0xc365)", "Cancel"]);
  box.press("Cancel");
  // No other keyboard was chosen, so the page of the connected one opens again.
  await page.locator("#activityLog", { hasText: "No config device selected" }).waitFor({ state: "attached" });
  await opens(page, "RI75 RO");
  await page.locator("#deviceHubButton").click();
  await absent.click();
  (await desk.box("Select keyboard")).press("OV75HE (0x2e3c:0xc365)");
  // The grant holds the ids in decimal: 0x2e3c is 11836 and 0xc365 is 50021.
  await expect.poll(() => grants(studio)).toEqual(["11836|50021|no-serial|OV75HE|no-page:no-usage"]);
});
