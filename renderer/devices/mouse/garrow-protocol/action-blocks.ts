/*
 * Converts shortcuts and macros to the blocks that the mouse stores, and back. Both kinds share
 * one event format: a byte with the direction in its top bits and the type in its low four, then a
 * 16-bit value, low byte first. Macro events add a delay, high byte first. The encoders limit
 * numbers and drop surplus events, and the parsers return null unless length, counts and checksum
 * fit.
 */
import { bigEndian, clampWhole, littleEndian, readBigEndian, readLittleEndian } from "../../hid/bytes";
import type { ContextMacro, KeyContext } from "../mouse-settings";
import { checkedBlock, tormakBlockHasValidChecksum } from "./packet";

const PRESS = 0x80;
const RELEASE = 0x40;
/** The two top bits, which are different for presses and releases. */
const DIRECTION = 0xc0;

const SHORTCUT_CONTEXTS = 5;
const SHORTCUT_EVENT_BYTES = 3;

const MACRO_NAME_BYTES = 30;
export const MACRO_EVENTS = 70;
export const MACRO_EVENT_BYTES = 5;
/** Position of a macro's event count. Its checksum covers everything from here. */
export const MACRO_COUNT_OFFSET = 1 + MACRO_NAME_BYTES;
const MACRO_EVENTS_OFFSET = MACRO_COUNT_OFFSET + 1;

/** Encodes the presses in order, then the releases in reverse order. */
export function encodeTormakShortcut(contexts: readonly Partial<KeyContext>[]): Uint8Array<ArrayBuffer> {
  // Keys after the fifth are dropped without an error.
  const keys = contexts.slice(0, SHORTCUT_CONTEXTS);
  if (keys.length === 0) throw new RangeError("A shortcut needs at least one HID context.");
  const presses = keys.flatMap((key) => keyEvent(PRESS, key));
  const releases = keys.toReversed().flatMap((key) => keyEvent(RELEASE, key));
  // The count includes releases. Keys A and B give 4, then A down, B down, B up, A up: 14 bytes
  // with the checksum.
  return Uint8Array.from(checkedBlock([2 * keys.length, ...presses, ...releases]));
}

export function parseTormakShortcut(bytes: Uint8Array): KeyContext[] | null {
  const count = (bytes[0] ?? 0) >> 1;
  const length = 2 + 2 * SHORTCUT_EVENT_BYTES * count;
  if (count === 0 || count > SHORTCUT_CONTEXTS || !isWhole(bytes, 0, length)) return null;
  // Only the presses are read, since the releases repeat the same keys.
  return Array.from({ length: count }, (_, index) => keyAt(bytes, 1 + SHORTCUT_EVENT_BYTES * index));
}

export function encodeTormakMacro({
  name = "",
  contexts = [],
}: {
  name?: string;
  contexts?: readonly Partial<ContextMacro["contexts"][number]>[];
}): Uint8Array<ArrayBuffer> {
  const nameBytes = new TextEncoder().encode(name);
  // The limit is in bytes: 11 characters of three bytes each make 33 and are rejected.
  if (nameBytes.length > MACRO_NAME_BYTES) {
    throw new RangeError(`A mouse macro name must be at most ${MACRO_NAME_BYTES} UTF-8 bytes.`);
  }
  const events = contexts.slice(0, MACRO_EVENTS);
  // The name "ab" becomes 2, 0x61, 0x62 and 28 bytes of 0xff, so the count is at a fixed position.
  const named = new Uint8Array(MACRO_COUNT_OFFSET).fill(0xff);
  named.set([nameBytes.length, ...nameBytes]);
  const checked = checkedBlock([
    events.length,
    ...events.flatMap((event) => [
      ...keyEvent(event.status === 1 ? RELEASE : PRESS, event),
      ...bigEndian(clampWhole(event.delay, 0, 0xffff)),
    ]),
  ]);
  return Uint8Array.from([...named, ...checked]);
}

/** Returns null if the block is erased, cleared or damaged. */
export function parseTormakMacro(bytes: Uint8Array): ContextMacro | null {
  const nameLength = bytes[0] ?? 0;
  const count = bytes[MACRO_COUNT_OFFSET] ?? 0;
  // The end includes the checksum: two events give 32 + 10 + 1 = 43.
  const end = MACRO_EVENTS_OFFSET + MACRO_EVENT_BYTES * count + 1;
  if (nameLength > MACRO_NAME_BYTES || count > MACRO_EVENTS || !isWhole(bytes, MACRO_COUNT_OFFSET, end)) {
    return null;
  }
  return {
    name: new TextDecoder().decode(bytes.subarray(1, 1 + nameLength)),
    contexts: Array.from({ length: count }, (_, index) => {
      const offset = MACRO_EVENTS_OFFSET + MACRO_EVENT_BYTES * index;
      return {
        status: ((bytes[offset] ?? 0) & DIRECTION) === PRESS ? 0 : 1,
        ...keyAt(bytes, offset),
        delay: readBigEndian(bytes, offset + SHORTCUT_EVENT_BYTES),
      };
    }),
  };
}

/**
 * The type must stay within four bits, because a larger one would change the direction when added.
 * A press of type 1 starts with 0x81, its release with 0x41.
 */
function keyEvent(direction: number, { type, value }: Partial<KeyContext>): number[] {
  return [direction + clampWhole(type, 0, 15), ...littleEndian(clampWhole(value, 0, 0xffff))];
}

function keyAt(bytes: Uint8Array, offset: number): KeyContext {
  return { type: (bytes[offset] ?? 0) & 0x0f, value: readLittleEndian(bytes, offset + 1) };
}

function isWhole(bytes: Uint8Array, start: number, end: number): boolean {
  // The length comes first, because `subarray` silently shortens a range that passes the end.
  return bytes.length >= end && tormakBlockHasValidChecksum(bytes.subarray(start, end));
}
