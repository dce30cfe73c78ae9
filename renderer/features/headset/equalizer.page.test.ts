/*
 * Drives the equalizer page through its controls and compares what it shows with what the
 * simulated Windows driver received. `TestWindows` holds the driver's settings, records writes in
 * `changes` and can hold back answers, which lets a test act in the middle of an operation. Tests
 * await `settled` or poll before they check results, because writes and reads finish after the
 * click that caused them.
 */
import { expect, test } from "vitest";
import type { ProfileData } from "../../core/state/profiles";
import { openHeadset } from "./test/open-headset";
import { TestWindows } from "./test/windows";

async function openEqualizer(windows: TestWindows, dongle = false) {
  const page = await openHeadset("equalizer", { windows, dongle });
  const { dom } = page;
  const find = <Kind extends Element>(selector: string) =>
    dom.ovCordaWorkspace.querySelector(selector) as Kind;
  // Adds short ways to reach the equalizer's controls and texts to what `openHeadset` returns.
  return {
    ...page,
    band: (index: number) => find<HTMLInputElement>(`[data-corda-eq-band="${index}"]`),
    preset: (name: string) => find<HTMLButtonElement>(`[data-corda-eq-preset="${name}"]`),
    /** The selected preset and the levels. */
    shown: () => [
      find("[data-corda-eq-preset].is-active").textContent,
      [...dom.ovCordaEqControls.querySelectorAll(".eq-band-value")]
        .map((value) => value.textContent)
        .join(" "),
    ],
    // Status and button label. A hidden button counts as an empty label, because rendering leaves
    // the old text in it.
    driver() {
      const { ovCordaEqDriverStatus: status, ovCordaEqInstallButton: button } = dom;
      return [status.textContent, button.hidden ? "" : button.textContent];
    },
  };
}

const FPS = "+4 +2 -2 -3 -1 +1 +4 +6 +5 +3";

test("a preset switches the equalizer on, and changing a band makes it custom", async () => {
  const windows = new TestWindows();
  windows.equalizer.enabled = false;
  const { dom, preset, band, shown, move, settled, saveActiveProfile } = await openEqualizer(windows);
  expect([dom.ovCordaEqEnabled.checked, band(0).disabled, shown()[0]]).toEqual([false, true, "Flat"]);
  preset("fps").click();
  await settled();
  expect([dom.ovCordaEqEnabled.checked, ...shown()]).toEqual([true, "FPS", FPS]);
  expect(windows.equalizer).toEqual({ enabled: true, bands: [4, 2, -2, -3, -1, 1, 4, 6, 5, 3] });

  // With `false` the slider is only dragged: the page shows +12, but `windows.changes` below has
  // no write for it.
  move(band(0), 12, false);
  expect(shown()).toEqual(["Custom", FPS.replace("+4", "+12")]);
  // The range runs from -20 to 20, so 12 is (12 + 20) / 40 = 80% of the way.
  expect(band(0).style.getPropertyValue("--eq-progress")).toBe("80%");
  move(band(0), -20);
  await settled();
  expect(shown()).toEqual(["Custom", FPS.replace("+4", "-20")]);
  expect(windows.changes).toEqual(["equalizer true 4,2,-2,-3,-1,1,4,6,5,3", "band 0 -20"]);
  // Once for the preset and once for the released slider. The drag saves nothing.
  expect(saveActiveProfile).toHaveBeenCalledTimes(2);
});

test("a band that is moved while a profile is loading is changed in the profile's levels", async () => {
  const windows = new TestWindows();
  const { controller, profiles, band, dom, move, settled } = await openEqualizer(windows);
  const { profileDriver: driver } = controller;
  const data = driver.snapshot() as ProfileData;
  const levels = [4, 2, -2, -3, -1, 1, 4, 6, 5, 3];
  Object.assign(data.ovCorda as object, { equalizer: { enabled: true, bands: levels } });
  // One pass moves a band and the other switches the equalizer off. Both must leave the profile's
  // other levels alone.
  for (const change of [() => move(band(0), 9), () => dom.ovCordaEqEnabled.click()]) {
    // Flat again for each pass, so levels found afterwards must have come from the profile.
    windows.equalizer = { enabled: true, bands: new Array(10).fill(0) };
    profiles.busy = true;
    await driver.apply(data, { silent: true });
    change();
    await driver.sync({ name: "Game", data }, { logResult: true });
    // Band 0 is left out because the first pass changes it.
    expect(windows.equalizer.bands.slice(1)).toEqual(levels.slice(1));
    profiles.busy = false;
    await settled();
  }
  // The second pass applied the profile again, so band 0 is back at 4 instead of the 9 from the
  // first pass, and only the switch differs.
  expect([windows.equalizer.bands[0], windows.equalizer.enabled]).toEqual([4, false]);
});

test("changes made while the driver is writing are shown at once and written together", async () => {
  const windows = new TestWindows();
  const { dom, band, shown, move, settled, saveActiveProfile } = await openEqualizer(windows);
  // Keeps the first write unfinished, so the following moves have to wait.
  windows.holdAnswers();
  move(band(3), 1);
  // The arrow keys change the level one step at a time.
  for (const level of [2, 3]) move(band(3), level);
  move(band(5), -7);
  const levels = "0 0 0 +3 0 -7 0 0 0 0";
  expect(shown()).toEqual(["Custom", levels]);
  // The first write carried only level 1 for band 3. The page must keep showing +3 and not jump
  // back to the driver's answer.
  await windows.answer();
  expect(shown()).toEqual(["Custom", levels]);
  windows.answerAll();
  await settled();
  // Four moves make two writes: the first alone as a single band, and the other three as one
  // complete set with their latest levels.
  expect(windows.changes).toEqual(["band 3 1", "equalizer true 0,0,0,3,0,-7,0,0,0,0"]);
  expect([...shown(), dom.ovCordaEqEnabled.disabled]).toEqual(["Custom", levels, false]);
  expect(saveActiveProfile).toHaveBeenCalled();
});

test("a change that waits while the headset is away for a moment is made when it is back", async () => {
  const windows = new TestWindows();
  const { controller, band, move, settled } = await openEqualizer(windows, true);
  windows.holdAnswers();
  // The read starts while the headset is away. The poll makes sure it has been asked before the
  // headset returns.
  windows.away = "endpoint-unplugged";
  const read = controller.profileDriver.hydrate();
  await expect.poll(() => windows.isAsked).toBe(true);
  windows.away = "";
  // Moved while the read is still pending, so the change has to wait. If the equalizer isn't ready
  // when its turn comes, `write` reads once more before it gives up.
  move(band(0), 9);
  windows.answerAll();
  await read;
  await settled();
  expect(windows.equalizer.bands[0]).toBe(9);
});

test("a slider dragged back to its old value changes nothing", async () => {
  const windows = new TestWindows();
  const { band, move, shown, preset, settled } = await openEqualizer(windows);
  move(band(2), 5, false);
  // 0 is the level the slider started from, so the drag is forgotten and no longer counts as
  // "Custom".
  move(band(2), 0, false);
  preset("bass").click();
  await settled();
  expect(shown()[0]).toBe("Bass Boost");
});

test("if the driver refuses a change, the page says so and shows the driver's settings", async () => {
  const windows = new TestWindows();
  const { dom, state, settled, saveActiveProfile } = await openEqualizer(windows);
  windows.failure = "The driver is busy.";
  dom.ovCordaEqEnabled.click();
  // Cleared right after the click, so that the read after the refused write succeeds and brings
  // back the driver's settings.
  windows.failure = "";
  await settled();
  // The click unchecked the box. It is checked again because the driver still has the equalizer
  // on.
  expect([dom.ovCordaEqEnabled.checked, state.log[0]?.detail]).toEqual([true, "The driver is busy."]);
  expect(saveActiveProfile).not.toHaveBeenCalled();
});

const MISSING = "driver-required";

// Columns: the installer's status, more fields of its answer, the reason that reads give
// afterwards, and the expected status and button. Null means that the equalizer works. The fourth
// row has a driver that claims to need no restart but still isn't found, which must end in
// "Restart Windows" too.
test.each([
  ["cancelled", {}, MISSING, ["Not installed", "Install driver"]],
  ["installed", {}, "", null],
  ["installed", { restartRequired: true }, MISSING, ["Restart Windows", "Install driver"]],
  ["installed", {}, MISSING, ["Restart Windows", "Install driver"]],
  ["installed", { dryRun: true }, MISSING, ["Package verified", "Install driver"]],
  ["unsupported-windows-version", {}, MISSING, ["Windows update required", ""]],
])("the driver's installation: %s %o, then %j", async (status, more, reasonAfterwards, expected) => {
  const windows = new TestWindows();
  windows.noEqualizer = MISSING;
  windows.installation = { status, ...more };
  const { dom, driver, settled } = await openEqualizer(windows, true);
  // Without this, the installation could finish before the poll sees "Installing…".
  windows.holdAnswers();
  dom.ovCordaEqInstallButton.click();
  await expect.poll(driver).toEqual(["Installing…", "Installing…"]);
  // Changed while the installer is still pending, so the read that activates the driver already
  // finds the new condition.
  windows.noEqualizer = reasonAfterwards;
  windows.answerAll();
  // The button is disabled while an operation runs, so this waits for the installation to end.
  await expect.poll(() => dom.ovCordaEqInstallButton.disabled).toBe(false);
  await settled();
  expect(dom.ovCordaEqControls.hidden).toBe(expected !== null);
  if (expected) expect(driver()).toEqual(expected);
});

test("an installation that failed says why", async () => {
  const windows = new TestWindows();
  windows.noEqualizer = MISSING;
  windows.installation = new Error("The download was cut off.");
  const { dom, driver } = await openEqualizer(windows, true);
  dom.ovCordaEqInstallButton.click();
  await expect.poll(() => driver()[0]).toBe("Install failed");
  // The reason is still "driver-required", but the error takes precedence over the text that
  // invites the user to install.
  expect(dom.ovCordaEqDriverHelp.textContent).toBe("The download was cut off.");
});

test("the equalizer is found when the user checks again, and when the headset reconnects", async () => {
  const windows = new TestWindows();
  windows.away = "endpoint-unplugged";
  const { controller, dom, driver, status } = await openEqualizer(windows, true);
  expect(driver()).toEqual(["USB dongle disconnected", "Check again"]);
  const button = dom.ovCordaEqInstallButton;
  // `click()` doesn't move the focus, so the button gets it first, as it would from a keyboard
  // user.
  button.focus();
  button.click();
  await expect.poll(status).toMatch(/^Windows reports OV Corda playback as disconnected/);
  // Still unplugged, so the focus returns to the button for another try.
  await expect.poll(() => document.activeElement).toBe(button);
  windows.away = "";
  button.click();
  // Now the equalizer is ready and the button is hidden, so the focus goes to the switch instead.
  await expect.poll(() => document.activeElement).toBe(dom.ovCordaEqEnabled);

  // If Windows hasn't loaded the driver, it needs a restart.
  windows.noEqualizer = MISSING;
  await controller.reconnect();
  // A plain read with this reason would show "Not installed". The restart text shows that the
  // reconnection was treated as the end of an activation.
  expect(driver()[0]).toBe("Restart Windows");
});
