/*
 * Checks that edits of the accent light end in an effect that the panel can show, with the
 * matching color mode. Each case starts from the same rainbow light in a given mode, applies its
 * edits in order and compares the effect's label and the color mode. Small wrappers give all edits
 * the same signature, so that one table can combine them.
 */
import { expect, test } from "vitest";
import type { AccentLightingState } from "../../devices/mechanical-manager";
import { proSeriesAccentLightEffects } from "../../devices/pro-keyboard/pro-series-lighting";
import {
  chooseAccentColor,
  chooseAccentEffect,
  shownAccentEffect,
  switchAccentRainbow,
} from "./accent-edits";

type Edit = (modelKey: string, light: AccentLightingState) => AccentLightingState;

const rainbow =
  (on: boolean): Edit =>
  (modelKey, light) =>
    switchAccentRainbow(modelKey, light, on);
const pink: Edit = (modelKey, light) =>
  chooseAccentColor(modelKey, light, { hue: 220, saturation: 200, value: 255 });
const effect =
  (label: string): Edit =>
  (modelKey, light) => {
    const chosen = proSeriesAccentLightEffects(modelKey).find((each) => each.label === label);
    // An unknown label leaves the light as it was, so a misspelled one shows up only through the
    // expectations.
    return chosen ? chooseAccentEffect(modelKey, light, chosen) : light;
  };

// The columns are the model, the mode at the start, the edits, the expected label and the expected
// color mode: 1 for rainbow, 0 for one color.
test.each<[modelKey: string, mode: number, edits: Edit[], label: string, colorMode: number]>([
  // The light around the knob has effects that run either as a rainbow or in one color.
  ["OV75PROV2", 1, [rainbow(false)], "Rainbow Swirl", 0],
  ["OV75PROV2", 3, [pink], "Breathing", 0],
  ["OV75PROV2", 3, [rainbow(false), effect("Rainbow Swirl")], "Rainbow Swirl", 0],
  ["OV75PROV2", 4, [rainbow(true)], "Spectrum Flow", 1],
  ["OV75PROV2", 2, [rainbow(false)], "Static", 0],
  ["OV87RPRO", 4, [rainbow(true)], "Spectrum", 1],
  ["OV87RPRO", 2, [rainbow(false)], "Static", 0],
  ["OV87RPRO", 2, [pink], "Static", 0],
  ["VO61PRO", 4, [pink], "Static", 0],
  ["VO61PRO", 4, [effect("Rainbow wave")], "Rainbow wave", 1],
  // The board's own keys can choose an effect that the panel doesn't offer.
  ["VO61PROFACTORY", 3, [], "Rainbow", 1],
])(
  "%s, effect %i: edits lead to effects that the keyboard can show",
  (modelKey, mode, edits, label, colorMode) => {
    const light: AccentLightingState = {
      ...{ enabled: true, mode, brightness: 85, speed: 3, colorMode: 1 },
      ...{ paletteIndex: 4, hue: 0, saturation: 255, value: 255 },
    };
    // Each edit gets the result of the one before. Without edits, the light stays as it is.
    const edited = edits.reduce((state, edit) => edit(modelKey, state), light);
    expect(shownAccentEffect(modelKey, edited)?.label).toBe(label);
    expect(edited.colorMode).toBe(colorMode);
  },
);
