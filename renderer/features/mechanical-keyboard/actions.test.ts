/*
 * Tests which actions each model offers and what legend a key shows. `board` sets up the real
 * layout, runtime and model, but no page or device. The tests then read the action lists, or put
 * codes into the key map and look at the resulting legend.
 */
import { describe, expect, test } from "vitest";
import { layoutOf } from "../../devices/test/keyboards";
import { normalizeLayout } from "../../he-workspace/keys/layout";
import { createKeyActions } from "./actions";
import type { MechanicalContext } from "./context";
import { mechanicalModel } from "./model";
import { createMechanicalRuntime } from "./runtime";

async function board(modelKey: string, macroSlots = 16) {
  const layout = normalizeLayout(await layoutOf(modelKey), modelKey);
  const state = { layoutName: modelKey, layout } as MechanicalContext["state"];
  const runtime = createMechanicalRuntime();
  runtime.macros = Array.from({ length: macroSlots }, () => []);
  const model = mechanicalModel(state, runtime);
  // The context has just these three members, so creating the actions and reading lists and
  // legends must manage without the others.
  const actions = createKeyActions({ state, runtime, model } as MechanicalContext);
  // With codes, the key is first remapped on layer 0. Without them, its legend is read from the
  // current state. A key that the layout lacks gets index -1.
  const legend = (code: string, codes?: readonly number[]) => {
    const index = layout.keys.find((key) => key.code === code)?.index ?? -1;
    const [type = 0, code1 = 0, code2 = 0, code3 = 0] = codes ?? [];
    if (codes) runtime.keyMaps[0].set(index, { index, type, code1, code2, code3 });
    return new Map(actions.keyLegends()).get(index);
  };
  return { ...actions, state, runtime, legend };
}

// The counts are sums over the groups. For OVR61 that is 71 keys, 8 media, 7 mouse, 5 shortcut and
// 8 keyboard actions plus 16 macros, 115 in all. Adding a row to a shared table changes several of
// them.
test.each([
  ["OVR61", 115, "Basic Media Mouse Shortcuts Keyboard Macros"],
  ["VO61PROFACTORY", 111, "Basic Media Mouse Shortcuts Keyboard Macros"],
  ["OV75PROV2", 120, "Basic Media Mouse Shortcuts Keyboard Macros"],
  ["VO61PRO", 117, "Basic Media Shortcuts Keyboard Macros"],
])("%s offers %d different actions", async (modelKey, count, groups) => {
  const { actions, actionGroups } = await board(modelKey);
  expect(actions()).toHaveLength(count);
  // Equal ids would shrink the set, so this catches two actions with the same codes.
  expect(new Set(actions().map(({ id }) => id)).size).toBe(count);
  expect(
    actionGroups()
      .map(({ name }) => name)
      .join(" "),
  ).toBe(groups);
});

test("an R-Pro offers its macros in three ways, its logo light and its wireless modes", async () => {
  const names = async (modelKey: string, macroSlots: number) =>
    (await board(modelKey, macroSlots)).actions().map(({ name }) => name);
  const [small, large, full] = [
    await names("VO61RPRO", 24),
    await names("OV87RPRO", 16),
    await names("OV100RPRO", 16),
  ];
  // 24 slots in three play modes.
  expect(small.filter((name) => /^M\d/.test(name))).toHaveLength(72);
  expect(small.filter((name) => /Knob|Logo|Bluetooth/.test(name))).toEqual([]);
  expect(large).toEqual(expect.arrayContaining(["Logo Light On / Off", "Hold Layer 3", "M16 toggle"]));
  expect(full).toContain("Battery status");
  expect(full.join()).not.toContain("Logo");
});

describe("the legend of a key", () => {
  // After the codes come the short text on the key and the title, which names the factory action
  // before the arrow and the current one after it.
  test.each([
    ["before anything was read", "OVR61", "KeyA", undefined, "A", "A → A"],
    ["with its factory action", "OVR61", "ShiftLeft", [32, 2, 0, 0], "L-Shift", "L-Shift → L-Shift"],
    ["with a short name", "OVR61", "KeyA", [48, 234, 0, 0], "Vol −", "A → Volume Down"],
    ["with an action that no list offers", "OV75PROV2", "KeyA", [16, 0, 49, 0], "\\", "A → Backslash"],
    [
      "with another family's codes",
      "OVR61",
      "KeyA",
      [16, 0, 49, 0],
      "Custom",
      "A → Firmware action 16:0:49:0",
    ],
    ["that was remapped to Fn", "OV87RPRO", "KeyA", [80, 2, 0, 0], "Fn", "A → Fn layer"],
    ["with a macro of an R Series board", "OVR61", "KeyA", [96, 0, 1, 0], "M0", "A → M0"],
    ["with a macro of a PRO board", "OV75PROV2", "KeyA", [96, 0, 1, 0], "M1", "A → M1"],
    ["with a held macro of an R-Pro", "OV87RPRO", "KeyA", [96, 0, 1, 0], "M1 hold", "A → M1 hold"],
    ["with its factory code on the VIA board", "VO61PRO", "Escape", [0, 124, 22, 0], "Esc", "Esc → Esc"],
    [
      "with another key's factory code on the VIA board",
      "VO61PRO",
      "KeyA",
      [0, 124, 22, 0],
      "Custom",
      "A → Firmware action 0:124:22:0",
    ],
  ])("%s", async (_which, modelKey, code, codes, text, title) => {
    const { legend } = await board(modelKey);
    expect(legend(code, codes)).toMatchObject({ text, title });
  });
});

test("a key that does the same as on Base shows its action there, even if the model doesn't offer it", async () => {
  const { legend, runtime, state } = await board("OVR61");
  state.activeTab = "keymap";
  legend("KeyA", [0, 0, 0, 0]);
  // Both layers share one map, so the key has identical codes on each. That is what makes it count
  // as inherited.
  runtime.keyMaps[1] = runtime.keyMaps[0];
  runtime.layer = 1;
  // Called without codes, so that it reads layer 1 and remaps nothing.
  expect(legend("KeyA")).toMatchObject({ text: "Custom", action: "Same as Base", isInherited: true });
});
