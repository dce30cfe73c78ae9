/*
 * Describes each part of the keyboard's storage that a hardware profile holds, as raw bytes with a
 * check, a reader and a writer. Entries with their own layout are spelled out in the table, while
 * two factories at the end build the tables with one record per key and the lists of used slots.
 * What an entry reads has the form that its writer takes, so a profile can be restored without
 * decoding it. The writers rely on `fits` having passed first.
 */
import { joinBytes } from "../../hid/bytes";
import { emptyPoolSlot, POOL_SLOTS, poolRecords } from "./advanced-keys";
import { COMMAND, READ, WRITE } from "./commands";
import { DEVICE, gameLockFlags } from "./device-info";
import { readLayer, writeLayer } from "./key-map";
import { LIGHTING } from "./lighting";
import type { Board } from "./link";
import { emptyMacro, MACRO_SLOTS, macroRecords } from "./macros";
import { recordsBySlot, SLOTS } from "./slots";
import { SOCD, writeSocdBytes } from "./socd";

/** One of the keyboard's memories, as a profile file contains it. */
export interface Memory {
  /** Identifies the memory in files, so it must never change. */
  id: number;
  /**
   * Tells from the bytes alone, without asking the keyboard, whether `write` can take them.
   */
  fits(bytes: Uint8Array): boolean;
  read(board: Board): Promise<Uint8Array>;
  /** Replaces the whole memory. */
  write(board: Board, bytes: Uint8Array): Promise<void>;
}

/**
 * Three bytes for each of the 132 slots, so 396 bytes for one layer.
 */
const COLOR_LAYER = SLOTS * 3;

/**
 * All memories, in the order in which they are written. The order matters because the keyboard shows the
 * lighting that it received last.
 */
export const MEMORIES: readonly Memory[] = [
  {
    id: 1,
    fits: hasLength(SLOTS * 4),
    read: (board) => readLayer(board, "default"),
    write: (board, bytes) => writeLayer(board, "default", bytes),
  },
  {
    id: 2,
    fits: hasLength(SLOTS * 4),
    read: (board) => readLayer(board, "fn"),
    write: (board, bytes) => writeLayer(board, "fn", bytes),
  },
  slotTable(3, COMMAND.triggers, 7),
  slotTable(4, COMMAND.deadband, 4),
  slotTable(5, COMMAND.switches, 1),
  slotList(6, COMMAND.macros, macroRecords, MACRO_SLOTS, emptyMacro),
  slotList(7, COMMAND.advancedKeys, poolRecords, POOL_SLOTS, emptyPoolSlot),
  {
    id: 8,
    fits: hasLength(81),
    // One byte for the power state, then 20 rules of 4 bytes, which makes the 81 that `fits`
    // requires.
    read: async (board) =>
      joinBytes([Number((await SOCD.initSocdPower(board)).power)], await board.read(COMMAND.socd, READ)),
    write: async (board, bytes) => {
      // The rules go first, so that a keyboard with SOCD off isn't switched on while it still has
      // the old rules.
      await writeSocdBytes(board, bytes.subarray(1));
      await SOCD.setSocdPower(board, bytes[0] === 1);
    },
  },
  {
    id: 9,
    fits: hasLength(2),
    read: async (board) => {
      const rules = await DEVICE.getWinLock(board);
      return Uint8Array.of(gameLockFlags(rules), Number(rules.is6Key));
    },
    write: (board, bytes) => write(board, COMMAND.gameLock, bytes),
  },
  {
    id: 10,
    fits: hasLength(1),
    read: (board) => board.read(COMMAND.pollRate, READ),
    write: (board, bytes) => write(board, COMMAND.pollRate, bytes),
  },
  {
    id: 11,
    fits: hasLength(1 + 2 * COLOR_LAYER),
    read: async (board) => {
      // The low bit of the sub-command selects the layer. The file holds the number of the shown
      // layer, then layer 0 and layer 1.
      const layers = [
        await board.read(COMMAND.keyColors, READ),
        await board.read(COMMAND.keyColors, READ | 1),
      ];
      const { layer } = await LIGHTING.initCustomNumber(board);
      return joinBytes([layer], ...layers);
    },
    write: async (board, bytes) => {
      const shown = bytes[0] === 1 ? 1 : 0;
      // The shown layer is written last, so that it is the one the keyboard displays afterwards.
      // With a first byte of 1, layer 0 goes out first, then layer 1 from offset 397.
      for (const layer of [1 - shown, shown]) {
        const offset = 1 + layer * COLOR_LAYER;
        await board.write(COMMAND.keyColors, WRITE | layer, bytes.subarray(offset, offset + COLOR_LAYER));
      }
    },
  },
  {
    id: 12,
    fits: hasLength(12),
    read: (board) => board.read(COMMAND.lighting, READ),
    write: (board, bytes) => write(board, COMMAND.lighting, bytes),
  },
];

function hasLength(length: number): (bytes: Uint8Array) => boolean {
  return (bytes) => bytes.length === length;
}

async function write(board: Board, command: number, bytes: Uint8Array): Promise<void> {
  await board.write(command, WRITE, bytes);
}

/** Returns a memory that has one record for each key. */
function slotTable(id: number, command: number, size: number): Memory {
  return {
    id,
    fits: hasLength(SLOTS * size),
    read: (board) => board.read(command, READ),
    write: (board, bytes) => {
      // The keyboard answers with bare records in slot order but expects a slot number before each
      // one when writing. With 7-byte records, 924 bytes become 1056.
      const entries = recordsBySlot(bytes).flatMap((record, slot) => [slot, ...record]);
      return write(board, command, Uint8Array.from(entries));
    },
  };
}

/** Returns a memory that stores only the slots in use, each as a record that begins with its number. */
function slotList(
  id: number,
  command: number,
  records: (bytes: Uint8Array) => Uint8Array[],
  slots: number,
  empty: (board: Board, slot: number) => Promise<void>,
): Memory {
  // A record without a first byte gets the number `slots`, which is one too high and therefore
  // fails the check in `fits`.
  const numbers = (bytes: Uint8Array) => records(bytes).map(([slot = slots]) => slot);
  return {
    id,
    fits: (bytes) => {
      const used = numbers(bytes);
      // Refuses duplicates as well as numbers out of range: slots 3 and 3 leave a set of one for
      // two records.
      return new Set(used).size === used.length && used.every((slot) => slot < slots);
    },
    read: (board) => board.read(command, READ),
    write: async (board, bytes) => {
      // Writing touches only the slots named in the records, so the slots now in use are emptied
      // first. Otherwise entries that the profile doesn't have would remain.
      for (const slot of numbers(await board.read(command, READ))) await empty(board, slot);
      for (const record of records(bytes)) await write(board, command, record);
    },
  };
}
