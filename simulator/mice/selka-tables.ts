/** The memory of a Selka, as the bytes of its frames: report id, length, profile, content, sum. */

export type Frame = Uint8Array<ArrayBuffer>;

/** Length of each report's frame, and the position of the sum in tables. */
export const REPORTS: Readonly<Record<number, { length: number; sum?: number }>> = {
  4: { length: 52, sum: 50 },
  5: { length: 13, sum: 11 },
  6: { length: 9 },
  8: { length: 59, sum: 57 },
  9: { length: 131 },
  11: { length: 8 },
  12: { length: 6 },
};

/** Bits that only the mouse itself uses. */
const OWN_BITS: Readonly<Record<number, (byte: number) => number>> = {
  4: (byte) => ([6, 7, 14, 15, 22, 23].includes(byte) || (byte >= 43 && byte < 50) ? 0xff : 0),
  5: (byte) => ([4, 5].includes(byte) ? 0x0f : [3, 6, 7, 8].includes(byte) ? 0xff : 0),
  6: () => 0,
  8: (byte) => ((byte >= 18 && byte < 27) || (byte >= 30 && byte < 51) ? 0xff : 0),
};

export function total(bytes: ArrayLike<number>, from: number, to: number): number {
  let sum = 0;
  for (let index = from; index < to; index += 1) sum += bytes[index] ?? 0;
  return sum % 0x10000;
}

/** Writes the sum into a table and returns it. */
export function seal(frame: Frame): Frame {
  const place = REPORTS[frame[0] ?? 0]?.sum;
  if (place) {
    const sum = total(frame, 3, place);
    frame.set([Math.floor(sum / 256), sum % 256], place);
  } else frame[4] = 0xff - (frame[3] ?? 0);
  return frame;
}

export function isSealed(frame: Frame): boolean {
  return seal(frame.slice()).every((byte, index) => byte === frame[index]);
}

/** Returns the first byte with a changed bit that only the mouse should use. */
export function spoiltByte(held: Frame, written: Frame): number | undefined {
  const bits = OWN_BITS[held[0] ?? 0];
  return [...held.keys()].find((byte) => ((held[byte] ?? 0) ^ (written[byte] ?? 0)) & (bits?.(byte) ?? 0));
}

function frame(bytes: number[]): Frame {
  const [reportId = 0, length = 0] = bytes;
  const whole = new Uint8Array(length);
  whole.set(bytes);
  if (reportId === 0x04) whole.set([3, 1, 4, 1, 5, 9, 2], 43);
  return seal(whole);
}

export function factoryTables(): Record<number, Frame> {
  const dpi = [800, 1600, 2400, 4800, 8000, 16000];
  const colors = [0xff0000, 0x00ff00, 0x0000ff, 0x00ffff, 0xffff00, 0xff00ff];
  const actions: Record<number, number> = { 1: 2, 2: 3, 3: 4, 4: 5, 5: 6, 9: 13, 12: 1, 17: 9, 18: 10 };
  return {
    4: frame([
      ...[0x04, 52, 1, 0x10, 0x10, 0x3f, 1, 2],
      ...[...dpi.map((value) => value % 256), 0, 0],
      ...[...dpi.map((value) => Math.floor(value / 256)), 0, 0],
      2,
      ...colors.flatMap((color) => [color >> 16, (color >> 8) % 256, color % 256]),
    ]),
    5: frame([0x05, 13, 1, 0x13, 2, 0xa3, 0, 0x80, 0xff, 10, 4]),
    6: frame([0x06, 9, 1, 1]),
    8: frame([
      ...[0x08, 59, 1],
      ...Array.from({ length: 18 }, (_, slot) => [actions[slot + 1] ?? 0, 0, 0]).flat(),
    ]),
  };
}
