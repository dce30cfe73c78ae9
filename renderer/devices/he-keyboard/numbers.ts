/** Key data is text in the files, numbers in the SDK and anything in a profile. These readers never fail. */

function isAbsent(value: unknown): value is null | undefined | "" {
  return value === null || value === undefined || value === "";
}

/** A leading whole number; 0 when there is none. */
export function parseDec(value: unknown): number {
  return isAbsent(value) ? 0 : Number.parseInt(String(value), 10) || 0;
}

/** Text as hexadecimal, with or without "0x"; 0 when it can't be read. */
export function parseHex(value: unknown): number {
  return hexadecimal(value) || 0;
}

/** Text as decimal where all of it is a number, else as hexadecimal. Not for a `hidCode`: see `hidCodeOf`. */
export function parseNumericCode(value: unknown): number {
  if (isAbsent(value)) return Number.NaN;
  const whole = Number(String(value));
  return Number.isFinite(whole) ? whole : parseHex(value);
}

/** As `parseHex`, but what can't be read is no number instead of 0. */
export function hexadecimal(value: unknown): number {
  if (typeof value === "number") return Number.isFinite(value) ? value : Number.NaN;
  const digits = /^(?:0x)?([0-9a-f]+)/i.exec(isAbsent(value) ? "" : String(value).trim())?.[1];
  return digits ? Number.parseInt(digits, 16) : Number.NaN;
}

/** A key's usage. Its text is always hexadecimal: "51" is the down arrow (0x51), not the semicolon (51). */
export function hidCodeOf(key: unknown): number {
  return isRecord(key) ? hexadecimal(key.hidCode) : Number.NaN;
}

/** A number, or text that is one; everything else, nothing and blanks too, is no number. */
export function finiteNumber(value: unknown): number {
  const readable = typeof value === "number" || (typeof value === "string" && value.trim() !== "");
  const number = readable ? Number(value) : Number.NaN;
  return Number.isFinite(number) ? number : Number.NaN;
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null;
}
