/*
 * Converts colors between RGB and HSV, with a byte for each part. Both functions calculate with
 * fractions and measure the hue in sixths of the circle. They return to bytes only at the end, so
 * a round trip can be one step off.
 */
import { clampByte } from "./hid/bytes";

/**
 * A color in the form that keyboards' controls use. Each part is a byte, and the hue goes once around the
 * color circle.
 */
export interface HsvBytes {
  hue: number;
  saturation: number;
  value: number;
}

export type RgbBytes = [red: number, green: number, blue: number];

export function rgbToHsvBytes(r: number, g: number, b: number): HsvBytes {
  const red = clampByte(r) / 255;
  const green = clampByte(g) / 255;
  const blue = clampByte(b) / 255;
  const max = Math.max(red, green, blue);
  const delta = max - Math.min(red, green, blue);
  let sixths = 0;
  if (delta > 0) {
    // Negative if blue exceeds green. The wrap below corrects this: 255, 0, 60 gives about -0.24,
    // then 5.76 sixths, which is hue 245.
    if (max === red) sixths = ((green - blue) / delta) % 6;
    else if (max === green) sixths = (blue - red) / delta + 2;
    else sixths = (red - green) / delta + 4;
  }
  return {
    hue: clampByte((((sixths + 6) % 6) / 6) * 255),
    saturation: clampByte(max === 0 ? 0 : (delta / max) * 255),
    value: clampByte(max * 255),
  };
}

export function hsvBytesToRgb({ hue = 0, saturation = 0, value = 0 }: Partial<HsvBytes>): RgbBytes {
  const sixths = (clampByte(hue) / 255) * 6;
  const brightest = clampByte(value) / 255;
  const chroma = brightest * (clampByte(saturation) / 255);
  const second = chroma * (1 - Math.abs((sixths % 2) - 1));
  const bySixth: readonly RgbBytes[] = [
    [chroma, second, 0],
    [second, chroma, 0],
    [0, chroma, second],
    [0, second, chroma],
    [second, 0, chroma],
  ];
  // The fallback is the last sixth. It also takes hue 255, where the index is 6 and `second` is 0,
  // so the hue is red again.
  const rgb = bySixth[Math.floor(sixths)] ?? [chroma, 0, second];
  const grey = brightest - chroma;
  return rgb.map((channel) => clampByte((channel + grey) * 255)) as RgbBytes;
}
