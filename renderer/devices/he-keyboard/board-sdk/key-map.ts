import { readBigEndian } from "../../hid/bytes";
import type { FirmwareMapping, KeyLayer, SdkKey } from "../sdk-types";
import { COMMAND, DONE } from "./commands";
import { DATA_BYTES, requestFrame } from "./frames";
import { type Board, ForeignKeyboard } from "./link";
import { recordsBySlot, SLOTS, slotOf } from "./slots";
import { inRange } from "./values";

const TUPLE = 4;
const LAYERS: Readonly<Record<KeyLayer, { read: number; write: number }>> = {
  default: { read: 0x80, write: 0x00 },
  fn: { read: 0x82, write: 0x02 },
};

const MOUSE = 18;
/** The action that holds the Fn layer. */
const FN = 0x01000000;

/** Kinds of actions, from the first byte of a key's four. */
export const MACRO = 16;
const COMBO = 19;
export const ADVANCED = 23;

/** Reads the action at an offset. The second and third byte of a mouse action are swapped in reports. */
export function tupleAt(bytes: Uint8Array, offset = 0): FirmwareMapping {
  const [code1 = 0, second = 0, third = 0, code4 = 0] = bytes.subarray(offset, offset + TUPLE);
  return code1 === MOUSE
    ? { code1, hidCode: third, code3: second, code4 }
    : { code1, hidCode: second, code3: third, code4 };
}

export function tupleOf({ code1, hidCode, code3, code4 }: FirmwareMapping): number[] {
  const bytes = code1 === MOUSE ? [code1, code3, hidCode, code4] : [code1, hidCode, code3, code4];
  return bytes.map((byte) => inRange(byte, 0, 0xff, "A key's code"));
}

export const KEY_MAP = {
  async getFnKey(board: Board): Promise<{ fnKeys: { index: number }[] }> {
    const tuples = recordsBySlot(await readLayer(board, "default"));
    return {
      fnKeys: tuples.flatMap((tuple, index) => (readBigEndian(tuple, 0, TUPLE) === FN ? [{ index }] : [])),
    };
  },

  async getLayoutKey(board: Board, layer: KeyLayer): Promise<{ recKeys: Map<number, FirmwareMapping> }> {
    return { recKeys: mappingsOf(await readLayer(board, layer)) };
  },

  async setKey(board: Board, entries: readonly { index: number; key: SdkKey }[], layer: KeyLayer) {
    await writeKeys(board, layer, entries);
    return DONE;
  },

  async setComboKey(board: Board, { keyIndex, keys, layer }: ComboKey) {
    if (keys.length < 2 || keys.length > 3) throw new Error("A combo needs two or three keys.");
    if (keys.some(({ code1 }) => code1 !== 0)) throw new Error("A combo can contain only normal keys.");
    // The key map can be written on every keyboard, but only open commands support combos in it.
    if (!(await board.knowsOpenCommands())) throw new ForeignKeyboard();
    const [hidCode = 0, code3 = 0, code4 = 0] = keys.map((key) => key.hidCode);
    await writeKeys(board, layer, [{ index: keyIndex, key: { code1: COMBO, hidCode, code3, code4 } }]);
    return DONE;
  },
};

interface ComboKey {
  keyIndex: number;
  keys: readonly SdkKey[];
  layer: KeyLayer;
}

/** Reads the actions of all slots in a layer. */
export async function readLayer(board: Board, layer: KeyLayer): Promise<Uint8Array<ArrayBuffer>> {
  const map = await board.read(COMMAND.keyMap, LAYERS[layer].read);
  if (map.length !== SLOTS * TUPLE) throw new Error("The keyboard's key map was incomplete.");
  return map;
}

export function mappingsOf(map: Uint8Array): Map<number, FirmwareMapping> {
  return new Map(recordsBySlot(map).map((tuple, slot) => [slot, tupleAt(tuple)]));
}

/**
 * Changes the given keys and leaves all others as they are on the keyboard. Pass the layer as `known` if the
 * same turn has read it.
 */
export async function writeKeys(
  board: Board,
  layer: KeyLayer,
  entries: readonly { index: number; key: FirmwareMapping }[],
  known?: Uint8Array<ArrayBuffer>,
): Promise<void> {
  if (!entries.length) return;
  const tuples = entries.map((entry) => ({ slot: slotOf(entry), tuple: tupleOf(entry.key) }));
  const map = known ?? (await readLayer(board, layer));
  for (const { slot, tuple } of tuples) map.set(tuple, slot * TUPLE);
  const pages = new Set(tuples.map(({ slot }) => Math.floor((slot * TUPLE) / DATA_BYTES)));
  await writePages(
    board,
    layer,
    map,
    [...pages].sort((left, right) => left - right),
  );
}

export async function writeLayer(board: Board, layer: KeyLayer, map: Uint8Array): Promise<void> {
  await writePages(board, layer, map, [...Array(Math.ceil(map.length / DATA_BYTES)).keys()]);
}

async function writePages(
  board: Board,
  layer: KeyLayer,
  map: Uint8Array,
  pages: readonly number[],
): Promise<void> {
  for (const page of pages) {
    const data = map.subarray(page * DATA_BYTES, (page + 1) * DATA_BYTES);
    await board.send(requestFrame({ command: COMMAND.keyMap, sub: LAYERS[layer].write, page, data }));
  }
}
