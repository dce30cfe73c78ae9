import { type Span, spans } from "./hid/bytes";

export interface MemoryWrite extends Span {
  data: Uint8Array;
}

/**
 * Returns the writes that store an image in a macro memory, in an order that allows an interruption after any of them.
 * First comes `emptyHead`, which marks the memory as empty, then everything after the image's first part, and that part
 * at the end. Until then the memory counts as empty, so the keyboard never plays an incomplete macro.
 */
export function sealedWrites(image: Uint8Array, chunkBytes: number, emptyHead: Uint8Array): MemoryWrite[] {
  const writes = spans(image.length, chunkBytes).map(({ offset, length }) => ({
    offset,
    length,
    data: image.subarray(offset, offset + length),
  }));
  const [first, ...rest] = writes;
  if (!first) return [];
  const empty = emptyHead.subarray(0, first.length);
  return [{ offset: 0, length: empty.length, data: empty }, ...rest, first];
}
