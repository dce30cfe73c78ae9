import { clampWhole, littleEndian, readLittleEndian } from "../hid/bytes";
import type { MacroEvent } from "../mechanical-manager";

// The macro memory of the PRO and R-Pro boards: a header, the position of each slot, then the macros in slot
// order.
const MACRO_SIGNATURE = [0xaa, 0x55] as const;
export const HEADER_BYTES = 8;
export const OFFSET_BYTES = 2;
export const MACRO_HEAD_BYTES = 4;
export const EVENT_BYTES = 4;

const KEY = 1;
const MOUSE = 3;
const PRESS = 0x80;
export const EVENT_FLAGS: readonly number[] = [KEY, KEY | PRESS, MOUSE, MOUSE | PRESS];

const SHORTEST_DELAY = 10;
const LONGEST_DELAY = 50_000;

type Slots = readonly (readonly MacroEvent[])[];

export function hasMacroSignature(image: Uint8Array): boolean {
  return MACRO_SIGNATURE.every((byte, index) => image[index] === byte);
}

/** Reads the macros. It ignores anything outside the image, and limits the number of events in each macro. */
export function decodeMacroImage(
  image: Uint8Array,
  slotCount: number,
  mostEvents = Number.POSITIVE_INFINITY,
): MacroEvent[][] {
  return Array.from({ length: slotCount }, (_, slot) => {
    const offset = readLittleEndian(image, HEADER_BYTES + OFFSET_BYTES * slot);
    const events = offset + MACRO_HEAD_BYTES;
    if (offset === 0 || events > image.length) return [];
    const count = Math.min(
      readLittleEndian(image, offset),
      mostEvents,
      Math.floor((image.length - events) / EVENT_BYTES),
    );
    return Array.from({ length: count }, (_, index) => decodeEvent(image, events + EVENT_BYTES * index));
  });
}

function decodeEvent(image: Uint8Array, at: number): MacroEvent {
  const flags = image[at + 3] ?? 0;
  const known = EVENT_FLAGS.includes(flags);
  return {
    type: known && (flags & MOUSE) === MOUSE ? 1 : 2,
    action: known && flags & PRESS ? 1 : 2,
    code: image[at + 2] ?? 0,
    delay: readLittleEndian(image, at),
  };
}

/** Returns the number of bytes that the macros need. */
function macroImageBytes(slots: Slots): number {
  const macros = slots.map(({ length }) => (length ? MACRO_HEAD_BYTES + EVENT_BYTES * length : 0));
  return macros.reduce((sum, bytes) => sum + bytes, HEADER_BYTES + OFFSET_BYTES * slots.length);
}

export function assertMacrosFit(slots: Slots, memoryBytes: number): void {
  const needed = macroImageBytes(slots);
  if (needed > memoryBytes) {
    throw new Error(`These macros need ${needed} bytes; this keyboard has ${memoryBytes}.`);
  }
}

/** Encodes the macros. One that doesn't fit becomes an empty slot. */
export function encodeMacroImage(slots: Slots, memoryBytes: number): Uint8Array<ArrayBuffer> {
  const image = new Uint8Array(memoryBytes);
  let end = HEADER_BYTES + OFFSET_BYTES * slots.length;
  for (const [slot, events] of slots.entries()) {
    const bytes = [...littleEndian(events.length), 0, 0, ...events.flatMap(encodeEvent)];
    if (events.length === 0 || end + bytes.length > memoryBytes) continue;
    image.set(littleEndian(end), HEADER_BYTES + OFFSET_BYTES * slot);
    image.set(bytes, end);
    end += bytes.length;
  }
  image.set([...MACRO_SIGNATURE, ...littleEndian(end), ...littleEndian(slots.length)]);
  return image;
}

function encodeEvent({ type, action, code, delay }: MacroEvent): number[] {
  return [
    ...littleEndian(clampWhole(delay, SHORTEST_DELAY, LONGEST_DELAY)),
    code & 0xff,
    (type === 2 ? KEY : MOUSE) | (action === 1 ? PRESS : 0),
  ];
}

/** Returns the header of a memory without macros. */
export function emptyMacroHeader(): Uint8Array {
  return encodeMacroImage(Array(8).fill([]), HEADER_BYTES + OFFSET_BYTES * 8);
}
