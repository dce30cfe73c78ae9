/*
 * Checks that key colors, light layers and effects agree in three places: the simulated keyboard's
 * memory, the page's state and the current profile. The tests start from openDesk, act through the
 * page's controls or the profile methods, and then compare the three places with lit() or pick
 * values out of memory() and state. The clock is faked, so waits go through passing and until. The
 * later tests look at the same agreement through .bin export and import, and the last one checks
 * when an export happens relative to a lost write.
 */
import { afterEach, beforeEach, expect, inject, test, vi } from "vitest";
import type { HeKeyboard } from "../../../../simulator/he-keyboard/firmware";
import type { HeSdkManager } from "../../../devices/he-keyboard/sdk-types";
import { passing, until } from "../../../studio/test/time";
import { openKeyboardDesk } from "../test/keyboard-desk";

// The fake clock has to be in place before a test sets a timer. Otherwise the 4000 ms wait in
// settled would run in real time.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  // Some spies sit on shared objects such as HTMLAnchorElement.prototype and would carry over into
  // the next test.
  vi.restoreAllMocks();
});

/**
 * These colors are lowercase because they are compared as text with the hex strings that lit()
 * builds, and because they are used in data-swatch selectors.
 */
const BLUE = "#4aa3ff";
const PINK = "#f31eb9";

/**
 * Opens a keyboard with two profiles. "Few" has one painted key under an effect. "Blue" is active before it and shows
 * all keys in blue.
 */
async function openDesk() {
  const desk = await openKeyboardDesk();
  const { dom, page, press, profiles, state, memory, indexOf, keyboard } = desk;
  const data = profiles.snapshotProfileState();
  const lighting = data.lighting as object;
  // The knob gets no blue entry, and lit() skips codes that aren't in this list when it reads the
  // keyboard.
  const keys = (state.layout?.keys ?? []).filter(({ code }) => code !== "RotaryKnob");
  const blue = keys.map(({ index }) => [index, BLUE]);
  // Both profiles spread the same snapshot, so they differ only in key colors and in the effect.
  // Mode 10 is the one in which light() returns "colors" in the tests below.
  state.profiles.push(
    { id: "few", name: "Few", data: { ...data, keyColors: [[indexOf("KeyQ"), PINK]] } },
    { id: "blue", name: "Blue", data: { ...data, lighting: { ...lighting, mode: 10 }, keyColors: blue } },
  );
  // The order matters: "blue" puts its colors on the keyboard first. "few" then runs under an
  // effect, for which writeLighting sends no key colors, so blue leftovers are what a later write
  // has to replace.
  for (const id of ["blue", "few"]) expect(await passing(profiles.selectLocalProfile(id))).toBe(true);
  page.navigation.setTab("lighting");

  // Turns pairs of index and color into an object by key code, so that the order of the pairs
  // doesn't affect a comparison.
  const named = (colors: Iterable<readonly [number, string]>) =>
    Object.fromEntries(
      [...colors].map(([index, color]) => [keys.find((key) => key.index === index)?.code, color]),
    );
  const act = (name: string) => dom.lightingPalette.querySelector(`[data-lighting-action="${name}"]`);
  return {
    ...desk,
    act,
    keys,
    async paint(code: string, color: string): Promise<void> {
      // The selection goes straight into the state and replaces the former one, so exactly one key
      // is painted. The render follows before the palette is used.
      state.selected = new Set([indexOf(code)]);
      page.heWorkspace.renderKeyboard();
      await passing(press(dom.lightingPalette.querySelector(`[data-swatch="${color}"]`), act("apply")));
    },
    chooseEffect: (mode: number) =>
      passing(press(dom.lightModes.querySelector<HTMLElement>(`[data-value="${mode}"]`))),
    /** Returns the lit keys: on the keyboard, on the page and in the profile. */
    lit: () => [
      Object.fromEntries(
        Object.entries(memory().keys).flatMap(([code, { colors }]) => {
          // The bytes 0xf3, 0x1e, 0xb9 become "#f31eb9". The padding keeps a part below 16 at two
          // digits, so 10 gives "0a". Index 0 means that this reads the first layer, whichever
          // layer is visible.
          const color = `#${colors[0].map((part) => part.toString(16).padStart(2, "0")).join("")}`;
          return color === "#000000" || !keys.some((key) => key.code === code) ? [] : [[code, color]];
        }),
      ),
      named(state.keyColors),
      named(profiles.currentProfile()?.data.keyColors as [number, string][]),
    ],
    /** Returns what the user sees on the keyboard. */
    light: () => (keyboard.firmware as HeKeyboard).light,
    /** Waits until the page has checked its last changes. */
    settled: () => passing(new Promise((resolve) => setTimeout(resolve, 4000))),
  };
}

const onAll = <Value>(value: Value) => [value, value, value];

test("a painted key keeps the profile's other colors, even after another profile", async () => {
  const { paint, lit, profiles, settled, state } = await openDesk();
  // The second round repaints the same key after "blue" has been on the keyboard, so it starts
  // from what the profile brought back.
  for (const color of ["#a4ffcb", "#ffe66d"]) {
    await paint("KeyF", color);
    await settled();
    expect(lit()).toEqual(onAll({ KeyQ: PINK, KeyF: color }));
    expect(await passing(profiles.selectLocalProfile("blue"))).toBe(true);
    expect(await passing(profiles.selectLocalProfile("few"))).toBe(true);
  }
  // The colors must have held at the first write. A repeat would give the right end result too,
  // and only the log tells them apart.
  expect(state.log.map(({ message }) => message)).not.toContain("Key lighting written again");
});

test("after a factory reset, the factory's colors are neither shown nor lit", async () => {
  const { dom, paint, chooseEffect, lit, profiles, settled, light } = await openDesk();
  // The promise is kept and awaited later, because the reset waits for the confirmation that is
  // clicked below.
  const reset = profiles.factoryResetKeyboard();
  await until(() => !dom.factoryResetOverlay.hidden);
  dom.confirmFactoryResetButton.click();
  expect(await passing(reset)).toBe(true);
  // Mode 10 makes the key colors visible, so a factory color that was left over would show up
  // here.
  await chooseEffect(10);
  expect([lit(), light()]).toEqual([onAll({}), "colors"]);
  await paint("KeyF", PINK);
  await settled();
  expect(lit()).toEqual(onAll({ KeyF: PINK }));
});

test.each(["paint", "chooseEffect"] as const)(
  "if the keyboard ignores new colors (%s), the profile keeps its own, and the keyboard gets them a moment later",
  async (change) => {
    const desk = await openDesk();
    // It only takes the effect.
    const colors = vi.spyOn(desk.state.manager as HeSdkManager, "setCustomLighting");
    // The first two calls report success without writing anything. After that the spy falls
    // through to the real method, so a later write reaches the keyboard.
    for (let attempt = 0; attempt < 2; attempt += 1) colors.mockResolvedValueOnce({ success: true });
    if (change === "paint") await desk.paint("KeyF", PINK);
    else await desk.chooseEffect(10);
    expect(desk.logged(change === "paint" ? "Key lighting failed" : "Lighting failed")).toMatch(
      /^Not changed/,
    );
    await desk.settled();
    // KeyF is absent in both cases: the failed paint was dropped, while the profile's own KeyQ
    // arrived with a later write.
    expect([desk.lit(), desk.light()]).toEqual([onAll({ KeyQ: PINK }), "colors"]);
  },
);

test("a key that is cleared while an effect is running doesn't end the effect", async () => {
  const { act, press, lit, light, state, page, indexOf } = await openDesk();
  state.selected = new Set([indexOf("KeyQ")]);
  page.heWorkspace.renderKeyboard();
  await passing(press(act("clear")));
  // Clearing the only painted key leaves an empty map in all three places, and the effect still
  // runs.
  expect([lit(), light()]).toEqual([onAll({}), "effect"]);
});

test("the profile's colors are still there after a look at the other layer", async () => {
  const { dom, press, lit, light } = await openDesk();
  const layer = (number: number) => dom.lightingLayerGroup.querySelector(`[data-light-layer="${number}"]`);
  await passing(press(layer(1)));
  await passing(press(layer(0)));
  expect([lit(), light()]).toEqual([onAll({ KeyQ: PINK }), "effect"]);
});

test("a profile keeps the colors of both layers, even after another profile", async () => {
  const { dom, press, paint, profiles, state, memory, indexOf, settled } = await openDesk();
  const show = (layer: number) =>
    passing(press(dom.lightingLayerGroup.querySelector(`[data-light-layer="${layer}"]`)));
  // Pairs the page's color with the keyboard's bytes for the layer that the keyboard itself
  // reports as visible. The empty object covers a key without an entry in memory.
  const shown = () => {
    const { colors } = memory().keys.KeyF ?? {};
    return [state.keyColors.get(indexOf("KeyF")), colors?.[memory().lighting.layer]];
  };
  await paint("KeyF", "#a4ffcb");
  await show(1);
  await paint("KeyF", "#ffe66d");
  // Both layers are visited under each profile. The loop ends on "few" with layer 1 visible, which
  // is why #ffe66d is expected first.
  for (const id of ["blue", "few"]) {
    expect(await passing(profiles.selectLocalProfile(id))).toBe(true);
    await show(0);
    await show(1);
  }
  expect(shown()).toEqual(["#ffe66d", [0xff, 0xe6, 0x6d]]);
  await show(0);
  await settled();
  expect(shown()).toEqual(["#a4ffcb", [0xa4, 0xff, 0xcb]]);
});

test("the keyboard shows the layer that the page and the profile show", async () => {
  const { dom, press, chooseEffect, memory, profiles } = await openDesk();
  await chooseEffect(10);
  const before = memory().keys.KeyF?.colors;
  await passing(press(dom.lightingLayerGroup.querySelector('[data-light-layer="1"]')));
  // Switching layers must change only the visible layer. The stored colors of KeyF have to be the
  // same as before, in both layers.
  expect([memory().lighting.layer, memory().keys.KeyF?.colors]).toEqual([1, before]);
  expect(profiles.currentProfile()?.data.customLightLayer).toBe(1);
});

test("a layer that the keyboard forgets is shown again, and after the second time the page shows the other one", async ({
  skip,
}) => {
  skip(inject("answersLeast"), "The module doesn't report the visible layer.");
  const { dom, state, press, paint, memory, keyboard, settled, indexOf } = await openDesk();
  const choose = (layer: number) =>
    passing(press(dom.lightingLayerGroup.querySelector(`[data-light-layer="${layer}"]`)));
  const shown = () => [memory().lighting.layer, state.customLightLayer, state.keyColors.get(indexOf("KeyF"))];
  const hasLogged = (words: string) => state.log.some(({ message }) => message.includes(words));
  await paint("KeyF", BLUE);
  await choose(1);
  await paint("KeyF", PINK);
  await settled();
  // This snapshot has layer 1 visible and both layers painted, so restoring it undoes only the
  // later switch to layer 0.
  const before = memory();
  // Cloned because the snapshot is restored twice, and the firmware may change the object that it
  // is given.
  const forget = () => keyboard.firmware.restore(structuredClone(before));
  await choose(0);
  forget();
  await until(() => hasLogged("written again"));
  expect(shown()).toEqual([0, 0, BLUE]);
  // After a second loss the page gives in and follows the keyboard to layer 1, with that layer's
  // color.
  forget();
  await until(() => hasLogged("not kept"));
  expect(shown()).toEqual([1, 1, PINK]);
  // Giving in must not block the choice: layer 0 can be selected again.
  await choose(0);
  expect(shown()).toEqual([0, 0, BLUE]);
});

test("a color that wasn't applied is neither saved nor written with another change", async () => {
  const { dom, state, page, indexOf, press, chooseEffect, lit, settled } = await openDesk();
  // Presses a swatch without "apply", so the color is only a trial.
  const tryColor = () => {
    state.selected = new Set([indexOf("KeyF")]);
    page.heWorkspace.renderKeyboard();
    return passing(press(dom.lightingPalette.querySelector(`[data-swatch="${BLUE}"]`)));
  };
  await tryColor();
  await chooseEffect(3);
  expect(lit()[2]).toEqual({ KeyQ: PINK });
  await chooseEffect(10);
  expect([lit()[0], lit()[2]]).toEqual([{ KeyQ: PINK }, { KeyQ: PINK }]);
  // The page's own map is compared only after the selection is cleared. Until then the test checks
  // just the keyboard and the profile.
  page.selection.clearSelection();
  await settled();
  expect(lit()).toEqual(onAll({ KeyQ: PINK }));
});

test("reading the key colors under an effect doesn't replace the profile's", async () => {
  const { dom, press, lit } = await openDesk();
  await passing(press(dom.readCustomLightingButton));
  // The keyboard's map is left out, because under an effect it need not hold this profile's
  // colors.
  expect(lit().slice(1)).toEqual([{ KeyQ: PINK }, { KeyQ: PINK }]);
});

test("the rainbow stays off, even if the keyboard reports another value for its effect", async () => {
  const { dom, page, chooseEffect, settled, profiles } = await openDesk();
  dom.fullColorToggle.click();
  await chooseEffect(3);
  await settled();
  expect(dom.fullColorToggle.checked).toBe(false);
  await chooseEffect(2);
  expect(profiles.currentProfile()?.data.lighting).toMatchObject({ mode: 2, fullColor: 0 });
  // A fresh read of the device must not carry its own fullColor value into the profile either.
  await passing(page.readIn.readDevice());
  expect(profiles.currentProfile()?.data.lighting).toMatchObject({ mode: 2, fullColor: 0 });
});

test("a .bin file has the profile's key colors, even while an effect is running", async () => {
  const { dom, press, lit, light, settled } = await openDesk();
  vi.spyOn(HTMLAnchorElement.prototype, "click").mockReturnValue();
  await passing(press(dom.hardwareExportProfileButton));
  await settled();
  // The export has brought the profile's colors onto the keyboard, yet the effect is still the one
  // that runs.
  expect([lit(), light()]).toEqual([onAll({ KeyQ: PINK }), "effect"]);
});

test.each([3, 10])("a .bin file has the profile's colors of both layers (effect %i)", async (effect) => {
  const { dom, press, paint, chooseEffect, profiles, state, indexOf, settled } = await openDesk();
  const files: Blob[] = [];
  vi.spyOn(HTMLAnchorElement.prototype, "click").mockReturnValue();
  // push returns the new length, so the first file gets the address "blob:1", and the file itself
  // is kept for the import below.
  vi.spyOn(URL, "createObjectURL").mockImplementation((file) => `blob:${files.push(file as Blob)}`);
  const show = (layer: number) =>
    passing(press(dom.lightingLayerGroup.querySelector(`[data-light-layer="${layer}"]`)));
  const colors = ["#a4ffcb", "#ffe66d", "#4aa3ff", "#f31eb9"];
  for (const id of ["few", "blue"]) {
    expect(await passing(profiles.selectLocalProfile(id))).toBe(true);
    await chooseEffect(effect);
    // Layer 0 comes last, so each profile is left with that layer visible.
    for (const layer of [1, 0]) {
      await show(layer);
      // pop takes from the end: "few" gets #f31eb9 on layer 1 and #4aa3ff on layer 0, then "blue"
      // gets #ffe66d and #a4ffcb.
      await paint("KeyF", colors.pop() as string);
    }
  }
  expect(await passing(profiles.selectLocalProfile("few"))).toBe(true);
  await settled();
  await passing(press(dom.hardwareExportProfileButton));
  await until(() => files.length > 0);
  expect(await passing(profiles.selectLocalProfile("blue"))).toBe(true);
  const chosen = new DataTransfer();
  chosen.items.add(new File(files, "few.bin"));
  dom.hardwareImportProfileInput.files = chosen.files;
  // Assigning files from a script fires no event, so the change has to be sent by hand.
  dom.hardwareImportProfileInput.dispatchEvent(new Event("change"));
  await until(() => state.log[0]?.message === "Hardware profile import synced");
  await settled();
  // Another profile replaces the second layer on the keyboard.
  expect(await passing(profiles.selectLocalProfile("few"))).toBe(true);
  await show(1);
  await paint("KeyF", "#a4ffcb");
  expect(await passing(profiles.selectLocalProfile("blue"))).toBe(true);
  // Read before the switch to layer 1, because both values change with it. The expected colors are
  // those of "few", now held by "blue".
  const shown = [state.customLightLayer, state.keyColors.get(indexOf("KeyF"))];
  await show(1);
  expect([...shown, state.keyColors.get(indexOf("KeyF"))]).toEqual([0, "#4aa3ff", "#f31eb9"]);
});

test("a .bin file has the last change, even if the keyboard has just lost it", async () => {
  const { dom, press, page, keyboard, memory, state } = await openDesk();
  const held: boolean[] = [];
  const manager = state.manager as HeSdkManager;
  // Records whether SOCD is on at the moment of the export, since a later look could miss a repair
  // that came too late.
  vi.spyOn(manager, "exportProfile").mockImplementation(async () => {
    held.push(memory().socd.on);
    return new Blob();
  });
  vi.spyOn(HTMLAnchorElement.prototype, "click").mockReturnValue();
  keyboard.fail("forgotten-write");
  await passing(page.socd.applySocdPower(true));
  await passing(new Promise((resolve) => setTimeout(resolve, 600)));
  await passing(press(dom.hardwareExportProfileButton));
  await until(() => held.length > 0);
  // One entry that is true means a single export, made after the lost write had been restored.
  expect(held).toEqual([true]);
});
