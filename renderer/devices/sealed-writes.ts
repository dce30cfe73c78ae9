import { type Span, spans } from "./hid/bytes";

export interface MemoryWrite extends Span {
  data: Uint8Array;
}

/**
 * The writes that put an image into a macro memory, in an order that is safe to cut off anywhere: `emptyHead` first,
 * which makes the memory an empty one, then everything behind the image's first write, and that one last. Before it,
 * no macro is there to be played from half-written events.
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
