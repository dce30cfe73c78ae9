/*
 * Drives the lighting section by its own buttons and compares what the page shows with what a
 * simulated keyboard stores. Each test calls `openLighting`, which connects a keyboard, opens the
 * lighting tab and returns helpers bound to that bench. `stored`, `light` and `effect` read the
 * keyboard's memory, while `shown` and `chip` read the page, so a test can tell a previewed color
 * from a written one.
 */
import { afterEach, describe, expect, test, vi } from "vitest";
import type { PlugOptions } from "../../../simulator/firmware";
import type { Memory } from "../../../simulator/he-keyboard/memory";
import { openTestBench } from "../../studio/test/bench";

const OV75 = "VE75VIRADU";
const ALUMINIUM = "DT61USQMHMHEARGB";
const PLASTIC = "DT61USQMHMHEPLRGB";
const ALUMINIUM_FIRMWARE = "VO61USQMJDLHEARGB";
/**
 * The same text as the model key `ALUMINIUM`. One names the chosen model and the other the
 * firmware that is plugged in, so neither can be inferred from the other.
 */
const PLASTIC_FIRMWARE = "DT61USQMHMHEARGB";

afterEach(() => vi.restoreAllMocks());

/** Opens the lighting section with a connected keyboard. Keys are named by their codes. */
async function openLighting(modelKey = OV75, options: PlugOptions = {}) {
  const desk = await openTestBench();
  const { bench, state, dom, page, indexOf } = desk;
  const keyboard = await bench.plug(modelKey, options);
  bench.choose(modelKey);
  expect(await page.connection.connectDevice(false, null, modelKey)).toBe(true);
  // Needed before selecting keys: outside this tab, painting treats the selection as empty and the
  // palette stays hidden.
  page.navigation.setTab("lighting");
  await page.live.syncLiveTriggerTest();

  const memory = () => keyboard.memory() as Memory;
  // A code that the memory doesn't have gives "#", which equals no real color.
  const light = (code: string, layer: 0 | 1) => hexOf(memory().keys[code]?.colors[layer] ?? []);
  /** Returns the colors that the keyboard stores for its keys. */
  const stored = (layer: 0 | 1) => {
    // The knob is left out, here and in the count of colors below.
    const keys = state.layout?.keys.filter(({ code }) => code !== "RotaryKnob") ?? [];
    return Object.fromEntries(keys.map(({ code }) => [code, light(code, layer)]));
  };
  return {
    ...desk,
    keyboard,
    light,
    stored,
    effect: () => memory().lighting.effect,
    shown: (code: string) => state.keyColors.get(indexOf(code)),
    // Replaces the whole selection. Without codes, it deselects everything.
    select(...codes: string[]) {
      state.selected = new Set(codes.map(indexOf));
      page.heWorkspace.renderKeyboard();
    },
    // The palette creates its swatches when it is first shown for a key, so call `select` before
    // looking one up.
    swatch: (color: string) => dom.lightingPalette.querySelector<HTMLElement>(`[data-swatch="${color}"]`),
    /** Returns a button of the palette. */
    act: (name: string) => dom.lightingPalette.querySelector(`[data-lighting-action="${name}"]`),
    effectButton: (mode: number) => dom.lightModes.querySelector<HTMLElement>(`[data-value="${mode}"]`),
    layer: (number: number) => dom.lightingLayerGroup.querySelector(`[data-light-layer="${number}"]`),
    chip: (code: string) => state.keyButtonCache.get(indexOf(code))?.querySelector<HTMLElement>(".paint"),
  };
}

function hexOf(color: readonly number[]): string {
  // Each part takes two digits: [16, 32, 48] becomes "#102030", and a 0 becomes "00".
  return `#${color.map((part) => part.toString(16).padStart(2, "0")).join("")}`;
}

// The extra lights of the space bar follow the firmware and not the chosen model: both rows with
// `ALUMINIUM_FIRMWARE` list four slots, even the one with the `PLASTIC` model.
test.each<[modelKey: string, firmware: string, alsoSpace: string[]]>([
  [OV75, "", []],
  [ALUMINIUM, ALUMINIUM_FIRMWARE, ["slot 114", "slot 115", "slot 117", "slot 118"]],
  [ALUMINIUM, PLASTIC_FIRMWARE, []],
  [PLASTIC, PLASTIC_FIRMWARE, []],
  [PLASTIC, ALUMINIUM_FIRMWARE, ["slot 114", "slot 115", "slot 117", "slot 118"]],
])(
  "%s with firmware %s: the selected keys get the color, and no other key changes",
  async (modelKey, firmware, alsoSpace) => {
    const { page, state, keyboard, select, stored, light, effect, press, swatch, act } = await openLighting(
      modelKey,
      {
        firmware,
      },
    );
    const [before, second] = [stored(0), stored(1)];
    // The same as after a failed read.
    page.readIn.forgetReadSettings();
    // With an empty map, the page no longer knows the colors of the unselected keys. They must
    // still survive the write.
    state.keyColors.clear();
    select("Space", "ShiftRight", "KeyFn");
    await press(swatch("#4aa3ff"), act("apply"));

    const painted = { Space: "#4aa3ff", ShiftRight: "#4aa3ff", KeyFn: "#4aa3ff" };
    // Compares whole layers, so one changed key outside the selection, or any change on the second
    // layer, fails the test.
    expect([stored(0), stored(1)]).toEqual([{ ...before, ...painted }, second]);
    expect(alsoSpace.map((slot) => light(slot, 0))).toEqual(alsoSpace.map(() => "#4aa3ff"));
    expect([effect(), keyboard.violations()]).toEqual([10, []]);
    // The map was emptied above, so a full count means that the page has the colors of the other
    // keys again, not just the three painted ones.
    expect(state.keyColors.size).toBe(state.layout?.keys.filter(({ code }) => code !== "RotaryKnob").length);
  },
);

describe("the other color layer", () => {
  test("is read before it is painted", async () => {
    const { press, layer, act, select, stored, shown } = await openLighting();
    const [first, before] = [stored(0), stored(1)];
    await press(layer(1));
    expect(shown("KeyQ")).toBe(before.KeyQ);
    select("KeyQ");
    await press(act("clear"));
    // Clearing passes no color for the key, which the keyboard stores as black. Only the layer on
    // show may change.
    expect([stored(0), stored(1)]).toEqual([first, { ...before, KeyQ: "#000000" }]);
  });

  test("isn't shown if it can't be read or the user switches back", async () => {
    const { press, layer, effectButton, state, keyboard, shown, stored } = await openLighting();
    await press(effectButton(10));
    keyboard.fail("busy");
    await press(layer(1));
    expect([state.customLightLayer, shown("KeyQ")]).toEqual([0, stored(0).KeyQ]);
    // Both buttons go into one call, for a user who returns to the first layer without waiting for
    // the second.
    await press(layer(1), layer(0));
    expect([state.customLightLayer, shown("KeyQ")]).toEqual([0, stored(0).KeyQ]);
  });
});

test("a color that wasn't applied disappears when the key is deselected", async () => {
  const { page, dom, select, swatch, act, press, chip, shown, stored } = await openLighting();
  const { KeyQ, KeyW } = stored(0);
  select("KeyQ", "KeyW");
  swatch("#7c3cff")?.click();
  // The style reports the color in decimal: 7c is 124, 3c is 60 and ff is 255.
  expect([shown("KeyQ"), chip("KeyQ")?.style.backgroundColor]).toEqual(["#7c3cff", "rgb(124, 60, 255)"]);
  select("KeyW");
  // KeyQ gets its former color back, but KeyW is still selected, so its preview and the color
  // field stay.
  expect([shown("KeyQ"), shown("KeyW"), dom.foregroundColor.value]).toEqual([KeyQ, "#7c3cff", "#7c3cff"]);
  page.selection.clearSelection();
  // Once the last previewed key is given back, the color field returns to the foreground color of
  // the settings.
  expect([shown("KeyW"), dom.foregroundColor.value, stored(0).KeyQ]).toEqual([KeyW, "#ff5a1f", KeyQ]);

  select("KeyQ");
  swatch("#7c3cff")?.click();
  await press(act("apply"));
  page.selection.clearSelection();
  // Applying ends the preview before it writes, so deselecting has nothing left to restore.
  expect([shown("KeyQ"), stored(0).KeyQ]).toEqual(["#7c3cff", "#7c3cff"]);
});

test("colors and effects arrive in the order in which they were chosen, even while the layer is read", async () => {
  const { dom, press, select, swatch, act, effectButton, shown, stored, effect } = await openLighting();
  // Returns the promise without waiting for it, so that the steps below overlap.
  const paint = (code: string, color: string) => {
    select(code);
    return press(swatch(color), act("apply"));
  };
  // KeyQ is painted twice with a read in between. Neither the read nor the first color may win
  // over "#ffe66d".
  const all = [
    paint("KeyQ", "#f31eb9"),
    press(dom.readCustomLightingButton),
    paint("KeyW", "#4aa3ff"),
    paint("KeyQ", "#ffe66d"),
  ];
  // The effect is chosen without a selection here. The next test covers one with selected keys.
  select();
  await Promise.all([...all, press(effectButton(8))]);
  // Each paint asks for effect 10, so the 8 shows that the effect chosen last is also the last one
  // written.
  expect([stored(0).KeyQ, stored(0).KeyW, shown("KeyQ"), shown("KeyW"), effect()]).toEqual([
    "#ffe66d",
    "#4aa3ff",
    "#ffe66d",
    "#4aa3ff",
    8,
  ]);
});

test("choosing an effect while keys are selected doesn't change their colors", async () => {
  const { press, effectButton, select, stored, effect, dom, page } = await openLighting();
  const before = stored(0);
  select("KeyQ", "KeyW");
  await press(effectButton(8));
  expect([effect(), stored(0)]).toEqual([8, before]);
  page.sidePanel.renderAxisBars();
  // The side panel is a second place to choose effects. Here the button is found by its label, and
  // Neon is mode 3.
  await press([...dom.axisBars.children].find(({ textContent }) => textContent === "Neon") ?? null);
  expect([effect(), stored(0)]).toEqual([3, before]);
});

test("sliders and switches are written without changing the keys' colors", async () => {
  const { state, dom, page, keyboard, select, stored, swatch } = await openLighting();
  const before = stored(0);
  select("KeyQ", "KeyW");
  swatch("#7c3cff")?.click();
  dom.lightBrightness.value = "1";
  // Setting `value` from code fires no event, so the test sends the one that a user's drag would
  // cause.
  dom.lightBrightness.dispatchEvent(new Event("input"));
  // This read takes place before the keyboard has the new value.
  page.lighting.ingestLighting({ ...state.lighting, brightness: 3 });
  // The write comes after a delay, hence the polling. The foreground must still be #ff5a1f, as
  // [255, 90, 31]: the previewed violet must not be sent along with the brightness.
  await expect
    .poll(() => (keyboard.memory() as Memory).lighting)
    .toMatchObject({ brightness: 1, effect: 2, foreground: [255, 90, 31] });
  expect(stored(0)).toEqual(before);
  page.selection.clearSelection();
  dom.lightingPower.click();
  await expect.poll(() => (keyboard.memory() as Memory).lighting.on).toBe(false);
  // Reads everything back, so that the controls are checked against the keyboard's values and not
  // the page's own edits.
  await page.readIn.hydrateFromDevice();
  expect([dom.lightingPower.checked, dom.lightBrightness.value]).toEqual([false, "1"]);
});
