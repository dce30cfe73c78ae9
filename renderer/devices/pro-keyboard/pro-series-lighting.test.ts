/*
 * Checks the lighting rules per model with tables of cases: which effect is found for a number,
 * how a stored accent light is shown, which differences count after a write, and which reported
 * values are taken over. Most cases start from a complete light and override a few fields, so a
 * row shows just what matters to it. The shared color has color mode 0, a solid color, so hue,
 * saturation and value count unless a row sets 1.
 */
import { expect, test } from "vitest";
import {
  normalizeProSeriesAccentLighting,
  proSeriesAccentReadbackIssues,
  proSeriesAdoptAccentReadback,
  proSeriesAdoptLightingReadback,
  proSeriesColorReadbackIssues,
  proSeriesLightingEffect,
  proSeriesLightingGroups,
  proSeriesLightingReadbackIssues,
  proSeriesPerKeyMode,
  proSeriesRainbowMode,
} from "./pro-series-lighting";

const color = { colorMode: 0, hue: 11, saturation: 224, value: 255 };

// "constructor" stands for an unknown model whose name is also an inherited object property. It
// must get the default table like any other unknown key.
test.each([
  ["OV75PROV2", 1, 253, 22],
  ["VO61PROFACTORY", 1, 253, 22],
  ["VO61PRO", 12, -1, 46],
  ["OV87RPRO", 2, 253, 22],
  ["constructor", 1, 253, 22],
])("%s: its rainbow is effect %i, its per-key effect %i", (modelKey, rainbow, perKey) => {
  expect([proSeriesRainbowMode(modelKey), proSeriesPerKeyMode(modelKey)]).toEqual([rainbow, perKey]);
});

// Covers an unknown number, which gives effect 1 and not "Off", a number passed as text, and modes
// that no tone list names, such as 24 and 0 on the VIA board.
test.each([
  ["OV75PROV2", 99, "Spectrum flow", undefined],
  ["VO61PRO", "12", "Spectrum", "rainbow"],
  ["VO61PRO", 45, "River flow", "single"],
  ["VO61PRO", 24, "Raindrops", "multi"],
  ["VO61PRO", 0, "Off", "multi"],
  ["VO61PROFACTORY", 17, "Dual wave", "multi"],
  ["VO61PROFACTORY", 0, "Off", "single"],
])("%s, effect %s: %s", (modelKey, mode, label, tone) => {
  expect(proSeriesLightingEffect(modelKey, mode)).toMatchObject({ label, ...(tone && { tone }) });
  // Groups exist only where the effects have tones, so a row without a tone expects an empty menu.
  expect(proSeriesLightingGroups(modelKey)).toHaveLength(tone ? 3 : 0);
});

// On the knob, effect 3 can mix, so color mode 2 becomes 1, while static effect 4 always gets 0.
// The logo light keeps its color mode. On the VIA edge, 2 is shown as 4, but 3 has no substitute
// and falls back to 1, a fixed rainbow.
test.each([
  ["OV75PROV2", [2, 0], [2, 1]],
  ["OV75PROV2", [4, 1], [4, 0]],
  ["OV75PROV2", [3, 2], [3, 1]],
  ["OV75PROV2", [9, 0], [1, 0]],
  ["OV87RPRO", [7, 1], [1, 1]],
  ["OV87RPRO", [4, 1], [4, 1]],
  ["VO61PRO", [2, 1], [4, 0]],
  ["VO61PRO", [3, 0], [1, 1]],
  ["VO61PROFACTORY", [3, 0], [1, 1]],
])("accent light of %s: effect and color mode %j are shown as %j", (modelKey, [mode, colorMode], shown) => {
  const light = { enabled: true, brightness: 9, speed: 2, paletteIndex: 0, ...color };
  const fitted = normalizeProSeriesAccentLighting(modelKey, {
    ...light,
    mode: mode ?? 0,
    colorMode: colorMode ?? 0,
  });
  // Compares the whole record, so brightness, speed and color must come through unchanged.
  expect(fitted).toEqual({ ...light, mode: shown[0], colorMode: shown[1] });
});

test("colors may come back two steps off, around the circle of hues", () => {
  const issues = (expected: object, actual: object) =>
    proSeriesColorReadbackIssues({ ...color, ...expected }, { ...color, ...actual });
  // Hues 255 and 1 are 254 apart one way but 256 − 254 = 2 the other, which is just allowed. From
  // 254 it is 3, which isn't.
  expect(issues({ hue: 255 }, { hue: 1 })).toEqual([]);
  expect(issues({ hue: 254 }, { hue: 1, value: 252 })).toEqual(["hue", "value"]);
  // A missing saturation counts as a difference, so an incomplete reply can't pass.
  expect(issues({}, { saturation: undefined })).toEqual(["saturation"]);
  // A wanted rainbow has no color of its own, so even large differences are ignored.
  expect(issues({ colorMode: 1 }, { hue: 99, value: 0 })).toEqual([]);
});

// In the last row the wanted color mode 1 would skip the color check. For the VIA board the
// reported 0 replaces it, so hue 11 against 99 is found.
test.each([
  ["a static light has no speed", "OV75PROV2", { mode: 4, speed: 2 }, { speed: 5 }, []],
  ["off compares nothing else", "OV75PROV2", { mode: 0 }, { brightness: 1, colorMode: 1 }, []],
  ["in their order", "OV75PROV2", { mode: 3 }, { mode: 1, speed: 1, hue: 99 }, ["mode", "speed", "hue"]],
  ["VIA boards keep no value", "VO61PRO", { mode: 5, value: 80 }, { value: 255 }, []],
  ["VIA boards have no color mode", "VO61PRO", { mode: 13, colorMode: 1 }, { colorMode: 0 }, []],
  ["so their one color counts", "VO61PRO", { mode: 5, colorMode: 1 }, { colorMode: 0, hue: 99 }, ["hue"]],
])("backlight read back: %s", (_, modelKey, expected, actual, issues) => {
  const light = { brightness: 9, speed: 2, ...color, ...expected };
  expect(proSeriesLightingReadbackIssues(modelKey, light, { ...light, ...actual })).toEqual(issues);
});

// The first and third rows both report effect 0 for a light that should be off. Then only the
// switch is compared, which must still match.
test.each([
  ["an unlit VIA edge keeps no effect", "VO61PRO", { enabled: false }, { mode: 0, colorMode: 1 }, []],
  ["nor a value", "VO61PRO", { value: 80 }, { value: 255 }, []],
  ["but it must be off", "VO61PRO", { enabled: false }, { enabled: true, mode: 0 }, ["enabled"]],
  ["a fixed rainbow is one", "OV75PROV2", { mode: 2, colorMode: 1 }, { colorMode: 0 }, ["colorMode"]],
  ["brightness", "OV87RPRO", {}, { brightness: 1 }, ["brightness"]],
])("accent light read back: %s", (_, modelKey, expected, actual, issues) => {
  const light = { enabled: true, mode: 4, brightness: 9, speed: 2, ...color, ...expected };
  expect(proSeriesAccentReadbackIssues(modelKey, light, { ...light, ...actual })).toEqual(issues);
});

test.each([
  ["off keeps only the effect", { mode: 0 }, { mode: 0, brightness: 1, speed: 1, colorMode: 1, hue: 9 }, {}],
  ["a static light has no speed", { mode: 4 }, { speed: 5, brightness: 1 }, { brightness: 1 }],
  ["a rainbow has no color", { mode: 3, colorMode: 1 }, { hue: 99, speed: 5 }, { speed: 5 }],
])(
  "values of another keyboard that an effect doesn't use aren't taken over: %s",
  (_, expected, actual, taken) => {
    const light = { type: 0, direction: 0, paletteIndex: 0, brightness: 9, speed: 2, ...color, ...expected };
    // The palette index differs in every case and is never expected back, as no effect counts it
    // among the values it uses.
    const read = { ...light, paletteIndex: 3, ...actual };
    expect(proSeriesAdoptLightingReadback("OV75PROV2", light, read)).toEqual({ ...light, ...taken });
  },
);

// Reported effect 0 takes a path of its own: all effect values stay as wanted, and the effect is
// restored too. Otherwise turning the light on again would have lost effect 4.
test("an accent light that is off keeps its wanted effect and speed, whatever the keyboard reports", () => {
  const light = { enabled: false, mode: 4, brightness: 9, speed: 2, paletteIndex: 0, ...color };
  const read = { ...light, mode: 0, speed: 7, colorMode: 1 };
  expect(proSeriesAdoptAccentReadback("VO61PRO", light, read)).toEqual(light);
});
