/*
 * Checks which actions the search offers and in what order, both in the short list of the bar and
 * in the grouped panel, against the library of one real layout. The state is shared by the tests,
 * which pass changed copies of it.
 */
import { expect, test } from "vitest";
import { OV75_RILO_LAYOUT } from "../../registry";
import { stateWithLayout } from "../keys/test/state";
import { filteredRemapKeys, remapCommandChoices, remapKeyGroups } from "./remap-search";

const state = stateWithLayout(OV75_RILO_LAYOUT);

// In the last row, Tab is both recent and popular but is listed once, and the limit of eight then
// pushes out L-Alt.
test.each([
  ["vol", [], "Volume Up,Volume Down,Mute"],
  [" ENTER", [], "Enter,Enter"],
  ["xyz", [], ""],
  ["", [], "Esc,Tab,Back,Enter,Space,L-Ctrl,L-Shift,L-Alt"],
  ["", ["Paste", "Tab"], "Paste,Tab,Esc,Back,Enter,Space,L-Ctrl,L-Shift"],
])("suggests for %j after %j", (query, recentRemapCodes, names) => {
  const choices = remapCommandChoices({ ...state, recentRemapCodes }, query);
  expect(choices.map(({ name }) => name).join()).toBe(names);
});

test("the panel shows a category until the user types, which searches everything", () => {
  const remapPalette = { group: "keyboardlight", query: "" };
  expect(filteredRemapKeys({ ...state, remapPalette })).toHaveLength(10);
  expect(filteredRemapKeys({ ...state, remapPalette }, "lighting")).toHaveLength(10);
  // `Gone` isn't in the library, so just one of the two recent codes is counted.
  const titles = (group: string, query: string) =>
    remapKeyGroups({ ...state, recentRemapCodes: ["Gone", "Copy"], remapPalette: { group, query } }).map(
      ({ title, keys }) => `${title} ${keys.length}`,
    );
  expect(titles("quick", "")).toEqual([
    "Recently used 1",
    "Function & control 14",
    "Special actions 8",
    "Lighting 3",
  ]);
  expect(titles("special", "")).toEqual(["Special actions 37"]);
  // The text is searched in the whole library, so Escape is found although the category is
  // `special`.
  expect(titles("special", "escape")).toEqual(["Function & control 1"]);
});
