/** Indicator colors of the DPI stages, if neither the mouse nor its declaration defines any. */
export const STAGE_COLORS: readonly string[] = Object.freeze([
  "#ff3b30",
  "#32d74b",
  "#0a84ff",
  "#bf5af2",
  "#ff9f0a",
  "#64d2ff",
  "#ff375f",
  "#ffd60a",
]);

/** Returns the three bytes at `offset` as "#rrggbb". */
export function colorText(bytes: ArrayLike<number>, offset = 0): string {
  const hex = [0, 1, 2].map((index) => (bytes[offset + index] ?? 0).toString(16).padStart(2, "0"));
  return `#${hex.join("")}`;
}

/** Returns red, green and blue of "#rrggbb", in upper or lower case. Returns null for any other text. */
export function colorBytes(text: unknown): [number, number, number] | null {
  const [, hex] = /^#([0-9a-f]{6})$/i.exec(String(text ?? "").trim()) ?? [];
  if (!hex) return null;
  const value = Number.parseInt(hex, 16);
  return [value >> 16, (value >> 8) & 0xff, value & 0xff];
}
