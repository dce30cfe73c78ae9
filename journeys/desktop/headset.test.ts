import type { Page } from "playwright";
import { afterAll, beforeAll, expect, it } from "vitest";
import { HeadsetOnWindows } from "../../simulator/windows/headset";
import { SimulatedWindows } from "../../simulator/windows/powershell";
import { useDesktop } from "./desktop";

const desktop = useDesktop();
const headset = new HeadsetOnWindows();
let windows: SimulatedWindows;

beforeAll(async () => {
  windows = await SimulatedWindows.start(headset.play);
});
afterAll(() => windows.stop());

async function openHeadset(page: Page): Promise<void> {
  await page.getByRole("button", { name: "OV Corda Black" }).first().click();
  await page.locator("#ovCordaOutputVolume:enabled").waitFor();
}

it("sets the headset's sound in Windows, and brings it back with its profile", async () => {
  const computer = desktop.computer("win32");
  const first = await desktop.start({ computer, env: windows.env });
  const { page } = first;
  await page.evaluate(() => simulator.plug("OVCORDA"));
  // Found at its start, it is the first thing on the page.
  await page.reload();
  await openHeadset(page);

  const volume = page.getByRole("slider", { name: "Volume" });
  await volume.focus();
  for (let step = 0; step < 24; step += 1) await page.keyboard.press("ArrowLeft");
  await expect.poll(() => headset.endpoints.render.volume).toBe(40);
  await page.getByRole("switch", { name: "Virtual 7.1" }).click();
  await expect.poll(() => headset.settings).toMatchObject({ 2: [1, 2, 5] });
  await page.getByRole("button", { name: "Microphone" }).click();
  await page.getByRole("switch", { name: "Microphone" }).click();
  await expect.poll(() => headset.endpoints.capture.muted).toBe(true);
  await page.getByRole("button", { name: "Equalizer" }).click();
  await page.getByRole("button", { name: "FPS" }).click();
  const fps = { enabled: true, bands: [4, 2, -2, -3, -1, 1, 4, 6, 5, 3] };
  await expect.poll(() => headset.equalizer).toEqual(fps);
  await expect.poll(() => page.getByRole("switch", { name: "Equalizer" }).isEnabled()).toBe(true);
  await first.quit();

  // Another program has been at it.
  headset.endpoints.render.volume = 95;
  headset.endpoints.capture.muted = false;
  Object.assign(headset.equalizer, { enabled: false, bands: new Array(10).fill(0) });
  const second = await desktop.start({ computer, env: windows.env });
  await openHeadset(second.page);
  await expect.poll(() => headset.equalizer).toEqual(fps);
  expect(headset.endpoints).toMatchObject({ render: { volume: 40 }, capture: { muted: true } });
  expect(headset.violations).toEqual([]);
});
