/*
 * Checks how keys are parsed, named, selected, shown and converted, mostly with tables of input
 * and expected result. The layouts and the library come from the app's own data files through
 * `stateWithLayout`, so the indexes and sizes below depend on those files. Tests that change the
 * state build their own; the library tests share one and only read it.
 */
import { describe, expect, it } from "vitest";
import { parseDec, parseHex, parseNumericCode } from "../../devices/he-keyboard/numbers";
import { DT61_AL_LAYOUT, DT61_PL_LAYOUT, OV75_RILO_LAYOUT } from "../../registry";
import { hexFromColor, normalizeColor, sanitizedColorMap, sanitizeHexColor } from "./colors";
import { getDisplayKey } from "./display";
import { layoutKeyByIndex } from "./layout";
import { codeForSdkKeyLike, findKeyByCode, keyCodeByHidCode, keyNameByHidCode } from "./library";
import { readSlotInput } from "./number-inputs";
import { getSelectedKeys, keymapUnavailableMessage } from "./roles";
import { toSdkKey } from "./sdk-keys";
import { stateWithLayout } from "./test/state";

const NOTHING = Number.NaN;

// The third reader takes a text as hexadecimal only if it can't be decimal: "51" stays 51, though
// it is 5 * 16 + 1 = 81 in hexadecimal, while "1B" becomes 16 + 11 = 27. Blank and missing values
// give NaN there, so that they differ from a real 0.
it.each([
  // value, parseDec, parseHex, parseNumericCode
  ["0x00", 0, 0, 0],
  ["1B", 1, 27, 27],
  ["f", 0, 15, 15],
  ["51", 51, 81, 51],
  [" 0XE0 ", 0, 224, 224],
  ["-7", -7, 0, -7],
  [12, 12, 12, 12],
  ["none", 0, 0, 0],
  ["", 0, 0, NOTHING],
  [null, 0, 0, NOTHING],
  [undefined, 0, 0, NOTHING],
])("reads %j as decimal %d, hexadecimal %d, either %d", (value, decimal, hexadecimal, either) => {
  expect([parseDec(value), parseHex(value), parseNumericCode(value)]).toEqual([decimal, hexadecimal, either]);
});

// A null index has two meanings, told apart by `ok`: a blank optional field is fine, a bad number
// is not. The limit itself is allowed, so 19 passes with a maximum of 19.
it.each([
  [" 7 ", {}, { ok: true, index: 7 }],
  ["19", { max: 19 }, { ok: true, index: 19 }],
  ["20", { max: 19 }, { ok: false, index: null }],
  ["1.5", {}, { ok: false, index: null }],
  ["", {}, { ok: true, index: null }],
  [" ", { required: true }, { ok: false, index: null }],
])("reads the slot %j with %j", (value, options, result) => {
  expect(readSlotInput({ value }, options)).toEqual(result);
});

describe("layouts", () => {
  // Sizes include the margin of 15: a width of 592 means that the last key ends at 577.
  it.each([
    [DT61_AL_LAYOUT, 592, 212, 122],
    [DT61_PL_LAYOUT, 592, 212, 124],
    [OV75_RILO_LAYOUT, 635, 264.5, 121],
  ])("%s: size, and an Fn key that can be lit but not remapped", (modelKey, width, height, fn) => {
    const state = stateWithLayout(modelKey);
    expect([state.layout?.width, state.layout?.height]).toEqual([width, height]);
    // Fn is added first but expected last, which shows that the result follows the layout and not
    // the order of selection.
    state.selected = new Set([fn, 22]);
    const selectedOn = (activeTab: string) =>
      getSelectedKeys({ ...state, activeTab }).map((key) => key.index);
    expect(selectedOn("keymap")).toEqual([22]);
    expect(selectedOn("lighting")).toEqual([22, fn]);
    expect(keymapUnavailableMessage(state, layoutKeyByIndex(state, fn))).toMatch(/^Fn is firmware-fixed/);
  });

  // Uses the lighting section because it is the less strict one: it accepts Fn, yet still refuses
  // the knob.
  it("never selects the knob", () => {
    const state = { ...stateWithLayout(OV75_RILO_LAYOUT), selected: new Set([15]), activeTab: "lighting" };
    expect(layoutKeyByIndex(state, 15)?.name).toBe("Knob");
    expect(getSelectedKeys(state)).toEqual([]);
  });
});

describe("what a key shows", () => {
  const copy = { name: "Copy", code: "Copy", code1: "13", hidCode: "E0", code3: "6", code4: "0" };
  it.each([
    ["a mapping of the layer", DT61_AL_LAYOUT, "default", "KeyC", "Copy"],
    ["its factory action elsewhere", DT61_AL_LAYOUT, "fn", "KeyC", "KeyC"],
    ["F keys on the fixed Fn layer's number row", DT61_AL_LAYOUT, "fn", "Digit0", "F10"],
    ["its own action where the Fn layer is free", OV75_RILO_LAYOUT, "fn", "Digit0", "Digit0"],
    ["Fn, whatever is stored for it", DT61_AL_LAYOUT, "default", "KeyFn", "KeyFn"],
  ] as const)("%s", (_name, modelKey, layer, code, shown) => {
    const state = { ...stateWithLayout(modelKey), layer };
    const keyOf = (wanted: string) => state.layout?.keys.find((key) => key.code === wanted);
    // Only the default layer gets mappings, so the Fn layer's rows must show factory actions. The
    // Fn key is mapped too, which proves that its fixed role wins over a stored mapping.
    for (const mapped of ["KeyC", "KeyFn"]) state.keyMaps.default.set(keyOf(mapped)?.index ?? -1, copy);
    const key = keyOf(code);
    expect(key && getDisplayKey(state, key).code).toBe(shown);
  });
});

describe("the key library", () => {
  const state = stateWithLayout(OV75_RILO_LAYOUT);

  it.each([
    ["0x29", "Esc", "Escape"],
    [4, "A", "KeyA"],
    [255, "255", ""], // a wheel action has this code, but no key does
    ["?", "?", ""],
    [undefined, "-", ""],
  ])("names the key with usage %j", (usage, name, code) => {
    expect([keyNameByHidCode(state, usage), keyCodeByHidCode(state, usage)]).toEqual([name, code]);
  });

  // The same action must be found from numbers and from texts, where "51" is hexadecimal like
  // 0x51. Copy and Paste differ only in `code3`, so all four parts have to be compared.
  it.each([
    [{ code1: 0, hidCode: 0x51, code3: 0, code4: 0 }, "ArrowDown"],
    [{ code1: "0", hidCode: "51", code3: "0", code4: "0" }, "ArrowDown"],
    [{ code1: 13, hidCode: "E0", code3: 6, code4: 0 }, "Copy"],
    [{ code1: 13, hidCode: 0xe3, code3: 0x0f, code4: 0 }, "LockPC"],
    [{ code1: 13, hidCode: 0xe0, code3: 0x19, code4: 0 }, "Paste"],
    [layoutKeyByIndex(state, 0), ""],
    [null, ""],
  ])("finds the action %j", (key, code) => {
    expect(codeForSdkKeyLike(state, key)).toBe(code);
  });

  // This also proves that no two actions with different codes share the same four parts: the
  // search returns the first match, so the second action would come back with the wrong code.
  it("converts each of its actions for the SDK and back", () => {
    class Key {}
    for (const { keys } of state.fixedGroups) {
      for (const key of keys) {
        expect(codeForSdkKeyLike(state, toSdkKey({ Key: Key as never }, key))).toBe(key.code);
      }
    }
  });

  it("falls back to the layout's own keys", () => {
    expect([findKeyByCode(state, "KeyFn")?.name, findKeyByCode(state, "")]).toEqual(["Fn", null]);
  });
});

it("reads colors in every form and drops invalid ones", () => {
  expect([sanitizeHexColor(" #FF5A1F "), sanitizeHexColor("#fff"), sanitizeHexColor(null, "")]).toEqual([
    "#ff5a1f",
    "#000000",
    "",
  ]);
  expect(normalizeColor({ red: 10 })).toEqual({ r: 10, g: 0, b: 0 });
  expect(normalizeColor({ toHex: () => "#0A0b0c" })).toEqual({ r: 10, g: 11, b: 12 });
  // Channels are limited to 0 to 255 and then rounded: 300 becomes ff, -4 and the missing blue
  // become 00, and 12.6 becomes 13, which is 0d.
  expect([hexFromColor({ r: 300, g: -4 }), hexFromColor({ r: 12.6, g: 0, b: 0 })]).toEqual([
    "#ff0000",
    "#0d0000",
  ]);
  // For a repeated index the later pair wins, and the text "2" counts as the number 2.
  const pairs = [[1, "#111111"], [1, "#222222"], ["2", "#333333"], [null, "#444444"], [3, "red"], [4], "x"];
  expect([...sanitizedColorMap(pairs)]).toEqual([
    [1, "#222222"],
    [2, "#333333"],
  ]);
});
