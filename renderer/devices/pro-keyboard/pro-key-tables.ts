import { clampByte } from "../hid/bytes";
import type { KeyColorEntry, MechanicalKeyEntry } from "../mechanical-manager";

export const KEY_SLOT_COUNT = 128;
/** Number of bytes for a slot in a key map layer, and for an LED in a color buffer. */
export const SLOT_BYTES = 3;
export const TABLE_BYTES = KEY_SLOT_COUNT * SLOT_BYTES;
const NO_LED = 0xff;

const SLOTS = Array.from({ length: KEY_SLOT_COUNT }, (_, index) => index);

export function isKeySlot(index: number): boolean {
  return Number.isInteger(index) && index >= 0 && index < KEY_SLOT_COUNT;
}

export function keyBytes({ type, code1, code2 }: MechanicalKeyEntry): number[] {
  return [type, code1, code2].map(clampByte);
}

export function keyEntries(table: Uint8Array): MechanicalKeyEntry[] {
  return SLOTS.map((index) => {
    const [type = 0, code1 = 0, code2 = 0] = table.subarray(index * SLOT_BYTES);
    return { index, type, code1, code2, code3: 0 };
  });
}

export function patchKeys(table: Uint8Array, entries: readonly MechanicalKeyEntry[]): void {
  for (const entry of entries) {
    if (isKeySlot(entry.index)) table.set(keyBytes(entry), entry.index * SLOT_BYTES);
  }
}

/**
 * Returns the color of each key. The light matrix has the LED of each key slot, and colors are stored by LED.
 */
export function colorEntries(colors: Uint8Array, matrix: Uint8Array): KeyColorEntry[] {
  return SLOTS.map((index) => {
    const led = matrix[index] ?? NO_LED;
    const [r = 0, g = 0, b = 0] = led === NO_LED ? [] : colors.subarray(led * SLOT_BYTES);
    return { index, r, g, b };
  });
}

export function patchColors(colors: Uint8Array, matrix: Uint8Array, entries: readonly KeyColorEntry[]): void {
  for (const { index, r, g, b } of entries) {
    const led = matrix[index] ?? NO_LED;
    if (led < KEY_SLOT_COUNT) colors.set([r, g, b].map(clampByte), led * SLOT_BYTES);
  }
}
