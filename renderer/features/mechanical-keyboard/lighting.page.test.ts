/*
 * Drives the lighting page end to end against a bench keyboard. Each test opens a page through
 * `connect`, uses the page's own controls, and then compares what the keyboard's memory holds,
 * what the keys on screen show and what the log says. Writes run some time after an edit, so the
 * checks that depend on them poll until the expected state appears. The tests share only `leave`,
 * which sends the last opened page to the background when a test ends.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { ProfileDriver } from "../../core/controllers";
import type { ProfileData } from "../../core/state/profiles";
import { pause } from "../../devices/hid/pause";
import { createSurfaces } from "../../studio/navigation/surfaces";
import { openTestBench } from "../../studio/test/bench";
import { wireMechanicalKeyboard } from "../../studio/wiring/mechanical-keyboard";
import { createMechanicalKeyboardController } from ".";

/**
 * Does nothing at first, so that the hook below can run even if no page was opened.
 */
let leave = () => {};
afterEach(() => {
  // Otherwise the previous page would keep playing its effects.
  leave();
  // Removes the `requestAnimationFrame` spy that the last test installs.
  vi.restoreAllMocks();
});

/**
 * Boards keep their backlight in different shapes: `functions`, `light` and `lights` are
 * alternatives, and `lightOf` uses the first one that is present.
 */
interface Memory {
  functions?: Record<number, number>;
  light?: Record<number, number>;
  lights?: Record<number, Record<number, readonly number[]>>;
  colors: readonly Record<string, readonly number[]>[];
}

/** Returns the backlight that the board has. */
function lightOf({ functions, light, lights }: Memory): { mode?: number; brightness?: number } {
  // A nonzero `functions[1]` means off, whatever effect is stored beside it: {1: 1, 2: 15, 3: 2}
  // gives mode 0 and brightness 2. This way "off" is mode 0 in the tests for each shape.
  if (functions) return { mode: functions[1] ? 0 : functions[2], brightness: functions[3] };
  if (light) return { mode: light[2], brightness: light[3] };
  // A missing level gives undefined instead of an error, so a poll simply goes on until the values
  // are there.
  return { mode: lights?.[3]?.[2]?.[0], brightness: lights?.[3]?.[1]?.[0] };
}

async function connect(modelKey: string) {
  const studio = await openTestBench((opened) => ({
    mechanical: createMechanicalKeyboardController(wireMechanicalKeyboard(opened)),
  }));
  const { bench, page, dom, state } = studio;
  // Assigned before the board is plugged in, so the page is also put in the background when
  // connecting fails.
  leave = () => page.mechanical?.setBackgrounded(true);
  const keyboard = await bench.plug(modelKey);
  bench.choose(modelKey);
  // The second argument is the assertion's message, so a failed connection shows the logged
  // reason.
  expect(await page.connection.connectDevice(), state.log[0]?.detail).toBe(true);
  page.view.setKeyboardView("2d");
  page.mechanical?.setTab("lighting");

  const input = (control: HTMLInputElement, value: string | number) => {
    // Setting `value` from code fires no event, so the page's listeners need one dispatched by
    // hand.
    control.value = String(value);
    control.dispatchEvent(new Event("input"));
  };
  // Compares the whole text. An unknown label gives undefined, the click is then skipped, and the
  // test fails at its next check.
  const button = (group: HTMLElement, label: string) =>
    [...group.querySelectorAll("button")].find(({ textContent }) => textContent === label);
  return {
    ...studio,
    keyboard,
    setDeviceSurface: createSurfaces(studio).setDeviceSurface,
    input,
    // Reads the memory anew on each call, which makes it suitable for polling.
    light: () => lightOf(keyboard.memory() as Memory),
    colors: () => (keyboard.memory() as Memory).colors[0] ?? {},
    chooseEffect: (label: string) => button(dom.mechanicalLightModes, label)?.click(),
    paint: (color: string) =>
      dom.mechanicalLightingPalette.querySelector<HTMLElement>(`[data-swatch="${color}"]`)?.click(),
    cap: (index: number) =>
      dom.mechanicalKeyboardCanvas.querySelector<HTMLElement>(`.keycap[data-index="${index}"]`),
    // Each entry becomes one string. `toContain` on the whole list therefore needs an exact entry,
    // while on `told()[0]` it accepts a part of the text.
    told: () => state.log.map(({ message, detail }) => [message, detail].join(": ")),
  };
}

// The columns are the model, the effect's label, the mode number expected in memory and the
// brightness to set. One label can have different numbers: Tide is 15 on OVR61 but 14 on OVR87.
test.each([
  ["OVR61", "Tide", 15, 2],
  ["OVR87", "Tide", 14, 2],
  ["OVR100", "Tide", 15, 2],
  ["OV75PROV2", "Ripple", 6, 30],
  ["VO61PROFACTORY", "Ripple", 6, 30],
  ["VO61PRO", "Starlight", 42, 30],
  ["VO61RPRO", "Ripple", 6, 30],
  ["OV87RPRO", "Ripple", 6, 30],
  ["OV100RPRO", "Ripple", 6, 30],
])(
  "%s gets an effect and its brightness, and can be switched off and on",
  async (modelKey, label, mode, brightness) => {
    const { keyboard, light, dom, input, chooseEffect, told } = await connect(modelKey);
    chooseEffect(label);
    // Waits until the effect is verified, so that the brightness is an edit of its own.
    await expect.poll(told).toContain(`Lighting applied: ${label}`);
    input(dom.mechanicalBrightness, brightness);
    await expect.poll(light).toEqual({ mode, brightness });
    // A click toggles the checkbox and fires `input`, the event that the page listens to.
    dom.mechanicalLightingPower.click();
    await expect.poll(() => light().mode).toBe(0);
    dom.mechanicalLightingPower.click();
    // Switching on must bring back the chosen effect and brightness, not defaults.
    await expect.poll(light).toEqual({ mode, brightness });
    expect(keyboard.violations()).toEqual([]);
  },
);

test("a refused effect is reported and isn't tried again with the next choice", async () => {
  const { keyboard, light, dom, input, chooseEffect, told } = await connect("OVR61");
  // The write itself raises no error here; only reading the backlight back shows that nothing
  // changed.
  keyboard.fail("ignore-write", { times: 4 });
  chooseEffect("Tide");
  await expect.poll(() => told()[0]).toContain("lighting verification failed: mode");
  // The page has returned to the effect that the keyboard still has.
  expect(dom.mechanicalLightModes.querySelector(".is-active")?.textContent).toBe("Static");
  input(dom.mechanicalBrightness, 4);
  // A brightness edit writes the whole backlight. If the page had kept the refused Tide, mode 15
  // would arrive here instead of 1.
  await expect.poll(light).toEqual({ mode: 1, brightness: 4 });
});

test("a key that is colored just before switching profiles doesn't change the next one", async () => {
  const { page, cap, colors, chooseEffect, paint, told } = await connect("OVR61");
  const driver = page.mechanical?.profileDriver as ProfileDriver;
  chooseEffect("Per-key");
  await expect.poll(told).toContain("Lighting applied: Per-key");
  // Taken before the key is painted, so this profile doesn't contain the new color.
  const next = driver.snapshot() as ProfileData;
  const before = colors();
  cap(20)?.click();
  paint("#ffffff");
  // Follows the paint without a wait, so that the color's write can't have finished yet.
  await driver.apply(next, { silent: true });
  await driver.sync({ name: "Next", data: next }, { logResult: false });
  // Leaves time for a late write to arrive. Without the pause, the comparison could pass too
  // early.
  await pause(300);
  expect(colors()).toEqual(before);
});

test.each(["OVR61", "VO61PRO"])(
  "%s forgets its effects while its lights are off, but its profile keeps them",
  async (modelKey) => {
    const { page, dom, input, chooseEffect, told } = await connect(modelKey);
    const driver = page.mechanical?.profileDriver as ProfileDriver;
    // These edits follow each other without waiting, so the keyboard need not have received
    // Breathing before its lights go off.
    chooseEffect("Breathing");
    input(dom.mechanicalColor, "#00e5c0");
    input(dom.mechanicalSpeed, 3);
    dom.mechanicalLightingPower.click();
    // Without any buttons, `at(-1)` is undefined and the click is skipped.
    [...dom.proKnobLightModes.querySelectorAll("button")].at(-1)?.click();
    dom.proKnobLightPower.click();
    await expect.poll(told).toContain("Lighting applied: Off");
    if (modelKey === "VO61PRO") await expect.poll(told).toContain("Edge Light applied: Off");

    // Taken while the lights are off. The mechanical part must come back unchanged from the
    // driver's `hydrate`, `apply` and `sync`.
    const data = driver.snapshot() as ProfileData;
    await driver.hydrate();
    await driver.apply(data, { silent: true });
    await driver.sync({ name: "Dark", data }, { logResult: false });
    expect(driver.snapshot()?.mechanical).toEqual(data.mechanical);
  },
);

test("all keys can be colored at once, but not the knob", async () => {
  const { keyboard, colors, dom, cap, chooseEffect, paint, told } = await connect("OV75PROV2");
  chooseEffect("Per-key");
  await expect.poll(told).toContain("Lighting applied: Per-key");
  dom.mechanicalSelectAll.click();
  paint("#00b8ff");
  await expect.poll(told).toContain("Per-key lighting applied: 81 keys verified.");
  // Arrays in a set are compared by identity, so the colors become strings first. A set with the
  // single entry "0,184,255", which is #00b8ff, proves that the first 81 colors are equal.
  expect(new Set(Object.values(colors()).slice(0, 81).map(String))).toEqual(new Set(["0,184,255"]));

  dom.mechanicalDeselect.click();
  cap(33)?.click();
  paint("#ff2f55");
  paint("#ffffff");
  // Exactly one white entry shows two things: the earlier selection of all keys is gone, and the
  // second of two quick colors wins.
  await expect
    .poll(() => Object.values(colors()).filter((color) => String(color) === "255,255,255"))
    .toHaveLength(1);
  expect(keyboard.violations()).toEqual([]);
});

test("a refused key color is reported, and the page shows the real one", async () => {
  const { keyboard, cap, chooseEffect, paint, told } = await connect("OVR61");
  const shown = (index: number) => cap(index)?.querySelector<HTMLElement>(".paint")?.style.backgroundColor;
  chooseEffect("Per-key");
  await expect.poll(told).toContain("Lighting applied: Per-key");
  const before = shown(20);
  // The count is high so that repeated attempts don't get through during the test.
  keyboard.fail("ignore-write", { times: 10_000 });
  cap(20)?.click();
  paint("#ffffff");
  // The page shows the new color at once, before the keyboard has confirmed it.
  expect(shown(20)).toBe("rgb(255, 255, 255)");
  await expect.poll(() => told()[0]).toContain("OVR61 key 20 color did not verify.");
  expect(shown(20)).toBe(before);
});

test("an R-Pro board shows its keys' colors as soon as the user chooses one", async () => {
  const { light, cap, paint, told, dom, page, chooseEffect } = await connect("OV100RPRO");
  const palette = dom.mechanicalLightingPalette;
  page.mechanical?.setTab("keymap");
  cap(33)?.click();
  page.mechanical?.setTab("lighting");
  chooseEffect("Static");
  // That key was selected in another section.
  expect(palette.hidden).toBe(true);
  cap(33)?.click();
  cap(33)?.click();
  expect(palette.hidden).toBe(false);
  // No per-key effect was chosen, so painting alone has to move the board from Static to mode 253.
  paint("#a855f7");
  await expect.poll(told).toContain("Per-key lighting applied: 1 key verified.");
  await expect.poll(light).toMatchObject({ mode: 253 });
});

test("the page shows the keys' real colors while it is visible and the keyboard reports them", async () => {
  const { keyboard, page, cap, chooseEffect, input, dom, told, setDeviceSurface } =
    await connect("OV75PROV2");
  // Gives undefined only if the cap or its `.paint` element is missing; an element without a color
  // would give an empty string.
  const shown = () => cap(20)?.querySelector<HTMLElement>(".paint")?.style.backgroundColor;
  dom.mechanicalRainbow.click();
  chooseEffect("Static");
  input(dom.mechanicalColor, "#00ff00");
  await expect.poll(shown).toBe("rgb(0, 255, 0)");

  // Counts the exchanges within 250 ms, which is longer than either interval of the live preview.
  // Zero means that nobody is reading.
  const asked = async () => {
    const before = keyboard.exchanges;
    await pause(250);
    return keyboard.exchanges - before;
  };
  page.mechanical?.setTab("macros");
  expect(shown()).toBeUndefined();
  // Polled because a read that was already under way may still be counted the first time.
  await expect.poll(asked).toBe(0);

  page.mechanical?.setTab("lighting");
  await expect.poll(shown).toBe("rgb(0, 255, 0)");
  // The tab remains "lighting" here, so it is the hidden page that has to stop the reading.
  setDeviceSurface("hub");
  await expect.poll(asked).toBe(0);
  setDeviceSurface("studio");
  await expect.poll(asked).toBeGreaterThan(1);
  // A failing read ends the preview for good, so its colors must disappear as well.
  keyboard.fail("refuse-write", { times: 20 });
  await expect.poll(() => told()[0]).toContain("Live RGB Preview stopped");
  expect(shown()).toBeUndefined();
});

test("a reactive effect plays after a press and then stops", async () => {
  const { cap, chooseEffect, told, page, setDeviceSurface } = await connect("OVR61");
  chooseEffect("Reactive");
  await expect.poll(told).toContain("Lighting applied: Reactive");
  const light = () => Number(cap(20)?.querySelector<HTMLElement>(".paint")?.style.opacity);
  const atRest = light();
  expect(page.mechanical?.previewPhysicalKey(20, true)).toBe(true);
  // Checked without waiting: the press has to be drawn before `previewPhysicalKey` returns.
  expect(light()).toBeGreaterThan(atRest + 0.3);
  await expect.poll(light).toBe(atRest);

  const frames = vi.spyOn(window, "requestAnimationFrame");
  // Counts the frames requested within 100 ms. `mockClear` forgets earlier calls but keeps the spy
  // in place.
  const drawn = async () => {
    frames.mockClear();
    await pause(100);
    return frames.mock.calls.length;
  };
  await expect.poll(drawn).toBe(0);

  // Unlike Reactive, this effect runs without key presses, so only hiding the page or leaving the
  // tab stops its frames.
  chooseEffect("Tide");
  await expect.poll(told).toContain("Lighting applied: Tide");
  await expect.poll(drawn).toBeGreaterThan(1);
  setDeviceSurface("hub");
  await expect.poll(drawn).toBe(0);
  setDeviceSurface("studio");
  await expect.poll(drawn).toBeGreaterThan(1);
  page.mechanical?.setTab("typing");
  await expect.poll(drawn).toBe(0);
});
