/*
 * Walks through the studio's screens as a user would and checks each screen together with its
 * address. place joins both into one string, such as "devices /devices", and reaches polls it
 * until it matches, which allows for the time that a change takes. connect is the shared way from
 * the gate to the workspace.
 */
import type { Page } from "playwright";
import { expect, it } from "vitest";
import { useStudio } from "./studio";

const studio = useStudio();

/** Returns the screen that is shown, and the path of its address. */
async function place(page: Page): Promise<string> {
  const surfaces = { gate: "#connectGate", devices: "#deviceHubLibrary", keyboard: "main.workspace" };
  // The first visible surface wins, so the order counts if two are visible at once.
  for (const [name, selector] of Object.entries(surfaces)) {
    if (await page.locator(selector).isVisible()) return `${name} ${new URL(page.url()).pathname}`;
  }
  return "nowhere";
}

const reaches = (page: Page, expected: string) => expect.poll(() => place(page)).toBe(expected);

async function connect(page: Page, modelKey: string): Promise<void> {
  // evaluate waits for the promise, so the device is plugged in and chosen before the click.
  await page.evaluate((key) => simulator.plug(key).then(() => simulator.choose(key)), modelKey);
  await page.locator("#gateConnectButton").click();
  await reaches(page, "keyboard /");
}

it("the user gets from the gate to a keyboard, to all devices and back, with clicks and with the browser's buttons", async () => {
  const page = await studio.open();
  await reaches(page, "gate /");
  await connect(page, "VE75VIRADU");

  // Opens a certain panel, so that the check of data-panel below can show that the workspace comes
  // back as it was left.
  await page.getByRole("button", { name: "Lighting", exact: true }).click();
  await page.locator("#deviceHubButton").click();
  await reaches(page, "devices /devices");
  const card = page.locator("#deviceConnectedGrid .device-card");
  // The list has one pattern, so a second connected card would fail the test too.
  expect(await card.allInnerTexts()).toEqual([expect.stringMatching(/Connected\s+RI75 RO Rilo/)]);

  await card.click();
  await reaches(page, "keyboard /");
  expect(await page.locator(".panel.is-visible:visible").getAttribute("data-panel")).toBe("lighting");
  await page.goBack();
  await reaches(page, "devices /devices");
  await page.goForward();
  await reaches(page, "keyboard /");
});

it("a keyboard's card switches to that keyboard", async () => {
  const page = await studio.open();
  await reaches(page, "gate /");
  await connect(page, "VE75VIRADU");
  await page.locator("#deviceHubButton").click();
  await reaches(page, "devices /devices");

  await page.evaluate(() =>
    simulator.plug("DT61USQMHMHEPLRGB").then(() => simulator.choose("DT61USQMHMHEPLRGB")),
  );
  await page.getByRole("button", { name: "VO61HE-PL Ostrel White" }).click();
  await reaches(page, "keyboard /");
  expect(await page.locator("#deviceName").innerText()).toBe("VO61HE-PL");
  expect(await page.locator("#layoutSelectLabel").innerText()).toBe("VO61HE-PL");

  await page.locator("#deviceHubButton").click();
  await expect.poll(() => page.locator("#deviceConnectedGrid").innerText()).toMatch(/VO61HE-PL Ostrel White/);
  // No click follows the reload: the workspace has to open on its own.
  await page.reload();
  await reaches(page, "keyboard /");
});
