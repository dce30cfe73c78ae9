/*
 * Converts between macro lists and the keyboard's macro memory, and refuses contents it doesn't
 * know. Decoding validates the image before it reads a slot, and encoding validates its own result
 * before returning it. The byte format itself comes from the shared macro-image module.
 */
import { readLittleEndian } from "../hid/bytes";
import type { MacroEvent } from "../mechanical-manager";
import {
  assertMacrosFit,
  decodeMacroImage,
  EVENT_BYTES,
  EVENT_FLAGS,
  encodeMacroImage,
  HEADER_BYTES,
  hasMacroSignature,
  MACRO_HEAD_BYTES,
  OFFSET_BYTES,
} from "../pro-keyboard/macro-image";

export const R_PRO_MACRO_SLOT_COUNT = 16;
const DEFAULT_MEMORY_BYTES = 3072;
const SHORTEST_IMAGE = 24;
const MOST_SLOTS = 32;

/** Factory contents of the memory: one byte value up to a certain length, and another one after it. */
const BLANK_PATTERNS = [
  { head: 0x00, headBytes: 0, tail: 0x00 },
  { head: 0xff, headBytes: 0, tail: 0xff },
  { head: 0x00, headBytes: 256, tail: 0xff },
  { head: 0xff, headBytes: 16, tail: 0x00 },
] as const;

function isBlank(image: Uint8Array): boolean {
  return BLANK_PATTERNS.some(({ head, headBytes, tail }) =>
    image.every((byte, index) => byte === (index < headBytes ? head : tail)),
  );
}

/** Throws if the memory contains anything unknown, so that it is never changed. */
export function validateRProMacroData(image: Uint8Array, memoryBytes = image.length): void {
  if (image.length !== memoryBytes || image.length < SHORTEST_IMAGE) {
    throw new Error("R PRO macro memory size does not match the device.");
  }
  // Blank memory has no signature, so it must be accepted before the header is checked.
  if (isBlank(image)) return;
  if (!hasMacroSignature(image)) {
    throw new Error("Unrecognized R PRO macro header; original data was preserved.");
  }
  const end = readLittleEndian(image, 2);
  const slotCount = readLittleEndian(image, 4);
  // For 16 slots the table ends at byte 40, which is also the stored end of an image without
  // macros.
  const tableEnd = HEADER_BYTES + OFFSET_BYTES * slotCount;
  if (slotCount < 1 || slotCount > MOST_SLOTS || end < tableEnd || end > image.length) {
    throw new Error("Invalid R PRO macro bounds.");
  }
  for (let slot = 0; slot < slotCount; slot += 1) {
    const offset = readLittleEndian(image, HEADER_BYTES + OFFSET_BYTES * slot);
    // Offset 0 marks an empty slot, which has nothing to check.
    if (offset !== 0) validateMacro(image, offset, tableEnd, end);
  }
}

function validateMacro(image: Uint8Array, offset: number, tableEnd: number, end: number): void {
  const events = offset + MACRO_HEAD_BYTES;
  const eventsEnd = events + EVENT_BYTES * readLittleEndian(image, offset);
  // A macro must start behind the table and finish within the stored end. One event at offset 10
  // needs 4 + 4 bytes and so fits an end of 18, but not 17.
  if (offset < tableEnd || events > end || eventsEnd > end) {
    throw new Error("Invalid R PRO macro event bounds.");
  }
  for (let event = events; event < eventsEnd; event += EVENT_BYTES) {
    if (!EVENT_FLAGS.includes(image[event + 3] ?? 0)) {
      throw new Error("This R PRO macro contains an unsupported event; original data was preserved.");
    }
  }
}

export function decodeRProMacros(image: Uint8Array): MacroEvent[][] {
  validateRProMacroData(image);
  // Blank memory holds no slot count, so the usual 16 is used.
  const slotCount = hasMacroSignature(image) ? readLittleEndian(image, 4) : R_PRO_MACRO_SLOT_COUNT;
  return decodeMacroImage(image, slotCount);
}

export function encodeRProMacros(
  macros: readonly (readonly MacroEvent[])[],
  memoryBytes = DEFAULT_MEMORY_BYTES,
): Uint8Array<ArrayBuffer> {
  // Runs first, so that macros which are too long are refused with the number of bytes they need.
  assertMacrosFit(macros, memoryBytes);
  const image = encodeMacroImage(macros, memoryBytes);
  validateRProMacroData(image, memoryBytes);
  return image;
}
