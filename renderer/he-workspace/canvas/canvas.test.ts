/*
 * Checks how the 2D keyboard is scaled, labelled, navigated and covered by palettes. Most cases
 * are rows of a table that go straight to the function under test, with a board from the registry
 * or with plain boxes. `keyView` gets its state and facts through the helper `view`.
 */
import { describe, expect, it } from "vitest";
import { DT61_AL_LAYOUT, DT61_PL_LAYOUT, OV75_RILO_LAYOUT } from "../../registry";
import { layoutKeyByIndex } from "../keys/layout";
import { stateWithLayout } from "../keys/test/state";
import { type KeyFacts, keyView } from "./key-view";
import { neighbourKey } from "./neighbour-key";
import { palettePlace } from "./palette-place";
import { canvasScale } from "./scale";
import { keymapTitle } from "./selection-info";

it.each([
  [1270, 1000, { keys: 2, legends: 0.825 }],
  [317.5, 200, { keys: 0.5, legends: 2 }],
  [0, 200, null],
])("fits the 75-size board into %d × %d", (width, height, scale) => {
  // The smaller ratio decides: 1270 / 635 = 2 is below 1000 / 264.5 ≈ 3.8, and 317.5 / 635 = 0.5
  // is below 200 / 264.5 ≈ 0.76. A canvas without width has no scale, hence null and not 0.
  expect(canvasScale({ width, height }, { width: 635, height: 264.5 })).toEqual(scale);
});

describe("what a key shows", () => {
  const AT_REST: KeyFacts = { depth: 0, fullTravel: 40, isPressed: false, points: null, editedPair: null };
  const action = (code: string, more = {}) => ({
    name: code,
    code,
    code1: 0,
    hidCode: 0,
    code3: 0,
    code4: 0,
    ...more,
  });

  function view(index: number, activeTab: string, facts: Partial<KeyFacts> = {}) {
    const state = { ...stateWithLayout(OV75_RILO_LAYOUT), activeTab, selected: new Set([0, 45, 121]) };
    state.keyMaps.default
      .set(45, action("MediaPlayPause"))
      .set(46, action("ArrowRight", { name: "" }))
      .set(48, action("Combo", { name: "L-Ctrl+R-Shift+=+" }))
      .set(47, action("buttonA", { shortLabel: "A", gamepadMode: "xbox" }));
    state.socdList = [{ index: 3, keyCode1: 7, keyCode2: 4, model: 0 }];
    const key = layoutKeyByIndex(state, index);
    if (!key) throw new Error(`No key ${index}`);
    const { classes, press, content } = keyView(state, key, { ...AT_REST, ...facts });
    // Drops the first class, so the tables list only what follows it. Arrays must match in length
    // and order, so a class that is added or moved in `keyView` fails these cases.
    return { ...content, press, classes: classes.split(" ").slice(1) };
  }

  it.each([
    [0, "trigger", "Esc", ["is-selected"]],
    [45, "keymap", "Play", ["is-compact-label", "is-selected", "is-remapped"]],
    [46, "keymap", "Right", ["is-compact-label", "is-remapped"]],
    [47, "keymap", "A", ["is-remapped", "has-gamepad"]],
    [48, "keymap", "C+S+=+", ["is-compact-label", "is-remapped"]],
    [102, "trigger", "Up", []],
    // Selected to change its color. Other sections don't show it as selected.
    [121, "lighting", "Fn", ["is-selected"]],
    [121, "trigger", "Fn", ["is-config-locked"]],
    [15, "lighting", "Knob", ["is-knob", "is-config-locked", "is-compact-label"]],
  ])("key %d in the section %s", (index, tab, label, classes) => {
    expect(view(index, tab)).toMatchObject({ label, classes });
  });

  it.each([
    ["trigger", 14, ["is-depth-active"]],
    ["trigger", 15, ["is-depth-active", "is-actuated"]],
    ["keymap", 40, ["is-depth-active"]],
  ])("in the section %s a press of %d steps", (tab, depth, classes) => {
    // `press` is a percentage of the full travel: one step of 40 is 2.5, so 14 steps give 35 and
    // all 40 give 100. The last case is pressed too, yet gets no `is-actuated` in the keymap
    // section.
    expect(view(68, tab, { depth, isPressed: depth >= 15 })).toMatchObject({ press: depth * 2.5, classes });
  });

  it("marks the keys of an opposing pair, and the pair that is edited", () => {
    // The edited pair is found by its `index`, 3, and not by its position in the list, 0. Key 69
    // lies outside the pair and gets null.
    const pairs = [68, 70, 69].map((index) => view(index, "socd", { editedPair: 3 }).pair);
    expect(pairs).toEqual([{ place: 2, edited: true }, { place: 1, edited: true }, null]);
    expect([view(68, "socd").pair?.edited, view(68, "keymap").pair]).toEqual([false, null]);
  });
});

it.each([
  ["keymap", [], "Choose an action"],
  ["keymap", [46], "Actions for W"],
  ["keymap", [46, 68], "Actions for 2 keys"],
  ["lighting", [121], "Knob actions fixed"],
])("in the section %s the keys %j are titled %s", (activeTab, selected, title) => {
  expect(keymapTitle({ ...stateWithLayout(OV75_RILO_LAYOUT), activeTab, selected: new Set(selected) })).toBe(
    title,
  );
});

it.each([
  [OV75_RILO_LAYOUT, "Escape", "ArrowDown ArrowDown ArrowRight", "KeyQ"],
  [OV75_RILO_LAYOUT, "KeyB", "ArrowDown ArrowRight ArrowRight", "ArrowLeft"],
  [OV75_RILO_LAYOUT, "Delete", "ArrowDown ArrowDown ArrowDown ArrowDown", "ArrowUp"],
  [DT61_AL_LAYOUT, "KeyP", "ArrowUp ArrowUp", null],
  [DT61_PL_LAYOUT, "Space", "ArrowLeft ArrowUp", "KeyX"],
  [DT61_PL_LAYOUT, "Space", "Home", null],
])("%s: from %s the arrows %s lead to %s", (modelKey, from, arrows, to) => {
  const keys = stateWithLayout(modelKey).layout?.keys.filter(({ code }) => !/Fn|Knob/.test(code)) ?? [];
  const start = keys.find(({ code }) => code === from) ?? null;
  // Each arrow starts at the key that the one before reached. Once a step finds no neighbour, null
  // is carried to the end. `Home` is no arrow and leads nowhere.
  const end = arrows.split(" ").reduce((key, arrow) => key && neighbourKey(keys, key, arrow), start);
  expect(end?.code ?? null).toBe(to);
});

describe("a palette next to the selected keys", () => {
  const stage = { width: 1000, height: 500 };
  const palette = { width: 300, height: 200 };
  const key = (left: number, top: number, width = 50) => ({
    left,
    top,
    right: left + width,
    bottom: top + 50,
  });

  // The gap to the key is 14: 250 + 14 = 264 on the right, 700 - 14 - 300 = 386 on the left. The
  // palette is centered on the key, 225 - 100 = 125, but stays 12 from the stage's edge. The notch
  // is 6 less than the distance to the key's center, 100 - 6 = 94, and at least 20, as the corner
  // shows.
  it.each([
    ["in the left half", key(200, 200), { side: "right", left: 264, top: 125, notch: 94 }],
    ["in the right half", key(700, 200), { side: "left", left: 386, top: 125, notch: 94 }],
    ["in the corner", key(0, 0), { side: "right", left: 64, top: 12, notch: 20 }],
    ["across the stage, low", key(20, 400, 960), { side: "above", left: 350, top: 186, notch: 144 }],
    ["across the stage, high", key(20, 50, 960), { side: "below", left: 350, top: 114, notch: 144 }],
  ])("%s", (_name, selected, place) => {
    expect(palettePlace(palette, stage, [selected], selected)).toEqual(place);
  });

  it("covers as few other keys as possible", () => {
    const flat = { width: 860, height: 80 };
    const selected = key(300, 200);
    const rows = [100, 200, 300].flatMap((top) => [key(100, top), key(400, top), key(800, top)]);
    const place = (height: number) => palettePlace(flat, { width: 1000, height }, [selected], selected, rows);
    // Centering would give 325 - 430 = -105, so the left edge stops at 12 and the notch moves to
    // 325 - 12 - 6 = 307. The lowest row ends at 350, which puts the palette at 364.
    expect(place(500)).toMatchObject({ side: "below", left: 12, top: 364, notch: 307 });
    // There is no room below, because the lowest row of keys is covered.
    expect(place(380)).toMatchObject({ side: "above", top: 12 });
  });

  it("points at the anchor and covers none of the selected keys", () => {
    const keys = [key(300, 100), key(360, 300)] as const;
    // The anchor is the second key, so the palette starts at 410 + 14 = 424 and is centered on
    // 325.
    expect(palettePlace(palette, stage, keys, keys[1])).toMatchObject({ side: "right", left: 424, top: 225 });
  });
});
