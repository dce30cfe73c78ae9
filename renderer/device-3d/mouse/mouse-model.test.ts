/*
 * Checks the lighting at two levels. The first two tests prepare a test model and read the
 * emissive values that lightParts and highlight leave on its materials. The others call effectOf,
 * sample and changes directly with a fixed time and place, so each expected value can be worked
 * out by hand.
 */
import { Mesh, MeshStandardMaterial } from "three";
import { expect, test } from "vitest";
import type { MouseLightingPreview } from "../../devices/mouse/viewer-config";
import { MOUSE_CONFIG, mouseModel } from "../test/mouse-model";
import { changes, effectOf, sample } from "./effects";
import { highlight } from "./highlight";
import { lightParts } from "./lit-parts";
import { prepareMouseModel } from "./mouse-model";

const RED: MouseLightingPreview = { effect: "static", colors: ["#ff0000"] };
const DARK: MouseLightingPreview = { effect: "off" };

function preparedMouse() {
  const root = mouseModel();
  const mouse = prepareMouseModel(root, MOUSE_CONFIG, "test.glb");
  /** Returns the light that a part emits. */
  const glow = (name: string) => {
    const mesh = root.getObjectByName(name);
    if (!(mesh instanceof Mesh && mesh.material instanceof MeshStandardMaterial)) throw new Error(name);
    const { emissive, emissiveIntensity } = mesh.material;
    // At intensity 0 the color has no effect, so it is left out of the result.
    return emissiveIntensity ? `${emissive.getHexString()} ${emissiveIntensity}` : "none";
  };
  const show = (preview: MouseLightingPreview | null, highlighted: string | null = null) =>
    lightParts(mouse.lights, preview && effectOf(preview), 0, highlighted);
  return { mouse, glow, show };
}

test("lit parts show the mouse's lighting, and their own look without it", () => {
  const { glow, show } = preparedMouse();
  show(RED);
  // A static effect at full brightness has intensity 1, which leaves just the gains: 1.25 for an
  // emitter and 0.85 for a cover. The shell isn't a lit part, so its emissive color stays black.
  expect([glow("Logo"), glow("Cover"), glow("Shell")]).toEqual(["ff0000 1.25", "ff0000 0.85", "000000 1"]);
  show(DARK);
  expect([glow("Logo"), glow("Wheel")]).toEqual(["none", "none"]);
  show(null);
  expect([glow("Logo"), glow("Wheel")]).toEqual(["00ff00 1", "00ff00 1"]);
});

test("a highlighted button keeps its highlight while the lighting changes, and then shows the new light", () => {
  const { mouse, glow, show } = preparedMouse();
  show(RED);
  highlight(mouse, "wheel", 0.7);
  // lightParts skips the material of the highlighted control, but stores the new light in its
  // look. The later highlight call without a control copies that look back.
  show(DARK, "wheel");
  expect(glow("Wheel")).toBe("ff5a1f 0.7");
  highlight(mouse, null, 1);
  expect(glow("Wheel")).toBe("none");
});

const HUES = { red: "ff0000", cyan: "00ffff" };

// The columns after the preview are the seconds, the part's index, and the expected color and
// intensity. For example, speed 9 gives a cycle of 1 s, so breathing is at turn 1 after 1 s: the
// second color at the lowest intensity. Speed 2.5 gives 1.6 s, after which the spectrum has moved
// by half the color circle, from red to cyan.
test.each<[string, MouseLightingPreview, number, number, string, number]>([
  ["brightness is limited", { ...RED, brightness: 1.7 }, 0, 0, HUES.red, 1],
  ["breathing starts dark", { effect: "breathing", colors: ["#ff0000"] }, 0, 0, HUES.red, 0.06],
  ["the default speed is 2", { effect: "breathing", colors: ["#ff0000"] }, 1.2, 0, HUES.red, 1],
  [
    "each breath has the next color",
    { effect: "breathing", colors: ["#ff0000", "#00ffff"], speed: 9 },
    1,
    0,
    HUES.cyan,
    0.06,
  ],
  ["a speed between two steps is rounded up", { effect: "spectrum", speed: 2.5 }, 1.6, 0, HUES.cyan, 1],
  [
    "neighboring parts have different colors",
    { effect: "mixed", colors: ["#ff0000", "#00ffff"] },
    0,
    3,
    HUES.cyan,
    1,
  ],
  [
    "flashing uses only the first two colors",
    { effect: "flash", colors: ["#ff0000", "#00ffff", "#0000ff"], speed: 4 },
    1,
    0,
    HUES.red,
    1,
  ],
  ["a missing color is shown as white", { effect: "static", colors: [""] }, 0, 0, "ffffff", 1],
])("lighting: %s", (_case, preview, seconds, index, color, intensity) => {
  const light = sample(effectOf(preview), { phase: 0, index }, seconds);
  expect(light.color.getHexString()).toBe(color);
  // The intensity of breathing comes from a cosine, so an exact comparison could fail on rounding.
  expect(light.intensity).toBeCloseTo(intensity);
});

test("a flow can be reversed", () => {
  // The color is turned into text at once, because both calls return the same Color object. At
  // time 0 only the phase counts: 0.6 * 0.5 gives hue 0.3, and the reversed -0.3 wraps to 0.7.
  const end = (reverse: boolean) =>
    sample(effectOf({ effect: "flow", reverse }), { phase: 0.5, index: 0 }, 0).color.getHexString();
  expect([end(false), end(true)]).toEqual(["7cff00", "7c00ff"]);
});

test("a single color isn't animated", () => {
  const flash = (...colors: string[]) => changes(effectOf({ effect: "flash", colors }));
  expect([flash("#ff0000"), flash("#ff0000", "#00ff00"), changes(effectOf(RED))]).toEqual([
    false,
    true,
    false,
  ]);
});
