/*
 * Packs a macro into a 512-byte table and unpacks it again. Three head bytes hold the slot and the
 * big-endian number of actions; three bytes for each action follow, and the rest stays zero.
 */
import { bigEndian, clampByte, clampWhole, readBigEndian } from "../../hid/bytes";
import type { MacroContext } from "../mouse-settings";
import { TORMAK_V2_LENGTHS } from "./frames";

const HEAD_BYTES = 3;
const ACTION_BYTES = 3;
/**
 * (512 - 3) / 3 rounds down to 169, leaving two bytes over.
 */
const ACTIONS = Math.floor((TORMAK_V2_LENGTHS.macro - HEAD_BYTES) / ACTION_BYTES);
const RELEASE = 0x80;

/**
 * Encodes a macro. Each action has a release bit, a type (3 bits), a delay (12 bits) and a value. The table has no room
 * for a name.
 */
export function encodeTormakV2Macro({
  slot = 1,
  contexts = [],
}: {
  slot?: number;
  contexts?: readonly Partial<MacroContext>[];
}): Uint8Array<ArrayBuffer> {
  if (contexts.length > ACTIONS) throw new RangeError(`TORMAK V2 macros support up to ${ACTIONS} actions.`);
  const table = new Uint8Array(TORMAK_V2_LENGTHS.macro);
  table.set([clampWhole(slot, 1, 255), ...bigEndian(contexts.length)]);
  table.set(
    contexts.flatMap(({ status, type, delay, value }) => {
      const [high = 0, low = 0] = bigEndian(clampWhole(delay, 0, 0xfff));
      // Status 1, type 2, delay 40 and value 3 become 0xa0, 40, 3. The limits on delay and type
      // keep each out of its neighbor's bits.
      return [(status ? RELEASE : 0) | (clampWhole(type, 1, 6) << 4) | high, low, clampByte(value)];
    }),
    HEAD_BYTES,
  );
  return table;
}

/**
 * Returns null if the head announces more actions than the bytes can hold.
 */
export function parseTormakV2Macro(bytes: Uint8Array): { slot: number; contexts: MacroContext[] } | null {
  const count = readBigEndian(bytes, 1);
  if (bytes.length < HEAD_BYTES + ACTION_BYTES * count) return null;
  return {
    slot: bytes[0] ?? 0,
    contexts: Array.from({ length: count }, (_, index) => {
      const [head = 0, low = 0, value = 0] = bytes.subarray(HEAD_BYTES + ACTION_BYTES * index);
      return {
        status: head & RELEASE ? 1 : 0,
        type: (head >> 4) & 7,
        value,
        delay: (head & 0x0f) * 256 + low,
      };
    }),
  };
}
