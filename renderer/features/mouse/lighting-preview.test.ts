/*
 * Checks which settings group and which preview the lighting functions derive from a mouse's
 * settings. Each row of the table is laid over fresh default settings, and both Tormak functions
 * read the result. The last test covers the Garrow PRO, whose preview comes from its DPI stage
 * instead.
 */
import { expect, test } from "vitest";
import type { MouseLighting } from "../../devices/mouse/mouse-settings";
import { defaultSettings } from "./default-settings";
import { pb318LightingPreview, tormakV2LightingGroup, tormakV2LightingPreview } from "./lighting-preview";
import { MOUSE_PRODUCTS } from "./products";

const { PB318, TORMAK_V2 } = MOUSE_PRODUCTS;
const colors = ["#000001", "#000002", "#000003", "#000004", "#000005", "#000006", "#000007"];

// Levels are limited to 1 to 4, and 0 counts as 2: a speed of 9 becomes 4, and a brightness of 0
// becomes 2 / 4 = 0.5.
test.each<[Partial<MouseLighting>, group: string, preview: object]>([
  [{ mode: 1, state: false }, "flow", { effect: "off" }],
  [
    { mode: 1, extended: { flowSpeed: 9, flowBrightness: 3, flowDirection: true } },
    "flow",
    { effect: "flow", speed: 4, brightness: 0.75, reverse: true },
  ],
  [
    { mode: 2, color: "#010203", brightness: 0 },
    "single",
    { effect: "static", colors: ["#010203"], brightness: 0.5 },
  ],
  [
    { mode: 3, extended: { breathingSpeed: 0, breathingColorCount: 9, breathingColors: colors } },
    "breathing",
    { effect: "breathing", speed: 2, colors },
  ],
  [
    { mode: 3, extended: { breathingSpeed: 1, breathingColorCount: 0, breathingColors: colors } },
    "breathing",
    { effect: "breathing", speed: 1, colors: ["#000001"] },
  ],
  [{ mode: 4, extended: { scrollSpeed: 3 } }, "scroll", { effect: "flow", speed: 3 }],
  [{ mode: 8, extended: { scrollSpeed: 3 } }, "scroll", { effect: "flow", speed: 3, reverse: true }],
  [{ mode: 10 }, "", { effect: "spectrum", speed: 2 }],
  [{ mode: 11 }, "", { effect: "off" }],
  [{ mode: 99 }, "", { effect: "off" }],
])("a Tormak V2 with the lighting %j shows its details and the effect", (change, group, preview) => {
  const settings = defaultSettings(TORMAK_V2);
  // The copy is shallow, so a row's `extended` replaces the default one as a whole.
  Object.assign(settings.lighting, change);
  expect(tormakV2LightingGroup(settings.lighting)).toBe(group);
  expect(tormakV2LightingPreview(settings)).toEqual(preview);
});

test("a Garrow PRO glows in the color of its DPI stage", () => {
  const settings = defaultSettings(PB318);
  expect(pb318LightingPreview(settings)).toEqual({ effect: "static", colors: ["#00ffff"], brightness: 1 });
  // Stage 9 has no color, which gives null instead of an "off" effect.
  expect(pb318LightingPreview({ ...settings, currentDpiStage: 9 })).toBeNull();
});
