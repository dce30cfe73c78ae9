/*
 * Checks both color conversions against fixed examples. A row holds the RGB input, its HSV bytes
 * and, where rounding changes the color, the RGB that comes back.
 */
import { expect, test } from "vitest";
import { hsvBytesToRgb, type RgbBytes, rgbToHsvBytes } from "./hsv-bytes";

test.each<[RgbBytes, [number, number, number], RgbBytes?]>([
  [
    [0, 0, 0],
    [0, 0, 0],
  ],
  [
    [255, 0, 0],
    [0, 255, 255],
  ],
  // Converted colors may differ by one step.
  [
    [255, 90, 31],
    [11, 224, 255],
    [255, 89, 31],
  ],
  [
    [255, 0, 60],
    [245, 255, 255],
  ],
  [
    [40, 80, 200],
    [159, 204, 200],
    [40, 81, 200],
  ],
])("%j is %j", (rgb, [hue, saturation, value], back = rgb) => {
  expect(rgbToHsvBytes(...rgb)).toEqual({ hue, saturation, value });
  expect(hsvBytesToRgb({ hue, saturation, value })).toEqual(back);
});

// Hue 255 is a full turn, so it gives the same red as hue 0.
test("the highest hue is next to the lowest", () => {
  expect(hsvBytesToRgb({ hue: 255, saturation: 255, value: 255 })).toEqual([255, 0, 0]);
});
