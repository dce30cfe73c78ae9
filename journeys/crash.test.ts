/*
 * Crashes a real Chromium right after a trigger was changed and expects a second one to find the
 * change in localStorage. The test launches its own persistent contexts, because the folder with
 * the browser's data has to outlive the first browser. Both use the same server, since
 * localStorage belongs to an address's origin.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type BrowserContext, chromium, type Page } from "playwright";
import { expect, it, onTestFinished } from "vitest";
import { CHROMIUM_SWITCHES, findChromium, WITHOUT_3D } from "../tools/chromium.mjs";
import { serveStudio } from "../tools/serve/studio.mjs";
import { log, plugInstead } from "./desk";

/** Ends the browser as a crash or a power cut would. */
async function crash(context: BrowserContext, page: Page): Promise<void> {
  // Listens before the command is sent, so the event can't be missed.
  const ended = new Promise((resolve) => context.once("close", resolve));
  const session = await context.newCDPSession(page);
  session.send("Browser.crash").catch(() => {}); // it never answers
  await ended;
}

/** Returns the keyboard's triggers in the stored profile. */
const savedTriggers = (page: Page) =>
  page.evaluate(() => {
    const store = JSON.parse(localStorage.getItem("ov-he-studio-profiles-v1") ?? '{"profiles":[]}');
    const profile = store.profiles.find(({ id }: { id: string }) => id === "default:VE75VIRADU");
    // As text, two readings can be compared with toBe. Without a profile the result is undefined.
    return JSON.stringify(profile?.data.triggers);
  });

it("a setting that was made just before the browser crashed is still in the profile", async () => {
  const folder = mkdtempSync(join(tmpdir(), "studio-"));
  const server = await serveStudio({ simulated: true });
  onTestFinished(async () => {
    await server.close();
    rmSync(folder, { recursive: true, force: true });
  });
  const open = async () => {
    const context = await chromium.launchPersistentContext(folder, {
      executablePath: findChromium(),
      args: [...CHROMIUM_SWITCHES, WITHOUT_3D],
    });
    const page = await context.newPage();
    await page.goto(server.url);
    return { context, page };
  };

  const { context, page } = await open();
  await plugInstead(page, "VE75VIRADU");
  await log(page, "Device profile seeded");
  await page.locator('.keycap[title^="A ("]').click();
  await page.locator(".trigger-preset", { hasText: "Hairline" }).click();
  await page.locator("#applyTriggerButton").click();
  await log(page, "Trigger synced");
  const tuned = await savedTriggers(page);
  // Without this, two missing profiles would count as equal at the end.
  expect(tuned).toBeDefined();
  await crash(context, page);

  const next = await open();
  // Vitest runs these callbacks in reverse order, so this browser closes before the server stops
  // and the folder is deleted.
  onTestFinished(() => next.context.close());
  await expect.poll(() => savedTriggers(next.page)).toBe(tuned);
});
