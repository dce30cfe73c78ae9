/*
 * Checks which actions stored on a keyboard can't be written again, and when another keyboard
 * counts as lacking a wanted one. Each case describes a keyboard as plain data with one macro, at
 * most one mapped key and some advanced keys, then compares the names or the number of the actions
 * left over.
 */
import { expect, test } from "vitest";
import type { MappedKey } from "../../core/state/keys";
import type { AdvancedKeySlot, SdkKey } from "../../devices/he-keyboard/sdk-types";
import { canBeWritten, missingActions, onBoardActions } from "./on-board-actions";

const A = { code1: 0, hidCode: 4, code3: 0, code4: 0 } as SdkKey;
const bindings = [{ slot: 0, key: A, steps: [1, 0, 0, 0] }];
const DKS: AdvancedKeySlot = { index: 3, type: "DKS", keys: [A], travelPoints: [10, 20, 15, 5] };

const bound = (code1: number, hidCode: number): MappedKey => ({
  name: "It",
  code1,
  hidCode,
  code3: 1,
  code4: 3,
});
/**
 * Null leaves the layer empty. Without a layout, the key is named by its number, as in "It on #7".
 */
const held = (action: MappedKey | null, advancedKeys: AdvancedKeySlot[] = []) =>
  onBoardActions({
    keyMaps: { default: new Map(action && [[7, action]]), fn: new Map() },
    layout: null,
    macros: [{ index: 0, steps: [{ tag: 0, type: 0, state: 1, key: A, delay: 0 }] }],
    advancedKeys,
  });

// Lost names come in order: keys, then unused slots, then unplayed macros. With 0x80 the macro
// can't be told, so macro 0 isn't listed as being on no key.
test.each<[string, MappedKey | null, AdvancedKeySlot[], string[]]>([
  ["a macro with its key", bound(16, 0), [], []],
  ["a macro that no key plays", null, [], ["Macro #0 (on no key)"]],
  ["a macro that the keyboard doesn't report", bound(16, 5), [], ["It on #7", "Macro #0 (on no key)"]],
  ["a key that doesn't show which macro it plays", bound(16, 0x80), [], ["It on #7"]],
  ["a combo", { ...bound(19, 0xe0), code3: 0xe1, code4: 6 }, [], ["Macro #0 (on no key)"]],
  ["a combo that another module stored", bound(19, 6), [], ["It on #7", "Macro #0 (on no key)"]],
  ["a DKS with its keys' actions", bound(23, 3), [{ ...DKS, bindings }], ["Macro #0 (on no key)"]],
  ["a DKS without its keys' actions", bound(23, 3), [DKS], ["It on #7", "Macro #0 (on no key)"]],
  [
    "a type that can only be read",
    bound(16, 0),
    [{ index: 1, name: "RKRT 1", keys: [A] }],
    ["RKRT #1 (on no key)"],
  ],
])("%s: what can't be written again", (_case, action, pool, lost) => {
  const actions = held(action, pool);
  expect(actions.filter((one) => !canBeWritten(one)).map(({ name }) => name)).toEqual(lost);
  // Even the same keyboard doesn't count as having them.
  expect(missingActions(actions, actions).map(({ name }) => name)).toEqual(lost);
});

test("a key lacks its advanced key if the slot has another one, but not if only the slot's number differs", () => {
  // Drops the trailing "Macro #0 (on no key)", which can't be written and would therefore be
  // missing from both keyboards.
  const wanted = held(bound(23, 3), [{ ...DKS, bindings }]).slice(0, 1);
  const other = held(bound(23, 3), [{ ...DKS, bindings, travelPoints: [10, 20, 15, 6] }]);
  // The key and its slot both say 9 instead of 3. The comparison sets slot numbers to 0, so
  // nothing is missing.
  const moved = held(bound(23, 9), [{ ...DKS, bindings, index: 9 }]);
  expect([missingActions(wanted, other).length, missingActions(wanted, moved).length]).toEqual([1, 0]);
});
