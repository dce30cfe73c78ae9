import { Color, type RGB, SRGBColorSpace } from "three";

const WHITE = new Color(1, 1, 1);

/**
 * Returns a new color from a color, a CSS text or channels up to 1 or 255. Otherwise, returns a copy of the fallback.
 */
export function colorFromValue(value: unknown, fallback: Color = WHITE): Color {
  if (value instanceof Color) return value.clone();
  if (typeof value === "string") return fallback.clone().setStyle(value);
  if (typeof value === "number") return new Color(value);
  if (!value || typeof value !== "object") return fallback.clone();
  const channels = value as Partial<Record<"r" | "g" | "b" | "red" | "green" | "blue", number>>;
  const rgb = [channels.r ?? channels.red, channels.g ?? channels.green, channels.b ?? channels.blue].map(
    (channel) => Number(channel) || 0,
  ) as [number, number, number];
  const scale = Math.max(...rgb) > 1 ? 255 : 1;
  return new Color().setRGB(rgb[0] / scale, rgb[1] / scale, rgb[2] / scale, SRGBColorSpace);
}

const channels: RGB = { r: 0, g: 0, b: 0 };

/** Returns the color in the format that the rest of Studio uses. */
export function rgbBytesFromColor(color: Color): RGB {
  const { r, g, b } = color.getRGB(channels, SRGBColorSpace);
  return { r: Math.round(255 * r), g: Math.round(255 * g), b: Math.round(255 * b) };
}

/** Returns whether two colors are visibly different. */
export function colorsDiffer(one: Color, other: Color): boolean {
  const differs = (channel: "r" | "g" | "b") => Math.abs(one[channel] - other[channel]) > COLOR_STEP;
  return differs("r") || differs("g") || differs("b");
}

export const COLOR_STEP = 0.002;
