import { finiteNumber, isObject } from "../../devices/he-keyboard/numbers";
import type { HeSdkModule, Rgb, SdkColor } from "../../devices/he-keyboard/sdk-types";

/** Returns "#rrggbb" in lower case, or the fallback for anything else. */
export function sanitizeHexColor(value: unknown, fallback = "#000000"): string {
  const text = typeof value === "string" ? value.trim().toLowerCase() : "";
  return /^#[0-9a-f]{6}$/.test(text) ? text : fallback;
}

export function colorFromHex(hex: unknown): Rgb {
  const value = Number.parseInt(sanitizeHexColor(hex).slice(1), 16);
  return { r: value >> 16, g: (value >> 8) & 0xff, b: value & 0xff };
}

export function hexFromColor(color: Partial<Rgb>): string {
  const channels = [color.r, color.g, color.b].map((channel) => {
    const byte = Math.round(Math.min(255, Math.max(0, Number(channel) || 0)));
    return byte.toString(16).padStart(2, "0");
  });
  return `#${channels.join("")}`;
}

/** Returns a color from any form that the SDK or a profile uses. */
export function normalizeColor(color: unknown): Rgb {
  if (!isObject(color)) return colorFromHex(color);
  if (typeof color.toHex === "function") return colorFromHex(color.toHex());
  return {
    r: Number(color.r ?? color.red ?? 0),
    g: Number(color.g ?? color.green ?? 0),
    b: Number(color.b ?? color.blue ?? 0),
  };
}

export function normalizeColorHex(color: unknown): string {
  return hexFromColor(normalizeColor(color));
}

export function sdkColor(sdk: Pick<HeSdkModule, "Color">, { r, g, b }: Rgb): SdkColor {
  return new sdk.Color(r, g, b);
}

/** Returns the pairs of a stored map. Maps are stored as lists of pairs. */
export function safeMapEntries(entries: unknown): [key: unknown, value: unknown][] {
  if (!Array.isArray(entries)) return [];
  return entries.filter((entry) => Array.isArray(entry) && entry.length >= 2);
}

/** Returns colors by layout index, without invalid ones. */
export function sanitizedColorMap(entries: unknown): Map<number, string> {
  const colors = new Map<number, string>();
  for (const [key, value] of safeMapEntries(entries)) {
    const index = finiteNumber(key);
    const color = sanitizeHexColor(value, "");
    if (!Number.isNaN(index) && color) colors.set(index, color);
  }
  return colors;
}
