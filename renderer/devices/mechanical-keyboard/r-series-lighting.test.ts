/*
 * Tests the lighting rules that the R-series boards share: effect numbers, brightness scaling,
 * read-back checks and the on-screen preview. The settings tests pass plain records through the
 * functions and need no keyboard. The preview tests pass the time in as a number, so they need no
 * clock, and a helper samples five keys across the board at one moment.
 */
import { expect, test } from "vitest";
import {
  rSeriesAdoptLightingReadback,
  rSeriesBaseLightingValue,
  rSeriesLightingEffect,
  rSeriesLightingEffects,
  rSeriesLightingPreviewAnimated,
  rSeriesLightingPreviewColor,
  rSeriesLightingPreviewEvents,
  rSeriesLightingPreviewSpeed,
  rSeriesLightingReadbackIssues,
  rSeriesNeedsEffectSelection,
  rSeriesPerKeyMode,
  rSeriesRainbowMode,
  rSeriesRestoreVisibleLighting,
  rSeriesScaledLightingValue,
} from "./r-series-lighting";
import type { PreviewOptions } from "./r-series-preview";

test.each([
  ["OVR61", "Swing", 4, 16],
  ["OVR87", "Rainbow", 3, 15],
  ["OVR100", "Spin", 4, 16],
])("%s: effect 3 is %s, its rainbow %i, its per-key effect %i", (modelKey, label, rainbow, perKey) => {
  expect(rSeriesLightingEffect(modelKey, 3).label).toBe(label);
  expect([rSeriesRainbowMode(modelKey), rSeriesPerKeyMode(modelKey)]).toEqual([rainbow, perKey]);
  expect(rSeriesLightingEffect(modelKey, 99).label).toBe("Static");
});

// Level 1 of 4 gives 255 / 4 = 63.75, stored as 64.
test("the value is stored scaled to the brightness, and can be restored", () => {
  expect([0, 1, 2, 3, 4].map((level) => rSeriesScaledLightingValue(255, level))).toEqual([
    0, 64, 128, 191, 255,
  ]);
  // The restored value may differ from the original, but it has to scale to the same stored byte.
  // Value 1 at level 2 is stored as 1 and restored as 2, which is stored as 1 again.
  for (let value = 0; value <= 255; value += 1) {
    for (const brightness of [1, 2, 3, 4]) {
      const stored = rSeriesScaledLightingValue(value, brightness);
      // A stored 0 can't be reversed, and restoring it would give 255. Value 1 at level 1 is such
      // a case.
      const base = stored === 0 ? value : rSeriesBaseLightingValue({ brightness, value: stored });
      expect(rSeriesScaledLightingValue(base, brightness)).toBe(stored);
    }
  }
  expect(rSeriesBaseLightingValue({ brightness: 0, value: 0 })).toBe(255);
  // A remembered base value wins over the calculated one. Null doesn't count as remembered, so the
  // next line calculates 9 * 4 / 4.
  expect(rSeriesBaseLightingValue({ brightness: 4, value: 9 }, 40)).toBe(40);
  expect(rSeriesBaseLightingValue({ brightness: 4, value: 9 }, null)).toBe(9);
});

test("choosing an effect never leaves the keyboard dark", () => {
  const dark = { mode: 2, brightness: 0, value: 0 };
  // Level 7 is limited to 4, where scaling leaves the value at 200. Effect 0 is Off, so the next
  // line expects it to stay dark.
  expect(rSeriesRestoreVisibleLighting(dark, 7, 200)).toEqual({ mode: 2, brightness: 4, value: 200 });
  expect(rSeriesRestoreVisibleLighting({ ...dark, mode: 0 })).toEqual({ ...dark, mode: 0 });
});

// Text and numbers compare as equal. A missing mode must not pass for effect 0, although
// Number(null) is 0.
test.each([
  [4, "4", false],
  [3, 4, true],
  [undefined, 0, true],
  [null, 0, true],
])("from effect %s to %s, selected first: %s", (applied, target, selects) => {
  expect(rSeriesNeedsEffectSelection(applied, target)).toBe(selects);
});

test("only the fields that an effect uses are compared and adopted after a read-back", () => {
  const wanted = {
    mode: 16,
    brightness: 3,
    speed: 2,
    direction: 1,
    colorMode: 1,
    hue: 9,
    saturation: 8,
    value: 7,
  };
  // The per-key effect uses only mode and brightness, so the zeros in the other fields are no
  // difference. Adopting the read-back takes over the new brightness and keeps the user's other
  // values.
  const cleared = { ...wanted, speed: 0, direction: 0, colorMode: 0, hue: 0, saturation: 0, value: 0 };
  expect(rSeriesLightingReadbackIssues("OVR61", wanted, cleared)).toEqual([]);
  expect(rSeriesAdoptLightingReadback(wanted, { ...cleared, brightness: 1 }, "OVR61")).toEqual({
    ...wanted,
    brightness: 1,
  });
  // Effect 5 is a wave with a direction and a color, so each cleared field now counts.
  const wave = { ...wanted, mode: 5 };
  expect(rSeriesLightingReadbackIssues("OVR61", wave, { ...cleared, mode: 5 })).toEqual([
    ...["speed", "direction", "colorMode", "hue", "saturation", "value"],
  ]);
  // With color mode 0 the effect doesn't use the chosen color, so differences in hue and value are
  // ignored.
  const rainbow = { ...wave, colorMode: 0 };
  expect(rSeriesLightingReadbackIssues("OVR61", rainbow, { ...rainbow, hue: 1, value: 0 })).toEqual([]);
});

const press = { mode: 13, index: 4, x: 0.5, y: 0.5, startedAt: 1 };

test("the preview shows recent presses and moves only if its effect does", () => {
  const later = { ...press, startedAt: 2 };
  const live = (mode: number, time: number) =>
    rSeriesLightingPreviewEvents(
      "OVR61",
      mode,
      [press, later].map((event) => ({ ...event, mode })),
      time,
    );
  // Effect 13 keeps just the latest press, however old it is.
  expect(live(13, 99)).toEqual([later]);
  // A press lasts a little over one second in effect 14: at 2.1 the first is 1.1 seconds old and
  // gone, while at 2.05 both still count.
  expect(live(14, 2.1)).toHaveLength(1);
  expect(live(14, 2.05)).toHaveLength(2);
  expect(live(12, 3.9)).toHaveLength(0);
  expect(live(5, 2)).toEqual([]);
  // Speeds above 4 are treated as 4.
  expect([0, 4, 9].map((speed) => rSeriesLightingPreviewSpeed(speed).toFixed(2))).toEqual([
    ...["0.32", "3.20", "3.20"],
  ]);
  // Effect 14 moves only while there are presses, and the per-key effect stands still.
  const moving = (mode: number, presses = 0) => rSeriesLightingPreviewAnimated("OVR61", mode, presses);
  expect([moving(1), moving(2), moving(14), moving(14, 1), moving(16)]).toEqual([
    ...[false, true, false, true, false],
  ]);
});

/** Returns the lights of a row of keys at one moment. */
function row(modelKey: string, mode: number, time: number, options: PreviewOptions = {}) {
  // The options come last, so they can replace any of the default values. Index 2 is the key in
  // the middle.
  return [0, 0.25, 0.5, 0.75, 1].map((x, index) =>
    rSeriesLightingPreviewColor({ modelKey, mode, time, index, x, y: 0.5, ...options }),
  );
}

test("only animated effects move, and all values stay within their limits", () => {
  for (const modelKey of ["OVR61", "OVR87", "OVR100"]) {
    for (const { mode, label } of rSeriesLightingEffects(modelKey)) {
      const events = [{ ...press, mode, index: 2 }];
      // All three moments come after the press at 1 and are less than a second later, so reactive
      // effects are still visible.
      const frames = [1.1, 1.4, 1.9].map((time) => row(modelKey, mode, time, { events }));
      const moves = new Set(frames.map((frame) => JSON.stringify(frame))).size > 1;
      // The frames have to differ exactly when the preview claims to be animated, so a new effect
      // must be right in both places.
      expect(moves, `${modelKey} ${label}`).toBe(rSeriesLightingPreviewAnimated(modelKey, mode, 1));
      for (const { opacity, color } of frames.flat()) {
        expect(opacity >= 0 && opacity <= 1).toBe(true);
        expect(Object.values(color).every((byte) => Number.isInteger(byte) && byte >= 0 && byte <= 255)).toBe(
          true,
        );
      }
    }
  }
});

test("single effects as the firmware shows them", () => {
  // Rounds to two decimals, so that tiny calculation errors don't matter.
  const levels = (lights: { opacity: number }[]) => lights.map(({ opacity }) => Number(opacity.toFixed(2)));
  const solidColor = { r: 1, g: 2, b: 3 };
  expect(row("OVR61", 1, 0, { solidColor, brightness: 0.5 })[0]).toEqual({ color: solidColor, opacity: 0.5 });
  expect(row("OVR61", 0, 0)[0]?.opacity).toBe(0);
  expect(row("OVR61", 16, 0, { keyColor: { r: 1, g: 0, b: 0 } })[0]?.color).toEqual({ r: 255, g: 0, b: 0 });
  expect(row("OVR61", 16, 0)[0]?.opacity).toBe(0);
  // All keys breathe together and start dark.
  expect(levels(row("OVR61", 2, 0))).toEqual([0.04, 0.04, 0.04, 0.04, 0.04]);
  // The Rainbow effect changes over time, but at one moment all keys share a color.
  expect(new Set(row("OVR61", 4, 2).map(({ color }) => JSON.stringify(color))).size).toBe(1);
  // A reversed wave is the mirror image of the normal one.
  expect(levels(row("OVR61", 5, 1, { direction: 1 }))).toEqual(levels(row("OVR61", 5, 1)).reverse());
  // Only the pressed key lights up. A ripple reaches all keys and stays.
  const events = [{ ...press, mode: 14, index: 2 }];
  // The press is on index 2, so only the third key is at full strength.
  expect(levels(row("OVR61", 14, 1, { events }))).toEqual([0.08, 0.08, 1, 0.08, 0.08]);
  // The ripple is still there 59 seconds after the press.
  expect(levels(row("OVR61", 13, 60, { events: [press] }))).toEqual([0.87, 0.87, 0.87, 0.87, 0.87]);
});
