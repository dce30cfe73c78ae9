/*
 * Translates macros between event lists and the keyboard's memory block. The block starts with a
 * table of two-byte offsets, one per slot, and the events follow from byte 64. An event takes four
 * bytes: two for the delay, one for flags and one for the code. Decoding and repairing find events
 * through the same walk, so they agree on where a macro ends.
 */
import { clampWhole, littleEndian, readLittleEndian } from "../hid/bytes";
import type { MacroEvent } from "../mechanical-manager";

export const OVR61_MACRO_SLOT_COUNT = 16;
export const OVR61_MACRO_MEMORY_BYTES = 4096;
/** Size of the slot table, which says where each macro begins. */
export const OVR61_MACRO_HEADER_BYTES = 64;
export const OVR61_MACRO_EVENT_MOUSE = 1;
export const OVR61_MACRO_EVENT_KEYBOARD = 2;
export const OVR61_MACRO_EVENT_WHEEL_VERTICAL = 3;
export const OVR61_MACRO_EVENT_WHEEL_HORIZONTAL = 4;

const EVENT_BYTES = 4;
const EMPTY_SLOT = 0xffff;
const LONGEST_DELAY = 0xffff;

/**
 * The flags byte holds the kind in its low six bits and two marks above them. A key press that
 * ends its macro is 0x02 + 0x40 + 0x80 = 0xc2.
 */
const KIND_BITS = 0x3f;
const KIND_KEYBOARD = 2;
const KIND_MOUSE = 3;
const PRESS = 0x40;
const LAST_EVENT = 0x80;
const MOUSE_BUTTON_CODES: readonly number[] = [1, 2, 4, 8, 16];

/**
 * The block numbers the kinds differently from MacroEvent: 3 is a mouse event in the block, but a
 * vertical wheel event as a type. Convert through these maps and don't mix the two.
 */
const KIND_OF_TYPE: ReadonlyMap<number, number> = new Map([
  [OVR61_MACRO_EVENT_MOUSE, KIND_MOUSE],
  [OVR61_MACRO_EVENT_KEYBOARD, KIND_KEYBOARD],
  [OVR61_MACRO_EVENT_WHEEL_VERTICAL, 4],
  [OVR61_MACRO_EVENT_WHEEL_HORIZONTAL, 5],
]);
const TYPE_OF_KIND: ReadonlyMap<number, number> = new Map(
  [...KIND_OF_TYPE].map(([type, kind]) => [kind, type]),
);

const MODIFIER_USAGE = 0xe0;

export function clampOvr61MacroDelay(value: unknown): number {
  return clampWhole(value, 0, LONGEST_DELAY);
}

/** Returns the key that a key map entry presses: its usage, or its only modifier. */
export function ovr61MacroCodeFromMapping(code1: number, code2: number): number {
  // Only a single bit has a whole logarithm: 2 gives bit 1 and so 0xe1. Several modifiers
  // together, such as 3, fall through to code2.
  const bit = Math.log2(code1);
  return code2 === 0 && code1 > 0 && Number.isInteger(bit) ? MODIFIER_USAGE + bit : Number(code2) || 0;
}

/** Returns the position of each event of a slot in the block. */
function eventPlaces(block: Uint8Array, slot: number): number[] {
  const start = readLittleEndian(block, 2 * slot);
  const places: number[] = [];
  if (start === 0 || start === EMPTY_SLOT) return places;
  for (let at = start; at + EVENT_BYTES <= block.length; at += EVENT_BYTES) {
    const flags = block[at + 2] ?? 0;
    // Encoded events always have a kind, so zero flags mean unused memory. This ends a macro that
    // lacks the last-event mark.
    if (flags === 0) break;
    places.push(at);
    if (flags & LAST_EVENT) break;
  }
  return places;
}

export function decodeOvr61Macros(block: Uint8Array): MacroEvent[][] {
  return Array.from({ length: OVR61_MACRO_SLOT_COUNT }, (_, slot) =>
    eventPlaces(block, slot).map((at) => {
      const flags = block[at + 2] ?? 0;
      return {
        delay: readLittleEndian(block, at),
        action: flags & PRESS ? 1 : 2,
        type: TYPE_OF_KIND.get(flags & KIND_BITS) ?? OVR61_MACRO_EVENT_MOUSE,
        code: block[at + 3] ?? 0,
      };
    }),
  );
}

export function encodeOvr61Macros(macros: readonly (readonly MacroEvent[])[]): Uint8Array<ArrayBuffer> {
  // Filling the table with 0xff marks all slots as empty. Slots without events stay that way.
  const block = new Uint8Array(OVR61_MACRO_MEMORY_BYTES).fill(0xff, 0, OVR61_MACRO_HEADER_BYTES);
  let at = OVR61_MACRO_HEADER_BYTES;
  for (const [slot, events] of macros.slice(0, OVR61_MACRO_SLOT_COUNT).entries()) {
    if (events.length === 0) continue;
    const end = at + EVENT_BYTES * events.length;
    if (end > block.length) throw new Error("OVR61 macro memory is full.");
    block.set(littleEndian(at), 2 * slot);
    block.set(events.flatMap(encodeEvent), at);
    // The flags are the second byte from the end of an event. Two events from 64 end at 72, so the
    // mark goes into byte 70.
    block[end - 2] = (block[end - 2] ?? 0) | LAST_EVENT;
    at = end;
  }
  return block;
}

function encodeEvent({ type, action, code, delay }: MacroEvent): number[] {
  const kind = KIND_OF_TYPE.get(type) ?? KIND_MOUSE;
  return [...littleEndian(clampOvr61MacroDelay(delay)), kind | (action === 1 ? PRESS : 0), code & 0xff];
}

/**
 * Repairs macros from an earlier encoding, which stored keys as mouse events. Mouse buttons have only these
 * five codes, so any other code is a key.
 */
export function normalizeOvr61MacroData(source: Uint8Array): { bytes: Uint8Array; repairedEvents: number } {
  // Works on a copy, so the caller's block stays as it was.
  const bytes = source.slice();
  let repairedEvents = 0;
  for (let slot = 0; slot < OVR61_MACRO_SLOT_COUNT; slot += 1) {
    for (const at of eventPlaces(bytes, slot)) {
      const flags = bytes[at + 2] ?? 0;
      if ((flags & KIND_BITS) !== KIND_MOUSE || MOUSE_BUTTON_CODES.includes(bytes[at + 3] ?? 0)) continue;
      // Replaces only the kind and keeps the press and last-event marks: 0x43 becomes 0x42.
      bytes[at + 2] = (flags & ~KIND_BITS) | KIND_KEYBOARD;
      repairedEvents += 1;
    }
  }
  return { bytes, repairedEvents };
}
