/*
 * Checks which preset id and which label an action gets, and which presets a button is offered,
 * for three mouse models. The tests start from a product's default settings and change them in
 * place, so no connected mouse is needed.
 */
import { expect, test } from "vitest";
import type { ButtonAssignment } from "../../../devices/mouse/mouse-settings";
import { defaultSettings } from "../default-settings";
import { MOUSE_PRODUCTS } from "../products";
import { actionLabel, presetIdOf, presetsForButton } from "./button-actions";

/** Returns settings with this action on the fourth button. */
function settingsWith(model: keyof typeof MOUSE_PRODUCTS, action: Partial<ButtonAssignment>) {
  const settings = defaultSettings(MOUSE_PRODUCTS[model]);
  settings.buttons.assignments[3] = { index: 3, type: 0, param: 0, supported: true, ...action };
  return settings;
}

// The id and the label can disagree, since they have different sources. For SELKA, type 0x2A
// matches no preset and falls back to "disabled", while describeAction still names it "Action
// 0x2A".
test.each([
  ["SELKA", { type: 0x11, bytes: [0x11, 0x01, 0x06] }, "copy", "Copy"],
  ["SELKA", { type: 0x11, bytes: [0x11, 0x03, 0x10] }, "shortcut", "Ctrl + Shift + M"],
  ["SELKA", { type: 0x12, bytes: [0x12, 0, 4] }, "macro", "Macro"],
  ["SELKA", { type: 0x2a, bytes: [0x2a, 0, 0] }, "disabled", "Action 0x2A"],
  ["TORMAK_V2", { type: 0x70, bytes: [0x70, 4, 2, 1] }, "macro", "Macro"],
  ["TORMAK_V2", { type: 0x42, bytes: [0x42, 9, 0, 0] }, "advanced", "Advanced action"],
  ["PB318", { type: 1, param: 8 }, "back", "Back"],
  ["PB318", { type: 4, param: 3 }, "disabled", "Disabled"],
  // This mouse has no lights to switch.
  ["PB318", { type: 8, param: 1 }, "disabled", "Disabled"],
] as const)("%s shows %j as %s, %s", (model, action, id, label) => {
  // Rows without bytes pass undefined, so presetIdOf uses its empty default and goes on to compare
  // type and param: 1 and 8 give "back".
  const settings = settingsWith(model, {
    ...action,
    bytes: "bytes" in action ? [...action.bytes] : undefined,
  } as never);
  const product = MOUSE_PRODUCTS[model];
  expect(presetIdOf(product, settings, settings.buttons.assignments[3] ?? {})).toBe(id);
  expect(actionLabel(product, settings, 3)).toBe(label);
});

// The name comes from the macro at the button's own index, 3. Index 12 has no assignment, hence
// the dash.
test("a macro is shown by its name, and a missing button has no text", () => {
  const settings = settingsWith("SELKA", { type: 0x12, bytes: [0x12, 0, 4] });
  settings.buttons.macros[3] = { name: "Heal", mode: "repeat", repeat: 1, events: [] };
  expect(actionLabel(MOUSE_PRODUCTS.SELKA, settings, 3)).toBe("Macro · Heal");
  expect(actionLabel(MOUSE_PRODUCTS.SELKA, settings, 12)).toBe("—");
});

test.each(["PB318", "TORMAK_V2", "SELKA"] as const)("%s offers only what it can do", (model) => {
  const product = MOUSE_PRODUCTS[model];
  const settings = defaultSettings(product);
  const offered = (index: number) => presetsForButton(product, settings, index).map(({ id }) => id);
  expect(offered(0)).toEqual(["left"]);
  // Profile 0 is a real profile. Only null, set further down, means that there is none to switch.
  settings.hardwareProfile = 0;
  expect(offered(1).includes("profile")).toBe(model !== "SELKA");
  expect(offered(1).includes("lighting")).toBe(model === "TORMAK_V2");
  settings.hardwareProfile = null;
  expect(offered(1)).not.toContain("profile");
});
