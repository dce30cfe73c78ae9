/**
 * Functions that read the numbers in key data. These are text in files, numbers in the SDK, and can be
 * anything in a profile. None of the functions throws.
 */

function isAbsent(value: unknown): value is null | undefined | "" {
  return value === null || value === undefined || value === "";
}

/** Returns the whole number at the beginning of the text, or 0 if there is none. */
export function parseDec(value: unknown): number {
  return isAbsent(value) ? 0 : Number.parseInt(String(value), 10) || 0;
}

/** Reads text as hexadecimal, with or without "0x". Returns 0 if that fails. */
export function parseHex(value: unknown): number {
  return hexadecimal(value) || 0;
}

/**
 * Reads text as decimal if all of it is a number, otherwise as hexadecimal. For a `hidCode`, use `hidCodeOf`.
 */
export function parseNumericCode(value: unknown): number {
  if (isAbsent(value)) return Number.NaN;
  const whole = Number(String(value));
  return Number.isFinite(whole) ? whole : parseHex(value);
}

/** Like `parseHex`, but returns NaN instead of 0 for text that can't be read. */
export function hexadecimal(value: unknown): number {
  if (typeof value === "number") return Number.isFinite(value) ? value : Number.NaN;
  const digits = /^(?:0x)?([0-9a-f]+)/i.exec(isAbsent(value) ? "" : String(value).trim())?.[1];
  return digits ? Number.parseInt(digits, 16) : Number.NaN;
}

/**
 * Returns a key's usage. Its text is always hexadecimal: "51" is the down arrow (0x51), not the semicolon
 * (51).
 */
export function hidCodeOf(key: unknown): number {
  return isObject(key) ? hexadecimal(key.hidCode) : Number.NaN;
}

/** Returns a number or the number in a text. Returns NaN for everything else, including empty text. */
export function finiteNumber(value: unknown): number {
  const readable = typeof value === "number" || (typeof value === "string" && value.trim() !== "");
  const number = readable ? Number(value) : Number.NaN;
  return Number.isFinite(number) ? number : Number.NaN;
}

/** Returns true for everything that has members, lists included. `isRecord` is for data without lists. */
export function isObject(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null;
}
