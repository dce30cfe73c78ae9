/*
 * Converts between macro events and the byte stream that the board keeps: sixteen macros in a row,
 * each closed by a zero byte. An action is a marker, a kind and either a two-byte keycode or a
 * delay in decimal digits. Decoding skips what it doesn't know, while encoding throws if the
 * result is too large.
 */
import { clampWhole } from "../hid/bytes";
import type { MacroEvent } from "../mechanical-manager";

export const VO61_VIA_MACRO_MEMORY_BYTES = 338;
export const VO61_VIA_MACRO_SLOT_COUNT = 16;

/**
 * Longer delays are cut to this value in both directions, so a delay has at most four digits when
 * written.
 */
const LONGEST_DELAY = 9999;
const ACTION = 0x01;
const TAP = 0x01;
const DOWN = 0x02;
const UP = 0x03;
const DELAY = 0x04;
const DELAY_END = 0x7c;

const PRESS = 1;
const RELEASE = 2;

/**
 * Reads sixteen macros, each up to its 0x00. Keycodes may contain that byte too, so each action has to be
 * read.
 */
export function decodeVo61ViaMacros(source: Uint8Array): MacroEvent[][] {
  const bytes = source.subarray(0, VO61_VIA_MACRO_MEMORY_BYTES);
  const slots: MacroEvent[][] = Array.from({ length: VO61_VIA_MACRO_SLOT_COUNT }, () => []);
  let slot = 0;
  for (let at = 0; at < bytes.length && slot < slots.length; at += 1) {
    const events = slots[slot] ?? [];
    // Only a zero between actions gets here. Those inside keycodes are passed over by the steps
    // below.
    if (bytes[at] === 0) slot += 1;
    if (bytes[at] !== ACTION || at + 1 === bytes.length) continue;
    at += 1;
    const action = bytes[at] ?? 0;
    if (action === DELAY) {
      const digits = textUntilEnd(bytes, at + 1);
      const last = events.at(-1);
      // A delay belongs to the event before it, which is the release after a tap. Without an event
      // it is dropped.
      if (last) last.delay = clampDelay(digits);
      at += digits.length;
      // If the end mark is missing, the position stays on the last digit, and the loop then meets
      // the zero that closes the macro.
      if (bytes[at + 1] === DELAY_END) at += 1;
    } else if (action >= TAP && action <= UP && at + 2 < bytes.length) {
      // The high byte comes first: 5, 0 is keycode 0x500.
      const code = (bytes[at + 1] ?? 0) * 256 + (bytes[at + 2] ?? 0);
      const event = { type: 2, code, delay: 0 };
      // A tap passes both conditions and yields a press and a release, while the other kinds pass
      // one.
      if (action !== UP) events.push({ ...event, action: PRESS });
      if (action !== DOWN) events.push({ ...event, action: RELEASE });
      at += 2;
    }
  }
  return slots;
}

function textUntilEnd(bytes: Uint8Array, start: number): string {
  let end = start;
  // Stopping at a zero as well keeps a delay without its end mark from swallowing the next macro.
  while (end < bytes.length && bytes[end] !== DELAY_END && bytes[end] !== 0) end += 1;
  return String.fromCharCode(...bytes.subarray(start, end));
}

export function encodeVo61ViaMacros(macros: readonly (readonly MacroEvent[])[]): Uint8Array<ArrayBuffer> {
  // Even an empty macro takes its zero byte, so 322 of the 338 bytes are left for actions.
  const bytes = Array.from({ length: VO61_VIA_MACRO_SLOT_COUNT }, (_, slot) => {
    return [...encodeSlot(macros[slot] ?? []), 0];
  }).flat();
  if (bytes.length > VO61_VIA_MACRO_MEMORY_BYTES) {
    throw new Error(`VO61 Pro macro data exceeds ${VO61_VIA_MACRO_MEMORY_BYTES} bytes.`);
  }
  const buffer = new Uint8Array(VO61_VIA_MACRO_MEMORY_BYTES);
  buffer.set(bytes);
  return buffer;
}

/** Encodes a macro. A press followed directly by its release becomes a tap. */
function encodeSlot(events: readonly MacroEvent[]): number[] {
  const bytes: number[] = [];
  for (let index = 0; index < events.length; index += 1) {
    const event = events[index];
    if (!event) continue;
    const next = events[index + 1];
    const taps =
      event.action === PRESS &&
      next?.action === RELEASE &&
      next.type === event.type &&
      clampKeycode(next.code) === clampKeycode(event.code);
    // The release is already part of the tap and must not be written again.
    if (taps) index += 1;
    const code = clampKeycode(event.code);
    const action = taps ? TAP : event.action === PRESS ? DOWN : UP;
    bytes.push(ACTION, action, code >> 8, code & 0xff);
    const delay = clampDelay(taps ? next.delay : event.delay);
    // A delay of 0 takes no bytes. 100 becomes 1, 4, the characters 1, 0, 0 and the end mark.
    if (delay > 0) bytes.push(ACTION, DELAY, ...digitsOf(delay), DELAY_END);
  }
  return bytes;
}

function digitsOf(number: number): number[] {
  return [...String(number)].map((digit) => digit.charCodeAt(0));
}

function clampKeycode(code: number): number {
  return clampWhole(code, 0, 0xffff);
}

/**
 * Takes a number from an event or the digits from the stream: the text 12000 gives 9999.
 */
function clampDelay(milliseconds: number | string): number {
  return clampWhole(milliseconds, 0, LONGEST_DELAY);
}
