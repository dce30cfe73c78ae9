/*
 * Checks the first window of the desktop app and what happens when the app is started a second
 * time on the same computer. The second start hands its sign-in address to the first one and ends
 * without a window.
 */
import { expect, it } from "vitest";
import { useDesktop } from "./desktop";

const desktop = useDesktop();

it("the first start shows the studio in its own window, with its version in the title bar", async () => {
  const { page, windows } = await desktop.start();
  await page.locator("#gateConnectButton").waitFor({ state: "visible" });
  await expect.poll(() => page.locator("#desktopTitlebarVersion").textContent()).toMatch(/^v\d+\.\d+\.\d+$/);
  expect(await page.evaluate(() => document.documentElement.className)).toContain("is-desktop-linux");
  expect(windows[0]?.isVisible()).toBe(true);
});

it("a second start with a sign-in passes it to the running studio's page", async () => {
  const computer = desktop.computer();
  const studio = await desktop.start({ computer });
  const callback = "ov-he-studio://auth/callback?code=abc";
  const second = desktop.launch({ computer, flags: [callback] });
  await second.electron.app.ended;
  expect(second.electron.windows).toHaveLength(0);

  // The page starts listening only after the second start has ended, so the address must have been
  // kept for it. If it was lost, this promise would never settle and the test would time out.
  const received = studio.page.evaluate(
    () => new Promise<string>((resolve) => window.ovDesktop?.onAuthCallback?.(resolve)),
  );
  expect(await received).toBe(callback);
});
