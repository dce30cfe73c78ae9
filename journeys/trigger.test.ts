/*
 * Changes the trigger settings of simulated keyboards through the page and checks what ends up in
 * the keyboard's own memory. The tests start with openKeyboard, which returns once live depth is
 * reported, then select keycaps, change controls and apply. The page's labels show one side of the
 * result; stored polls the other side, the device's memory. Caps are found by their printed names,
 * such as R-Shift, while the simulator takes codes, such as ShiftRight.
 */
import type { Page } from "playwright";
import { expect, it } from "vitest";
import { plugInstead } from "./desk";
import { useStudio } from "./studio";

const studio = useStudio();

/**
 * The lengths are in the keyboard's steps, not millimeters: with steps of 0.1 mm, an actuation of
 * 15 is 1.5 mm. The mode is 12 after choosing Single RT and 13 after Dual RT.
 */
interface Trigger {
  mode: number;
  actuation: number;
  distances: [number, number];
}

async function openKeyboard(modelKey: string, options: object = {}) {
  const page = await studio.open();
  await plugInstead(page, modelKey, options);
  await liveDepth(page);
  return page;
}

const liveDepth = (page: Page) => page.locator("#activityLog", { hasText: "Live depth ready" }).waitFor();
/**
 * The space and bracket end the name, so that R doesn't also match R-Shift.
 */
const cap = (page: Page, name: string) => page.locator(`.keycap[title^="${name} ("]`);
const press = (page: Page, code: string, millimeters: number) =>
  page.evaluate(([code, depth]) => simulator.devices()[0]?.press(code, depth), [code, millimeters] as const);

/** Expects the settings that the keyboard itself has stored, in its own steps. */
const stored = (page: Page, ...codes: string[]) =>
  expect.poll(() =>
    page.evaluate((codes) => {
      const memory = simulator.devices()[0]?.memory() as
        | { keys: Record<string, { trigger: Trigger }> }
        | undefined;
      return codes.map((code) => {
        const trigger = memory?.keys[code]?.trigger;
        return trigger && [trigger.mode, trigger.actuation, ...trigger.distances].join(" ");
      });
    }, codes),
  );

/**
 * Drags a selection frame from just outside the top left corner of one cap to 5 pixels inside that
 * of the other. Keys in between are caught without being named.
 */
async function frameKeys(page: Page, from: string, to: string): Promise<void> {
  // This waits until the board has its final size.
  await cap(page, to).hover();
  const start = await cap(page, from).boundingBox();
  const end = await cap(page, to).boundingBox();
  if (!start || !end) throw new Error(`${from} and ${to} are not on screen`);
  await page.mouse.move(start.x - 1, start.y - 1);
  await page.mouse.down();
  await page.mouse.move(end.x + 5, end.y + 5, { steps: 4 });
  await page.mouse.up();
}

it.each([
  { modelKey: "VE75VIRADU", step: 0.1 },
  { modelKey: "DT61USQMHMHEARGB", step: 0.1 },
  { modelKey: "DT61USQMHMHEARGB", firmware: "DT61USQMHMHEARGB", step: 0.01 },
  { modelKey: "DT61USQMHMHEPLRGB", step: 0.01 },
  { modelKey: "DT61USQMHMHEPLRGB", firmware: "VO61USQMJDLHEARGB", step: 0.1 },
])(
  "$modelKey with firmware $firmware: W A S D at 0.8 mm, found on the board after a reload",
  async (board) => {
    const { modelKey, firmware, step } = board;
    const page = await openKeyboard(modelKey, firmware ? { firmware } : {});
    const steps = (millimeters: number) => Math.round(millimeters / step);

    await frameKeys(page, "W", "D");
    await cap(page, "R-Shift").click({ modifiers: ["Shift"] });
    await page.locator("#triggerTravel").fill(String(steps(0.8)));
    await page.locator("#applyTriggerButton").click();
    // With steps of 0.1 mm this is "13 8 5 5", and untouched keys stay at "13 15 5 5". With 0.01
    // mm it is "13 80 50 50" and "13 150 50 50".
    const tuned = `13 ${steps(0.8)} ${steps(0.5)} ${steps(0.5)}`;
    const untouched = `13 ${steps(1.5)} ${steps(0.5)} ${steps(0.5)}`;
    await stored(page, "KeyA", "KeyS", "ShiftRight", "KeyQ", "AltRight").toEqual([
      tuned,
      tuned,
      tuned,
      untouched,
      untouched,
    ]);

    await page.reload();
    await liveDepth(page);
    await cap(page, "R-Shift").click();
    expect(Number(await page.locator("#triggerTravelValue").textContent())).toBe(0.8);
    // 1 mm is past the new 0.8 mm but short of the default 1.5 mm, so R-Shift is expected to be
    // active only if the tuned value survived the reload.
    for (const code of ["Space", "ShiftRight"]) await press(page, code, 1);
    await expect.poll(() => page.locator("#liveDepthValue").innerText()).toMatch(/^1\.00? mm$/);
    expect(await page.locator("#triggerStateLabel").textContent()).toBe("Active");
    expect(await page.locator(".keycap.is-depth-active > .keycap-label").allTextContents()).toEqual([
      "R-Shift",
      "Space",
    ]);
    expect(await page.evaluate(() => simulator.devices()[0]?.violations())).toEqual([]);
  },
);

it("in a mixed selection, only changes what the user has set, and keeps it while the window is in the background", async () => {
  const page = await openKeyboard("VE75VIRADU");
  const apply = () => page.locator("#applyTriggerButton").click();

  // The tuner next to a single key has the same controls as the panel.
  await cap(page, "Q").click();
  await page.locator("#triggerPalette").getByRole("radio", { name: "Single RT" }).click();
  await page.locator(".trigger-pop-travel").fill("20");
  await page.locator("#triggerPalette").getByRole("button", { name: "Apply" }).click();
  // Single RT sets both distances to 0, so Q now differs from W in mode, actuation and distances.
  await stored(page, "KeyQ").toEqual(["12 20 0 0"]);

  await page.keyboard.down("Shift");
  await cap(page, "W").click();
  await page.keyboard.up("Shift");
  expect(await page.locator("#triggerTravelValue, #triggerWindowValue").allTextContents()).toEqual([
    "Mixed",
    "Mixed modes",
  ]);
  // Only the mode and the reset distance are set. The actuation is left mixed, so applying must
  // keep 20 for Q and 15 for W.
  await page.locator("#triggerModeGroup").getByRole("radio", { name: "Dual RT" }).click();
  await page.locator("#triggerReset").fill("3");

  const setHidden = (hidden: boolean) =>
    page.evaluate((hidden) => {
      // An own property hides the browser's getter. It must be configurable, or the second call
      // couldn't change the value. The browser sends no event for it, so one is dispatched.
      Object.defineProperty(document, "hidden", { configurable: true, value: hidden });
      document.dispatchEvent(new Event("visibilitychange"));
    }, hidden);
  await press(page, "KeyW", 2);
  await expect.poll(() => page.locator("#liveDepthValue").innerText()).toBe("2.0 mm");
  // The key stays pressed throughout: the depth reads zero while hidden and returns without
  // another press. The edits that aren't applied yet have to outlast this too.
  await setHidden(true);
  await expect.poll(() => page.locator("#liveDepthValue").innerText()).toBe("0.0 mm");
  await setHidden(false);
  await expect.poll(() => page.locator("#liveDepthValue").innerText()).toBe("2.0 mm");

  await apply();
  await stored(page, "KeyQ", "KeyW").toEqual(["13 20 3 3", "13 15 3 3"]);

  await page.locator("#triggerSelectAllButton").click();
  await page.getByRole("button", { name: /Stable/ }).click();
  await apply();
  await stored(page, "KeyQ", "Escape").toEqual(["13 22 8 8", "13 22 8 8"]);
  await page.locator("#triggerDeselectButton").click();
  await cap(page, "Q").click();
  await page.locator("#resetTriggerButton").click();
  // The reset is limited to the selection: Q goes back to its defaults, Escape keeps the preset's
  // values.
  await stored(page, "KeyQ", "Escape").toEqual(["13 15 5 5", "13 22 8 8"]);
});

it("handles a cable that is pulled while a slider moves", async () => {
  const page = await openKeyboard("VE75VIRADU");
  await frameKeys(page, "W", "D");
  const slider = await page.locator("#triggerTravel").boundingBox();
  if (!slider) throw new Error("There is no slider");
  const moveTo = (share: number) =>
    page.mouse.move(slider.x + slider.width * share, slider.y + slider.height / 2, { steps: 5 });
  await moveTo(0.4);
  await page.mouse.down();
  await moveTo(0.6);
  await page.evaluate(() => simulator.devices()[0]?.unplug());
  await moveTo(0.8);
  await page.mouse.up();
  await page.locator("#connectGate").waitFor();

  await page.evaluate(() => simulator.plug("VE75VIRADU"));
  await page.locator("#connectGate").waitFor({ state: "hidden" });
  await press(page, "KeyW", 1.2);
  await expect.poll(() => page.locator("#liveDepthValue").innerText()).toBe("1.2 mm");
  // The slider moved but Apply wasn't clicked, so W has the defaults. Reading 1.2 mm first shows
  // that live depth works again.
  await stored(page, "KeyW").toEqual(["13 15 5 5"]);
});

it("during calibration, keys have no other effect; polling rate and deadbands are saved", async () => {
  const page = await openKeyboard("DT61USQMHMHEARGB");
  await page.getByRole("button", { name: "Performance", exact: true }).click();
  await page.locator("summary", { hasText: "Calibration" }).click();
  await page.locator("#startCalibrationButton").click();
  await expect.poll(() => page.locator("#stopCalibrationButton").isEnabled()).toBe(true);

  // Maps the typed key to the simulator's code. In a browser Tab moves the focus, Space and Enter
  // can press a focused button and F5 reloads, none of which may happen during calibration.
  const keys = { Tab: "Tab", Space: "Space", Enter: "Enter", F5: "KeyFn" };
  for (const [typed, code] of Object.entries(keys)) {
    await press(page, code, 4);
    await page.keyboard.press(typed);
  }
  await expect.poll(() => page.locator('.keycap[style*="--press: 100%"]').count()).toBe(4);
  for (const code of Object.values(keys)) {
    await page.evaluate((code) => simulator.devices()[0]?.release(code), code);
  }
  await expect.poll(() => page.locator("#calibrationCount").textContent()).toBe("4 of 61 keys");
  expect(await page.locator(".keycap.is-calibrated").count()).toBe(4);
  await page.locator("#stopCalibrationButton").click();
  await expect.poll(() => page.locator("#calibrationStatus").textContent()).toBe("Ready");

  await page.locator("#pollRateGroup").getByRole("button", { name: "8K" }).click();
  await page.locator("#deadbandBottom").fill("3");
  await page.locator("#applyDeadbandButton").click();
  // The log entry has to come before the reload, which could otherwise cut off the saving.
  await expect.poll(() => page.locator("#activityLog").innerText()).toContain("Deadband synced");
  await page.reload();
  await expect.poll(() => page.locator("#activityLog").innerText()).toContain("Live depth ready");
  expect(await page.locator("#pollRateGroup .is-active").textContent()).toBe("8K");
  expect(await page.locator("#deadbandBottom").inputValue()).toBe("3");
});
