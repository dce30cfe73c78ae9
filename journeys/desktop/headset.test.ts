/*
 * Runs the desktop app against a simulated Windows and checks that headset settings survive
 * quitting, leaving the page and changes from outside. The page's controls lead to scripts that
 * the simulated Windows passes to its play function, and the result is read from the headset
 * object. That object and the simulated Windows are shared by both tests, so a test has to set the
 * values it depends on. The second test also delays the equalizer's script to catch changes that
 * are still on their way.
 */
import type { Page } from "playwright";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from "vitest";
import { HeadsetOnWindows } from "../../simulator/windows/headset";
import { PROGRAMS_START, SimulatedWindows } from "../../simulator/windows/powershell";
import { useDesktop } from "./desktop";

const desktop = useDesktop();
const headset = new HeadsetOnWindows();
let windows: SimulatedWindows;

// The hook below still runs when the tests are skipped, because beforeAll comes before beforeEach.
beforeEach(({ skip }) => skip(!PROGRAMS_START));
beforeAll(async () => {
  windows = await SimulatedWindows.start(headset.play);
});
afterAll(() => windows.stop());
// A test may have replaced this function with one that waits. Left in place, it could block the
// equalizer in the next test.
afterEach(() => {
  windows.play = headset.play;
});

async function openHeadset(page: Page): Promise<void> {
  await page.getByRole("button", { name: "OV Corda Black" }).first().click();
  await page.locator("#ovCordaWorkspace.is-connected").waitFor();
}

/**
 * Returns the computer as well, because a later start needs the same one to find the stored
 * profiles.
 */
async function startWithHeadset() {
  const computer = desktop.computer("win32");
  const first = await desktop.start({ computer, env: windows.env });
  await first.page.evaluate(() => simulator.plug("OVCORDA"));
  // If the headset is found at the start, the page opens with it.
  await first.page.reload();
  await openHeadset(first.page);
  return { computer, first };
}

it("changes the headset's sound in Windows, and restores it with the profile", async () => {
  const { computer, first } = await startWithHeadset();
  const { page } = first;

  const volume = page.getByRole("slider", { name: "Volume" });
  await expect.poll(() => volume.isEnabled()).toBe(true);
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
  // These are the values the FPS button is expected to set. The same list is compared again after
  // the restart.
  const fps = { enabled: true, bands: [4, 2, -2, -3, -1, 1, 4, 6, 5, 3] };
  await expect.poll(() => headset.equalizer).toEqual(fps);
  // The headset can have the new values before the page is ready again, so quitting waits for the
  // switch too. The next test covers quitting earlier.
  await expect.poll(() => page.getByRole("switch", { name: "Equalizer" }).isEnabled()).toBe(true);
  await first.quit();

  // Another program has changed the settings.
  headset.endpoints.render.volume = 95;
  headset.endpoints.capture.muted = false;
  Object.assign(headset.equalizer, { enabled: false, bands: new Array(10).fill(0) });
  const second = await desktop.start({ computer, env: windows.env });
  await openHeadset(second.page);
  await expect.poll(() => headset.equalizer).toEqual(fps);
  // Opening the page never makes the headset louder or quieter.
  expect(headset.endpoints).toMatchObject({ render: { volume: 95 }, capture: { muted: true } });
  expect(headset.violations).toEqual([]);
});

/** Holds back Windows' next answer about the equalizer until the returned function is called. */
function holdDriver(): () => void {
  // The promise below runs its function at once, so the real resolve has replaced this placeholder
  // before holdDriver returns.
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  windows.play = async (run) => {
    // The wait comes before headset.play, so the headset itself stays unchanged until the release.
    // Other scripts pass straight through, and after the release equalizer scripts do too.
    if (run.script === "ov-corda-equalizer") await released;
    return headset.play(run);
  };
  return release;
}

it("saves settings even if the user leaves the page or closes the studio before Windows has them", async () => {
  // The headset is shared with the test above, which leaves the FPS bands on it. Without this
  // reset, the first check for bass 4 could pass without any work.
  Object.assign(headset.equalizer, { enabled: false, bands: new Array(10).fill(0) });
  const { computer, first } = await startWithHeadset();
  const { page } = first;
  const openEqualizer = async () => {
    await page.locator('[data-rail-item="equalizer"]').click();
    await page.getByRole("switch", { name: "Equalizer" }).and(page.locator(":enabled")).waitFor();
  };
  // The hold is set after the section is ready but before the click, so it catches the script that
  // the click causes. The caller gets the release function while the change is still waiting.
  const choose = async (preset: string) => {
    await openEqualizer();
    const release = holdDriver();
    await page.getByRole("button", { name: preset }).click();
    return release;
  };
  // The first band is enough to tell the presets apart: FPS has 4, Voice -2 and Bass Boost 8.
  const bassIs = (level: number) => expect.poll(() => headset.equalizer.bands[0]).toBe(level);
  // Searches the text of the stored entries. The comma after the number matters: a search for 4
  // finds "[4,2" but not "[40,".
  const profileHasBass = (level: number) =>
    page.waitForFunction(
      (bass) => Object.values(localStorage).some((text) => text.includes(`"bands":[${bass},`)),
      level,
    );

  // The user goes to the device list and back.
  const release = await choose("FPS");
  await page.locator("#deviceHubButton").click();
  await openHeadset(page);
  // The answer arrives only after the headset's page has been opened again, so the reopened page
  // must not bring back the old bands.
  release();
  await profileHasBass(4);
  await bassIs(4);

  // Meanwhile the user turns the volume down on the headset itself.
  await page.locator("#deviceHubButton").click();
  // This differs from the volume in the profile. The check for 12 further down shows that no later
  // step has set the old volume again.
  headset.endpoints.render.volume = 12;
  await openHeadset(page);
  // The profile gets this change once it has loaded. Until then, the headset's page would stay open for the next one.
  await openEqualizer();
  await page.getByRole("button", { name: "Voice" }).click();
  await profileHasBass(-2);

  // The user switches to a keyboard, which opens automatically and has its own profiles.
  const releaseAway = await choose("Bass Boost");
  await page.evaluate(() => simulator.plug("VE75VIRADU"));
  await page.locator("#deviceName", { hasText: "RI75 RO" }).waitFor({ state: "visible" });
  // The keyboard's page is already open when the change gets through. It still has to reach the
  // headset and its profile.
  releaseAway();
  await bassIs(8);
  await profileHasBass(8);
  expect(headset.endpoints.render.volume).toBe(12);

  // The studio is closed.
  await page.locator("#deviceHubButton").click();
  await openHeadset(page);
  // The release function is dropped on purpose. This script never gets to the headset, so the -2
  // after the restart can only come from the saved profile.
  await choose("Voice");
  await first.quit();
  windows.play = headset.play;
  const second = await desktop.start({ computer, env: windows.env });
  await second.page.locator("#deviceHubButton").click();
  await openHeadset(second.page);
  await bassIs(-2);
});
