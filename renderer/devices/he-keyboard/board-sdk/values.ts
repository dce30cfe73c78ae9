/*
 * Provides the key and color objects of the SDK's interface, and the range check that other
 * modules apply to numbers before they send them to the keyboard.
 */
import { clampByte } from "../../hid/bytes";
import type { FirmwareMapping, Rgb, SdkColor, SdkKey } from "../sdk-types";

export class Key implements SdkKey {
  index = 0;
  name = "";
  code = "";
  code1 = 0;
  hidCode = 0;
  code3 = 0;
  code4 = 0;
  width = 0;
  height = 0;
  x = 0;
  y = 0;
  hardwareUnverified = false;
}

export class Color implements SdkColor {
  r: number;
  g: number;
  b: number;

  constructor(r = 0, g = 0, b = 0) {
    this.r = r;
    this.g = g;
    this.b = b;
  }

  toHex(): string {
    // Padding keeps two digits for each channel: 255, 0 and 10 become "#ff000a".
    return `#${colorBytes(this)
      .map((channel) => channel.toString(16).padStart(2, "0"))
      .join("")}`;
  }
}

export function colorBytes({ r, g, b }: Rgb): number[] {
  return [r, g, b].map(clampByte);
}

export function colorAt(bytes: Uint8Array, offset: number): Color {
  // Channels beyond the end of the bytes are undefined here and become 0 through the constructor's
  // defaults.
  const [r, g, b] = bytes.subarray(offset, offset + 3);
  return new Color(r, g, b);
}

export function keyWith(mapping: FirmwareMapping): Key {
  return Object.assign(new Key(), mapping);
}

/** Returns the value if the keyboard can store it. Throws otherwise, instead of limiting it. */
export function inRange(value: unknown, lowest: number, highest: number, what: string): number {
  // Numeric text is accepted, so "12" returns 12, while 1.5 and NaN throw.
  const number = Number(value);
  if (Number.isInteger(number) && number >= lowest && number <= highest) return number;
  throw new RangeError(`${what} must be a whole number from ${lowest} to ${highest}, not ${value}.`);
}
