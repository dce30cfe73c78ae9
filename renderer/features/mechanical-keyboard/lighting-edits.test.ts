/*
 * Runs sequences of backlight edits against the models of several boards and checks the light that
 * results. An edit returns only the fields it changes, and these are merged into a fresh runtime
 * before the next edit, so remembered colors and brightness carry over within a case. The table
 * covers the edits, and the two tests after it cover when a light counts as lit or as a rainbow.
 */
import { expect, test } from "vitest";
import type { MechanicalLightingState } from "../../devices/mechanical-manager";
import type { MechanicalContext } from "./context";
import {
  type Backlight,
  chooseColor,
  chooseEffect,
  dim,
  isLit,
  showsRainbow,
  switchOff,
  switchOn,
  switchRainbow,
} from "./lighting-edits";
import { type MechanicalModel, mechanicalModel } from "./model";
import { createMechanicalRuntime } from "./runtime";

type Edit = (model: MechanicalModel, light: Backlight) => Partial<Backlight>;

/**
 * Finds the effect by its label, so a case doesn't depend on the number that a board gives it.
 */
const effect =
  (label: string): Edit =>
  (model, light) =>
    chooseEffect(model, light, model.effects().find((each) => each.label === label)?.mode ?? -1);
const rainbow =
  (on: boolean): Edit =>
  (model, light) =>
    switchRainbow(model, light, on);
const brightness =
  (step: number): Edit =>
  (model, light) =>
    dim(model, light, step);
const teal: Edit = (model, light) => chooseColor(model, light, { hue: 121, saturation: 255, value: 200 });

/**
 * The color modes are opposite on the two kinds of boards: one color is 1 here and 0 in
 * PRO_STATIC, and the rainbow is the other number.
 */
const R_STATIC = { mode: 1, colorMode: 1, brightness: 4, value: 255 };
const PRO_STATIC = { mode: 4, colorMode: 0, brightness: 60, value: 255 };

/**
 * Returns the model and the light after the edits. The starting light is assigned directly, not
 * through an edit, so its brightness isn't remembered for later.
 */
function after(modelKey: string, lighting: Partial<MechanicalLightingState>, edits: readonly Edit[]) {
  const runtime = createMechanicalRuntime();
  // Only the layout name is filled in, so these tests work only as long as the model needs nothing
  // else from the state.
  const model = mechanicalModel({ layoutName: modelKey } as MechanicalContext["state"], runtime);
  Object.assign(runtime.lighting, lighting);
  // Edits replace the lighting object, so each one must read it from the runtime again.
  for (const edit of edits) Object.assign(runtime, edit(model, runtime));
  return { model, light: runtime.lighting };
}

// Columns: name, board, starting light, edits, expected effect, expected fields. On the R Series
// the color's value is scaled by brightness in quarters: teal has 200, so step 1 gives 50 and step
// 3 gives 150. Dimming to 2 and then 0 remembers the 2, because 0 is never remembered. PRO boards
// don't remember a brightness, so switching on after 0 gives the maximum, 85.
test.each<[string, string, Partial<MechanicalLightingState>, Edit[], string, object]>([
  [
    "an effect keeps the color",
    "OVR61",
    R_STATIC,
    [teal, effect("Tide")],
    "Tide",
    { colorMode: 1, hue: 121 },
  ],
  [
    "R Series boards number the rainbow differently",
    "OVR61",
    R_STATIC,
    [rainbow(true)],
    "Static",
    { colorMode: 0 },
  ],
  [
    "R Series boards are dimmed by their color",
    "OVR61",
    R_STATIC,
    [teal, brightness(1)],
    "Static",
    { brightness: 1, value: 50 },
  ],
  [
    "switching on a light that was dimmed to 0 restores its brightness",
    "OVR61",
    R_STATIC,
    [brightness(2), brightness(0), switchOn],
    "Static",
    { brightness: 2, value: 128 },
  ],
  [
    "choosing an effect for a light that was dimmed to 0 does so too",
    "OVR61",
    R_STATIC,
    [brightness(2), brightness(0), effect("Tide")],
    "Tide",
    { brightness: 2 },
  ],
  [
    "and so does choosing a color",
    "OVR61",
    R_STATIC,
    [brightness(0), teal],
    "Static",
    { brightness: 3, value: 150 },
  ],
  [
    "switched off and on",
    "OV75PROV2",
    PRO_STATIC,
    [effect("Ripple"), switchOff, switchOn],
    "Ripple",
    { colorMode: 1, brightness: 60 },
  ],
  [
    "a rainbow instead of the keys' colors",
    "OV75PROV2",
    { mode: 253 },
    [rainbow(true)],
    "Spectrum flow",
    { colorMode: 1 },
  ],
  [
    "a rainbow instead of the keys' colors on R-Pro boards",
    "OV87RPRO",
    { mode: 253 },
    [rainbow(true)],
    "Color cycle",
    { colorMode: 1 },
  ],
  [
    "one color instead of a fixed rainbow",
    "OV87RPRO",
    { mode: 2 },
    [rainbow(false)],
    "Spectrum flow",
    { colorMode: 0 },
  ],
  [
    "one color instead of a fixed rainbow on R Series boards",
    "OVR87",
    { mode: 3 },
    [rainbow(false)],
    "Static",
    { colorMode: 1 },
  ],
  [
    "a rainbow that is an effect of its own",
    "VO61PRO",
    { mode: 5, colorMode: 0 },
    [rainbow(true)],
    "Spectrum",
    { colorMode: 1 },
  ],
  [
    "dimmed to 0, then switched off and on",
    "OV75PROV2",
    PRO_STATIC,
    [brightness(0), switchOff, switchOn],
    "Static",
    { brightness: 85 },
  ],
  [
    "a VIA board that was dark when it connected",
    "VO61PRO",
    { mode: 0, colorMode: 0 },
    [switchOn],
    "Static",
    { colorMode: 0 },
  ],
  [
    "if effects are grouped by tone",
    "VO61PROFACTORY",
    { mode: 1 },
    [effect("Static")],
    "Static",
    { colorMode: 0 },
  ],
])("%s (%s)", (_, modelKey, lighting, edits, label, expected) => {
  const { model, light } = after(modelKey, lighting, edits);
  expect(model.effect(light.mode).label).toBe(label);
  // Compares only the fields that the case lists.
  expect(light).toMatchObject(expected);
  expect(isLit(model, light)).toBe(true);
});

// The same edit differs by board: at brightness 0 the R Series light is off, while on the PRO
// board only mode 0 counts as off.
test("an R Series board without brightness counts as off", () => {
  const dark = after("OVR100", R_STATIC, [brightness(0)]);
  expect(isLit(dark.model, dark.light)).toBe(false);
  const pro = after("OV75PROV2", PRO_STATIC, [brightness(0)]);
  expect(isLit(pro.model, pro.light)).toBe(true);
});

test("some effects are always a rainbow", () => {
  // Color mode 1 means one color on this board, so only the effect itself can make the first
  // result true. Mode 1 with the same color mode shows no rainbow.
  const { model, light } = after("OVR61", { mode: 4, colorMode: 1 }, []);
  expect(showsRainbow(model, light)).toBe(true);
  expect(showsRainbow(model, { ...light, mode: 1 })).toBe(false);
});
