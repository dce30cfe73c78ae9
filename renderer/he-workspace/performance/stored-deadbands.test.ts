/*
 * Checks how deadbands are normalized from the two forms they come in, an object keyed by index
 * and a list of entries.
 */
import { expect, it } from "vitest";
import { OV75_RILO_LAYOUT } from "../../registry";
import { stateWithLayout } from "../keys/test/state";
import { normalizeDeadbandList } from "./stored-deadbands";

it("only keeps deadbands of remappable keys, one for each", () => {
  const state = stateWithLayout(OV75_RILO_LAYOUT);
  const entry = (index: number, deadbandTop: number, deadbandBottom: number) => ({
    index,
    deadbandTop,
    deadbandBottom,
  });
  // For key 44, -3 is raised to 0 and the text "2" becomes a number. Missing values become 0, as
  // for key 300, and `data` is no index.
  const byIndex = {
    44: { deadbandTop: -3, deadbandBottom: "2" },
    15: { deadbandTop: 1 },
    121: {},
    300: {},
    data: [],
  };
  expect(normalizeDeadbandList(state, byIndex)).toEqual([entry(44, 0, 2), entry(300, 0, 0)]);
  // Key 45 occurs twice and its later entry wins. Entries without a whole-number index are
  // dropped.
  const list = [entry(45, 1, 1), entry(44, 2, 2), entry(45, 3, 3), { index: null }, entry(1.5, 1, 1), null];
  expect(normalizeDeadbandList(state, list)).toEqual([entry(44, 2, 2), entry(45, 3, 3)]);
});
