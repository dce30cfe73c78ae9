/*
 * Stores macros in the keyboard's ten slots and binds keys to them. A key doesn't contain its
 * macro: its action names the slot, the play mode and the repeat count. Saving therefore reads
 * both key layers and the stored macros, picks a slot, writes the macro and only then the key.
 * This must happen within one turn, so that what was read still holds.
 */
import { bigEndian, readBigEndian, sameBytes } from "../../hid/bytes";
import type { KeyLayer, MacroSpec, MacroStep, Placed, SdkMacro } from "../sdk-types";
import { COMMAND, READ, WRITE } from "./commands";
import { freeSlot, readKeyMaps, slotsBehindKeys } from "./free-slot";
import { MACRO, mappingsOf, tupleAt, tupleOf, writeKeys } from "./key-map";
import type { Board } from "./link";
import { slotOf } from "./slots";
import { inRange, keyWith } from "./values";

const EMPTY_SLOT = 0x01;
export const MACRO_SLOTS = 10;
/**
 * A step is its type, its state, four action bytes and a pause of two bytes.
 */
const STEP = 8;
const MOST_STEPS = 32;
const LONGEST_PAUSE = 5000;

type StoredMacro = Required<Pick<SdkMacro, "index" | "steps">>;

export const MACRO_MEMORY = {
  async initMacroValue(board: Board) {
    const macros = await readMacros(board);
    return { macros, recMacros: new Map(macros.map((macro) => [macro.index, macro])) };
  },

  /** Stores the macro in its slot, or in a free one if it names none, and binds the key to it. */
  async setMacroValue(board: Board, spec: MacroSpec, layer: KeyLayer): Promise<Placed<StoredMacro>> {
    const { type, count } = spec.macroKey;
    const mode = inRange(type, 0, 3, "A play mode");
    const times = inRange(count, 1, 99, "A repeat count");
    // Encoding comes before the first request, so a macro with unusable steps fails without
    // changing anything.
    const steps = encodeSteps(spec.macroValue.steps);
    const maps = await readKeyMaps(board);
    const stored = await readMacros(board);
    const behindKeys = slotsBehindKeys(maps, MACRO);
    const used = stored.map(({ index }) => index);
    const own = ownSlot(maps[layer], slotOf(spec.key), behindKeys);
    // A slot named by the caller comes first, then the key's own, then a free one. With macros in
    // slots 0 and 2 and keys pointing to 0 and 1, freeSlot returns 3.
    const index = spec.macroValue.index ?? own ?? freeSlot(MACRO_SLOTS, used, behindKeys);
    inRange(index, 0, MACRO_SLOTS - 1, "A macro slot");
    await board.write(COMMAND.macros, WRITE, [index, ...steps]);
    // Reads the macros back, so that the key is never bound to a slot that doesn't hold these
    // exact steps.
    const held = macroRecords(await board.read(COMMAND.macros, READ));
    if (!held.some((record) => sameBytes(record, [index, ...steps]))) {
      throw new Error("The keyboard didn't store the macro.");
    }
    const key = { code1: MACRO, hidCode: index, code3: mode, code4: times };
    // The layer read above is still current in this turn, so passing it saves another read.
    await writeKeys(board, layer, [{ index: spec.key.index, key }], maps[layer]);
    // Reports the macro that was overwritten, unless it was this key's own.
    const replaced = index === own ? undefined : stored.find((macro) => macro.index === index);
    return { index, ...(replaced && { replaced }) };
  },

  async delMacroValue(board: Board, slot: number): Promise<{ macros: StoredMacro[] }> {
    // Only the slot is emptied. Keys that point to it keep their action.
    await emptyMacro(board, slot);
    return { macros: await readMacros(board) };
  },
};

export async function emptyMacro(board: Board, slot: number): Promise<void> {
  await board.write(COMMAND.macros, EMPTY_SLOT, [inRange(slot, 0, MACRO_SLOTS - 1, "A macro slot")]);
}

async function readMacros(board: Board): Promise<StoredMacro[]> {
  return macroRecords(await board.read(COMMAND.macros, READ)).map((record) => ({
    index: record[0] ?? 0,
    steps: Array.from({ length: record[1] ?? 0 }, (_, step) => stepAt(record, 2 + step * STEP)),
  }));
}

/** Splits the answer into macros. Each begins with its slot and the number of its steps. */
export function macroRecords(bytes: Uint8Array): Uint8Array[] {
  const records: Uint8Array[] = [];
  for (let offset = 0; offset < bytes.length; ) {
    // A record with one step ends 10 bytes after its start, and one without steps after 2, so the
    // loop always advances.
    const end = offset + 2 + (bytes[offset + 1] ?? 0) * STEP;
    records.push(bytes.subarray(offset, end));
    offset = end;
  }
  return records;
}

/**
 * Returns the key's current slot if no other key plays it, so that assigning a macro again doesn't use
 * another slot.
 */
function ownSlot(map: Uint8Array, key: number, behindKeys: readonly number[]): number | null {
  const current = mappingsOf(map).get(key);
  if (current?.code1 !== MACRO) return null;
  // `behindKeys` covers both layers. If two keys play slot 4, it appears twice and the result is
  // null, so the other key keeps its macro.
  return behindKeys.filter((slot) => slot === current.hidCode).length === 1 ? current.hidCode : null;
}

function encodeSteps(steps: readonly MacroStep[]): number[] {
  const count = inRange(steps.length, 1, MOST_STEPS, "The number of a macro's steps");
  return [
    count,
    ...steps.flatMap(({ type, state, key, delay }) => [
      type,
      state,
      ...tupleOf(key),
      ...bigEndian(inRange(delay, 0, LONGEST_PAUSE, "A macro's pause")),
    ]),
  ];
}

/**
 * Reverses encodeSteps for one step: the action is at byte 2 and the pause at byte 6, high byte
 * first, so 1 and 44 mean 300. The tag isn't stored and is always 0.
 */
function stepAt(bytes: Uint8Array, offset: number): MacroStep {
  const [type = 0, state = 0] = bytes.subarray(offset, offset + 2);
  const key = keyWith(tupleAt(bytes, offset + 2));
  return { tag: 0, type, state, key, delay: readBigEndian(bytes, offset + 6) };
}
