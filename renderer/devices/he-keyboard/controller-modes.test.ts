/*
 * Checks the standard controls against real layouts, and then how modes and key actions are read
 * when they come as text, as numbers or not at all.
 */
import { expect, test } from "vitest";
import { layoutTargetKeys } from "../../he-workspace/keys/roles";
import { stateWithLayout } from "../../he-workspace/keys/test/state";
import {
  buildGamepadPreset,
  gamepadTargetForMapping,
  isEmptyFirmwareMapping,
  normalizeGamepadMode,
  sameFirmwareMapping,
} from "./controller-modes";
import { GAMEPAD_TARGET_SETS } from "./controller-targets";

test.each(["VE75VIRADU", "DT61USQMHMHEARGB", "DT61USQMHMHEPLRGB"])(
  "%s has a key for every control of both modes",
  (modelKey) => {
    const keys = layoutTargetKeys(stateWithLayout(modelKey));
    for (const mode of ["xbox", "classical"] as const) {
      const { mappings, missingCodes } = buildGamepadPreset(keys, mode);
      expect(missingCodes).toEqual([]);
      // Together these two checks show that no control is left out and that no key gets two
      // controls.
      expect(new Set(mappings.map(({ target }) => target.code)).size).toBe(GAMEPAD_TARGET_SETS[mode].length);
      expect(new Set(mappings.map(({ layoutKey }) => layoutKey)).size).toBe(mappings.length);
    }
    const without = buildGamepadPreset(
      keys.filter(({ code }) => code !== "Backspace"),
      "xbox",
    );
    // Xbox has 25 controls. Without Backspace its control, Select, is skipped and the other 24
    // keep their keys.
    expect([without.mappings.length, without.missingCodes]).toEqual([24, ["Backspace"]]);
  },
);

test("unknown modes have no controls", () => {
  expect(["XBOX", "", null, "classical"].map(normalizeGamepadMode)).toEqual([
    "disabled",
    "disabled",
    "disabled",
    "classical",
  ]);
  // The mode is looked up in a list, so a name that objects inherit doesn't count as one.
  expect(buildGamepadPreset([], "toString")).toEqual({ mode: "disabled", mappings: [], missingCodes: [] });
});

test("actions are compared by what the keyboard stores, in text or in numbers", () => {
  // 0x1d is 29, the row of "POV up" in the classic table.
  expect(gamepadTargetForMapping({ code1: 24, hidCode: "0x1d" })?.name).toBe("POV up");
  expect(gamepadTargetForMapping({ code1: "25", hidCode: 3, code3: 7 })?.name).toBe("Left stick right");
  // The Xbox rows end at 24, so 30 finds no control.
  expect(gamepadTargetForMapping({ code1: 25, hidCode: 30 })).toBeNull();
  expect(sameFirmwareMapping({ code1: 25, hidCode: 10 }, { code1: "25", hidCode: "0x0a", code3: 0 })).toBe(
    true,
  );
  // Unreadable text becomes NaN, which doesn't equal even itself.
  expect(sameFirmwareMapping({ hidCode: "?" }, { hidCode: "?" })).toBe(false);
  expect([null, { code1: 0, hidCode: "0x00" }].map(isEmptyFirmwareMapping)).toEqual([true, true]);
});
