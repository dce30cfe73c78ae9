/*
 * Stores advanced keys in the keyboard's pool and binds keys to them. Saving turns a payload into
 * a 40-byte record and writes it to a given slot or a free one; reading cuts the pool's bytes into
 * records and decodes them. A saved record isn't tied to a key until setAdvancedKeys writes a key
 * action that names its slot. No copy of the pool is kept here, so it is read from the board
 * whenever it is needed.
 */
import { spans } from "../../hid/bytes";
import type {
  AdvancedKeyPayload,
  AdvancedKeySlot,
  AdvancedKeyType,
  KeyLayer,
  Placed,
  SdkKey,
} from "../sdk-types";
import { COMMAND, DONE, READ, WRITE } from "./commands";
import { freeSlot, readKeyMaps, slotsBehindKeys } from "./free-slot";
import { ADVANCED, tupleAt, tupleOf, writeKeys } from "./key-map";
import type { Board } from "./link";
import { inRange, keyWith } from "./values";

const EMPTY_SLOT = 0x01;
export const POOL_SLOTS = 40;

/**
 * A record has 4 header bytes (slot, type, hold time, number of keys), 4 travel points and 4 keys
 * of 8 bytes, so 8 + 4 * 8 = 40. Each key is a 4-byte tuple followed by its 4 steps.
 */
const RECORD = 40;
const POINTS = 4;
const POINT_COUNT = 4;
const KEYS = 8;
const KEY = 8;
const MOST_KEYS = 4;
/** Types by their number in a record. */
const TYPES: readonly AdvancedKeyType[] = ["DKS", "MT", "TGL", "RS", "RKRT"];

export const ADVANCED_KEYS = {
  initAdvancedKeys: readPool,
  saveDKS: saver("DKS"),
  saveMT: saver("MT"),
  saveTGL: saver("TGL"),
  saveRS: saver("RS"),

  async setAdvancedKeys(board: Board, { key, advKey, layer }: Binding) {
    const slot = poolSlot(advKey.index);
    const action = { code1: ADVANCED, hidCode: slot, code3: slot, code4: 0 };
    await writeKeys(board, layer, [{ index: key.index, key: action }]);
    return DONE;
  },

  async delKey(board: Board, slot: number): Promise<{ data: AdvancedKeySlot[] }> {
    await emptyPoolSlot(board, slot);
    return { data: await readPool(board) };
  },
};

interface Binding {
  key: SdkKey;
  advKey: { index: number };
  layer: KeyLayer;
}

export async function emptyPoolSlot(board: Board, slot: number): Promise<void> {
  await board.write(COMMAND.advancedKeys, EMPTY_SLOT, [poolSlot(slot)]);
}

async function readPool(board: Board): Promise<AdvancedKeySlot[]> {
  return poolRecords(await board.read(COMMAND.advancedKeys, READ)).map(decodeRecord);
}

function saver(type: AdvancedKeyType) {
  return async (board: Board, payload: AdvancedKeyPayload): Promise<Placed<AdvancedKeySlot>> => {
    if (payload.index !== undefined) {
      await board.write(COMMAND.advancedKeys, WRITE, encodeRecord(type, payload, payload.index));
      return { index: payload.index };
    }
    const pool = await readPool(board);
    const used = pool.map(({ index }) => index);
    // A slot that a key points to counts as taken even if it holds no record, since that key would
    // start to use the new one.
    const index = freeSlot(POOL_SLOTS, used, slotsBehindKeys(await readKeyMaps(board), ADVANCED));
    // Encoding comes before the slot is emptied: a payload out of range throws here, while the
    // replaced record is still stored.
    const record = encodeRecord(type, payload, index);
    const replaced = pool.find((entry) => entry.index === index);
    if (replaced) await emptyPoolSlot(board, index);
    await board.write(COMMAND.advancedKeys, WRITE, record);
    return { index, ...(replaced && { replaced }) };
  };
}

function poolSlot(slot: number): number {
  return inRange(slot, 0, POOL_SLOTS - 1, "An advanced key's slot");
}

export function poolRecords(bytes: Uint8Array): Uint8Array[] {
  return spans(bytes.length, RECORD).map(({ offset }) => bytes.subarray(offset, offset + RECORD));
}

function decodeRecord(bytes: Uint8Array): AdvancedKeySlot {
  const [index = 0, type = 0, duration = 0, count = 0] = bytes;
  // Types count from 1 in a record, so 1 is DKS and 5 is RKRT. A 0 gives undefined.
  const name = TYPES[type - 1];
  const keys = Array.from({ length: count }, (_, key) => keyWith(tupleAt(bytes, KEYS + key * KEY)));
  return {
    index,
    type: name,
    keys,
    ...(name === "MT" && { duration }),
    ...(name === "DKS" && {
      travelPoints: [...bytes.subarray(POINTS, KEYS)],
      bindings: keys.map((key, slot) => ({ slot, key, steps: stepsAt(bytes, slot) })),
    }),
  };
}

function stepsAt(bytes: Uint8Array, slot: number): number[] {
  // For slot 1, the key's bytes end before 8 + 2 * 8 = 24, so its steps are bytes 20 to 23.
  const end = KEYS + (slot + 1) * KEY;
  return [...bytes.subarray(end - POINT_COUNT, end)];
}

function encodeRecord(type: AdvancedKeyType, payload: AdvancedKeyPayload, index: number): Uint8Array {
  const record = new Uint8Array(RECORD);
  const bindings = "bindings" in payload ? payload.bindings : payload.keys.map(plainBinding);
  const duration = ("duration" in payload && payload.duration) || 0;
  // The count reaches up to the highest slot: bindings for slots 0 and 2 give 3, and the bytes of
  // slot 1 stay zero. No bindings give 0, which the range check below refuses.
  const count = Math.max(0, ...bindings.map(({ slot }) => slot + 1));
  record.set([
    poolSlot(index),
    TYPES.indexOf(type) + 1,
    inRange(duration, 0, 200, "A hold time"),
    inRange(count, 1, MOST_KEYS, "The number of keys"),
  ]);
  if ("travelPoints" in payload) {
    record.set(
      payload.travelPoints.map((point) => inRange(point, 0, 0xff, "A travel point")),
      POINTS,
    );
  }
  for (const { slot, key, steps } of bindings) record.set([...tupleOf(key), ...steps], KEYS + slot * KEY);
  return record;
}

function plainBinding(key: SdkKey, slot: number): { slot: number; key: SdkKey; steps: number[] } {
  return { slot, key, steps: [] };
}
