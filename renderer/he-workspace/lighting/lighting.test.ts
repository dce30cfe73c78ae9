/*
 * Checks, without a page, which effects are offered for a keyboard's list and how key colors are
 * read from data of different shapes. The layouts are real ones from the registry.
 */
import { expect, test } from "vitest";
import { HE_LIGHT_EFFECTS } from "../../devices/he-keyboard/light-effects";
import { DT61_AL_LAYOUT, OV75_RILO_LAYOUT } from "../../registry";
import { stateWithLayout } from "../keys/test/state";
import { boardColors, keyColorsFrom } from "./key-colors";
import { offeredEffects } from "./offered-effects";

test("the list has the keyboard's own effects, whatever their names, and those that are always offered", () => {
  // Covers an item with a value, one with an id, a bare number and one without any number. The
  // last is dropped.
  const lightList = [{ value: 2, title: "Tide" }, { id: 8 }, 13, { name: "Broken" }];
  const labels = offeredEffects({ lightList }, [10, 8, 10]).map(({ label, mode }) => `${label} ${mode}`);
  // 8 is in the list already and isn't repeated, and the 10 that was asked for twice is added
  // once.
  expect(labels).toEqual(["Tide 2", "Ripple 8", "Mode 13 13", "Custom 10"]);
  expect(offeredEffects({ lightList: [] }, [3])).toHaveLength(HE_LIGHT_EFFECTS.length);
});

test.each<[form: string, data: unknown]>([
  ["pairs", [[23, "#102030"]]],
  ["records of the SDK", [{ index: 23, color: { toHex: () => "#102030" } }]],
  ["a wrapped map", { keysColor1: new Map([[23, { red: 16, green: 32, blue: 48 }]]) }],
  ["an object by slot", { 23: { r: 16, g: 32, b: 48 }, odd: "#102030" }],
])("reads colors as %s", (_form, data) => {
  const { layout } = stateWithLayout(OV75_RILO_LAYOUT);
  expect([...keyColorsFrom({ layout, firmwareModel: "" }, data)]).toEqual([[23, "#102030"]]);
});

test("lights without a key don't color any key, and all lights can be turned off", () => {
  const { layout } = stateWithLayout(DT61_AL_LAYOUT);
  const board = { layout, firmwareModel: "VO61USQMJDLHEARGB" };
  const lights = [102, 114, 124].map((index) => ({ index, color: "#ffffff" }));
  expect(keyColorsFrom(board, lights).size).toBe(0);
  const large = { layout: stateWithLayout(OV75_RILO_LAYOUT).layout, firmwareModel: "" };
  // The full set of lights is expected even though no key has a color.
  expect(boardColors(large, new Map())).toHaveLength(81);
});
