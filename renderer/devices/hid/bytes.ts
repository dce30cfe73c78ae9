/** Returns a copy of the bytes in a view, which may be part of a larger buffer. */
export function copyBytes(source: ArrayBufferView | ArrayBuffer): Uint8Array<ArrayBuffer> {
  return ArrayBuffer.isView(source)
    ? new Uint8Array(source.buffer, source.byteOffset, source.byteLength).slice()
    : new Uint8Array(source).slice();
}

/** Returns a copy of the bytes in a view, a buffer or a list. Null and undefined have none. */
export function bytesFrom(
  source: ArrayBufferView | ArrayBuffer | ArrayLike<number> | null | undefined,
): Uint8Array<ArrayBuffer> {
  if (!source) return new Uint8Array(0);
  return ArrayBuffer.isView(source) || source instanceof ArrayBuffer
    ? copyBytes(source)
    : Uint8Array.from(source);
}

/**
 * Returns the value as a whole number within the limits. Halves are rounded up, and anything that isn't a
 * number counts as 0.
 */
export function clampWhole(value: unknown, min: number, max: number): number {
  const number = Number(value);
  return Math.min(max, Math.max(min, Number.isNaN(number) ? 0 : Math.round(number)));
}

export function clampByte(value: unknown): number {
  return clampWhole(value, 0, 255);
}

/** Returns a whole number as `size` bytes, low byte first. */
export function littleEndian(value: number, size = 2): number[] {
  return Array.from({ length: size }, (_, index) => Math.floor(value / 256 ** index) & 0xff);
}

/** Returns a whole number as `size` bytes, high byte first. */
export function bigEndian(value: number, size = 2): number[] {
  return littleEndian(value, size).reverse();
}

/** Reads the number at `offset`, low byte first. Missing bytes count as 0. */
export function readLittleEndian(bytes: ArrayLike<number>, offset: number, size = 2): number {
  let value = 0;
  for (let index = size - 1; index >= 0; index -= 1) value = value * 256 + (bytes[offset + index] ?? 0);
  return value;
}

/** Reads the number at `offset`, high byte first. Missing bytes count as 0. */
export function readBigEndian(bytes: ArrayLike<number>, offset: number, size = 2): number {
  let value = 0;
  for (let index = 0; index < size; index += 1) value = value * 256 + (bytes[offset + index] ?? 0);
  return value;
}

export function sameBytes(left: ArrayLike<number>, right: ArrayLike<number>): boolean {
  if (left.length !== right.length) return false;
  for (let index = 0; index < left.length; index += 1) if (left[index] !== right[index]) return false;
  return true;
}

export function joinBytes(...parts: readonly ArrayLike<number>[]): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0));
  let offset = 0;
  for (const part of parts) {
    bytes.set(part, offset);
    offset += part.length;
  }
  return bytes;
}

/** Returns the sum of the bytes as one byte. */
export function byteSum(bytes: Iterable<number>): number {
  let sum = 0;
  for (const byte of bytes) sum += byte;
  return sum & 0xff;
}

export interface Span {
  offset: number;
  length: number;
}

/** Divides `total` bytes into spans of at most `size`. */
export function spans(total: number, size: number): Span[] {
  const list: Span[] = [];
  for (let offset = 0; offset < total; offset += size) {
    list.push({ offset, length: Math.min(size, total - offset) });
  }
  return list;
}
