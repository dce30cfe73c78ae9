/*
 * Checks how clicks, gestures and "select all" change the selection, its anchor and the staged
 * action. The selection code works on a test studio whose log and redraw are mocks, so the tests
 * see when a redraw was asked for. All tests share one state object, which is filled again before
 * each.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { testStudio } from "../../core/test/studio";
import { OV75_RILO_LAYOUT } from "../../registry";
import { lightingTargetKeys } from "../keys/roles";
import { stateWithLayout } from "../keys/test/state";
import { keepsOtherKeys } from "./additive";
import { createKeySelection } from "./selection";

/**
 * Indexes in the layout used here. The knob and Fn can't be selected in the key map.
 */
const KNOB = 15;
const W = 46;
const A = 68;
const S = 69;
const FN = 121;

const log = vi.fn();
const renderKeyboard = vi.fn();
const selectedCount = { textContent: "" } as HTMLElement;
const studio = testStudio({
  dom: { selectedCount },
  page: {
    core: { log },
    heWorkspace: { renderKeyboard },
    advanced: { syncAdvancedControlsFromSelection: () => {} },
  },
});
const { state } = studio;
const keys = createKeySelection(studio);
const staged = { code: "KeyB", code1: 0, hidCode: 5, code3: 0, code4: 0 };

beforeEach(() => {
  // Assigns into the same object, because `keys` holds on to it. A new state object would not
  // reach the code under test.
  Object.assign(state, stateWithLayout(OV75_RILO_LAYOUT), { activeTab: "keymap", pendingKey: staged });
  vi.clearAllMocks();
});

describe("a click", () => {
  // Each row has the selection before, the clicked key, whether Shift is held, then the expected
  // selection and anchor. The last key of the first list counts as the one touched last. So with A
  // and W selected, Shift on W leaves A, and the anchor moves to A.
  it.each([
    ["on another key", [W], A, false, [A], A],
    ["on one of the selected keys", [W, A, S], A, false, [W, S], null],
    ["with Shift on another key", [W], A, true, [W, A], A],
    ["with Shift on the key touched last", [A, W], W, true, [A], A],
    ["on a fixed key", [W], FN, false, [], null],
    ["with Shift on the knob", [W], KNOB, true, [W], W],
  ])("%s", (_name, before, index, additive, after, anchor) => {
    state.selected = new Set(before);
    state.selectionAnchorIndex = before.at(-1) ?? null;
    keys.selectKey(index, additive);
    expect([...state.selected]).toEqual(after);
    expect(state.selectionAnchorIndex).toBe(anchor);
    // An action that was staged for some keys must not be applied to others, but it stays if a key is added.
    expect(state.pendingKey).toBe(additive ? staged : null);
  });

  it("says why a key can't be chosen", () => {
    keys.selectKey(KNOB, false);
    expect(log).toHaveBeenCalledWith("Key unavailable", "Rotary knob actions are not exposed by this SDK.");
  });
});

it("selects a gesture's keys, and redraws the keyboard only when the button is released", () => {
  // Only W and A can be selected. The knob was meant as the anchor but is filtered out, so the
  // last selected key, A, takes its place.
  keys.setGestureSelection([W, KNOB, A, Number.NaN, FN], { anchorIndex: KNOB, preview: true });
  expect([[...state.selected], state.selectionAnchorIndex]).toEqual([[W, A], A]);
  expect(selectedCount.textContent).toBe("2 keys selected");
  expect(renderKeyboard).not.toHaveBeenCalled();
  keys.setGestureSelection([W, A], { anchorIndex: W });
  expect(state.selectionAnchorIndex).toBe(W);
  expect(renderKeyboard).toHaveBeenCalledOnce();
});

// Lighting has one key more than the trigger section. Index 0 is checked because it would be lost
// if the code took it for a missing index.
it.each([
  ["trigger", 80],
  ["lighting", 81],
])("selects all %s keys", (activeTab, count) => {
  state.activeTab = activeTab;
  keys.selectAllKeys();
  expect(state.selected.size).toBe(count);
  expect(state.selected.has(0)).toBe(true);
});

it("in Lighting, keys that were selected elsewhere can be colored, with others that are added", () => {
  Object.assign(state, { activeTab: "lighting", selected: new Set([W, A]), selectedElsewhere: true });
  expect(lightingTargetKeys(state).map(({ index }) => index)).toEqual([W, A]);
  // In Lighting a plain click adds to the selection, so `keepsOtherKeys` passes true and W and A
  // stay.
  keys.selectKey(S, keepsOtherKeys(state));
  expect(lightingTargetKeys(state).map(({ index }) => index)).toEqual([W, A, S]);
});
