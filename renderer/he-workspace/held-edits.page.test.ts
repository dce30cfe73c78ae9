/*
 * Makes edits while `state.profileBusy` is set, as during a profile load, then clears the flag and
 * checks what became of them. Clicks and inputs are caught on their way down the page and kept
 * with the tab, layers and selected keys of that moment. A timer that checks every 50 ms repeats
 * them once the flag is off, so the results of held edits have to be waited for.
 */
import { expect, test, vi } from "vitest";
import { pause } from "../devices/hid/pause";
import { openTestBench } from "../studio/test/bench";

const MODEL = "VE75VIRADU";

async function openKeyboard() {
  const studio = await openTestBench();
  const { bench, page } = studio;
  await bench.plug(MODEL);
  bench.choose(MODEL);
  expect(await page.connection.connectDevice(false, null, MODEL)).toBe(true);
  return studio;
}

// A click on the switch has already flipped it when the event arrives, but a click on its label
// hasn't, so the wanted state is worked out differently for each.
test.each([
  ["itself", (toggle: HTMLElement) => toggle],
  ["its label", (toggle: HTMLElement) => toggle.closest("label")],
])(
  "a switch that the user turns off with a click on %s while a profile loads is off, whatever the profile has",
  async (_where, find) => {
    const { state, dom, page } = await openKeyboard();
    page.navigation.setTab("lighting");
    const { lightingPower: toggle } = dom;
    const isOn = () => state.lighting.power === 0;
    expect([toggle.checked, isOn()]).toEqual([true, true]);
    state.profileBusy = true;
    find(toggle)?.click();
    // The profile has the light off too.
    state.lighting = { ...state.lighting, power: 1 };
    page.lighting.renderLightingControls();
    state.profileBusy = false;
    // A poll would pass at once, because the switch is already off here. The fixed wait covers
    // several checks of the timer, in which a blindly repeated click would turn the light on
    // again.
    await pause(200);
    expect([toggle.checked, isOn()]).toEqual([false, false]);
  },
);

test("the button of an update works while a profile loads", async () => {
  const { state, dom } = await openKeyboard();
  const open = vi.fn();
  dom.firmwareUpdateButton.addEventListener("click", open);
  dom.firmwareUpdateButton.disabled = false;
  state.profileBusy = true;
  // The firmware card is exempt from waiting, so the listener must run within this call, with the
  // flag still set.
  dom.firmwareUpdateButton.click();
  expect(open).toHaveBeenCalledOnce();
});

test("actions that the user gives keys while a profile loads are on the layers that the user chose", async () => {
  const { state, dom, page, indexOf } = await openKeyboard();
  page.navigation.setTab("keymap");
  const layer = (name: string) => dom.remapPalette.querySelector<HTMLElement>(`[data-remap-layer="${name}"]`);
  const shortcut = (label: string) =>
    [...dom.axisBars.querySelectorAll("button")].find(({ textContent }) => textContent === label);
  state.profileBusy = true;
  page.selection.setGestureSelection([indexOf("KeyF")]);
  shortcut("Tab")?.click();
  // Layer buttons work at once, so Tab waits with the layer shown before and Esc with fn. The
  // repeat visits both layers and then returns to fn, where the user was.
  layer("fn")?.click();
  expect(state.layer).toBe("fn");
  page.selection.setGestureSelection([indexOf("KeyQ")]);
  shortcut("Esc")?.click();
  state.profileBusy = false;
  const codes = () => [
    state.keyMaps.default.get(indexOf("KeyF"))?.code,
    state.keyMaps.fn.get(indexOf("KeyQ"))?.code,
    state.layer,
  ];
  await expect.poll(codes).toEqual(["Tab", "Escape", "fn"]);
});

test.each([
  ["trigger", "#applyTriggerButton", ["#triggerReset", 9]],
  ["performance", "#applyDeadbandButton", ["#deadbandTop", 3]],
  ["lighting", '[data-lighting-action="apply"]', null],
] as const)(
  "a change of a key in %s that waits is made even if the user has gone elsewhere",
  async (tab, button, field) => {
    const { state, page, indexOf } = await openKeyboard();
    const key = indexOf("KeyF");
    page.navigation.setTab(tab);
    page.selection.setGestureSelection([key]);
    const deadband = () => state.deadband.find(({ index }) => index === key);
    // One string covers three kinds of settings, so the same check fits each row. A missing entry
    // becomes null in it, so adding one counts as a change too.
    const settings = () => JSON.stringify([state.triggers.get(key), deadband(), state.keyColors.get(key)]);
    const before = settings();
    state.profileBusy = true;
    if (field) {
      const slider = document.querySelector<HTMLInputElement>(field[0]) as HTMLInputElement;
      slider.value = String(field[1]);
      slider.dispatchEvent(new Event("input", { bubbles: true }));
    } else document.querySelector<HTMLElement>('[data-swatch="#f31eb9"]')?.click();
    document.querySelector<HTMLElement>(button)?.click();
    page.navigation.setTab("keymap");
    state.profileBusy = false;
    await expect.poll(settings, { timeout: 2000 }).not.toBe(before);
  },
);

test("a change that waits is made to all keys if the user has just selected them", async () => {
  const { state, dom, page, indexOf } = await openKeyboard();
  page.navigation.setTab("trigger");
  page.selection.setGestureSelection([indexOf("KeyQ")]);
  state.profileBusy = true;
  // Selecting all works at once, so the two clicks that wait are kept with the full selection, not
  // just Q. Deselecting afterwards can't change that copy.
  dom.triggerSelectAllButton.click();
  dom.triggerPresetGroup.querySelector<HTMLElement>('[data-travel-mm="0.8"]')?.click();
  dom.applyTriggerButton.click();
  dom.triggerDeselectButton.click();
  expect(state.selected.size).toBe(0);
  state.profileBusy = false;
  const travel = (code: string) => state.triggers.get(indexOf(code))?.travel;
  // A travel of 0.8 mm is stored as 8. W shows that the full selection was used, and the size of 0
  // that the user's empty selection came back.
  await expect.poll(() => [travel("KeyQ"), travel("KeyW"), state.selected.size]).toEqual([8, 8, 0]);
});

test.each([
  ["before the keyboard was reset", 1],
  ["while it is reset", 0],
])(
  "keys that are colored during a reset get the colors on the layer that the user chose %s",
  async (_when, first) => {
    const { state, dom, page, indexOf } = await openKeyboard();
    const key = indexOf("KeyF");
    const chooseLayer = (number: number) =>
      dom.lightingLayerGroup.querySelector<HTMLElement>(`[data-light-layer="${number}"]`)?.click();
    page.navigation.setTab("lighting");
    chooseLayer(first);
    await expect.poll(() => state.customLightLayer).toBe(first);
    await page.keymap.inDeviceTurn(async () => {});
    page.selection.setGestureSelection([key]);
    state.profileBusy = true;
    // This click waits too, but its layer number is noted at once, so the swatch and apply clicks
    // are kept for layer 1 whichever layer the state has. If the state has another when they are
    // repeated, layer 1 is chosen first.
    chooseLayer(1);
    dom.lightingPalette.querySelector<HTMLElement>('[data-swatch="#f31eb9"]')?.click();
    dom.lightingPalette.querySelector<HTMLElement>('[data-lighting-action="apply"]')?.click();
    // The keyboard shows the first layer again.
    page.lighting.showLayer(0);
    state.profileBusy = false;
    await expect.poll(() => [state.customLightLayer, state.keyColors.get(key)]).toEqual([1, "#f31eb9"]);
  },
);
