/*
 * Hides and shows the desktop window through its menu, close button and tray, and compares the
 * window's visibility with what the page sees in document.hidden.
 */
import { expect, it } from "vitest";
import { useDesktop } from "./desktop";

const desktop = useDesktop();

it("hides in the tray when the page agrees, stays when it doesn't, and comes back", async () => {
  const { page, desk, windows } = await desktop.start();
  // The button is visible before it works.
  await page.waitForFunction(() => performance.getEntriesByName("usable").length > 0);
  const [studio] = windows;

  // With this entry chosen, closing the window is expected to hide it.
  desk.click("menu", "Keep Running in Background");
  studio?.close();
  await expect.poll(() => studio?.isVisible()).toBe(false);
  await expect.poll(() => page.evaluate(() => document.hidden)).toBe(true);

  desk.click("tray", "Open Orvanta Studio");
  await expect.poll(() => page.evaluate(() => document.hidden)).toBe(false);

  // The page refuses by rejecting, and the error's message has to reach the user in the box.
  await page.evaluate(() => {
    window.ovDesktop?.lifecycle?.onPrepareBackground(() =>
      Promise.reject(new Error("A transfer is running.")),
    );
  });
  desk.click("tray", "Hide Orvanta Studio");
  const box = await desk.box("Orvanta Studio must stay open");
  expect(box.message).toBe("A transfer is running.");
  box.press("OK");
  expect(studio?.isVisible()).toBe(true);
});
