/*
 * Reads and writes the settings for how keys respond to travel, and decodes the reports of the
 * depth stream and of calibration. Reads by key fetch a whole table and pick the requested slots
 * from it, while writes pack a slot number and a record for each key into one request. The manager
 * gives each operation a turn on the link and passes incoming reports to the two decoders. Nothing
 * is cached here, and travel values are two bytes, high byte first.
 */
import { readBigEndian } from "../../hid/bytes";
import type {
  CalibrationEvent,
  KeySwitch,
  LiveDepthSample,
  SdkDeadband,
  SdkKey,
  SdkTrigger,
  SwitchType,
  TriggerConfig,
} from "../sdk-types";
import { COMMAND, DONE, READ, WRITE } from "./commands";
import type { Board } from "./link";
import { recordsBySlot, SLOTS, slotOf, steps } from "./slots";
import { inRange } from "./values";

/** Sub-command that restores the factory values of slots. */
const RESET = 0x01;
/**
 * Bytes in one sample: row, column, and the travel in two bytes.
 */
const SAMPLE = 4;

export const PERFORMANCE = {
  async getTriggerConfig(board: Board): Promise<Required<TriggerConfig>> {
    const bytes = await board.read(COMMAND.travel, READ);
    // A unit of 0 is returned as it is, but counts as 10 for `minUnit`, which gives 0.1. A unit of
    // 1 gives 0.01.
    const triggerUnit = bytes[0] ?? 0;
    return {
      triggerUnit,
      minUnit: (triggerUnit || 10) / 100,
      maxTriggerTravel: readBigEndian(bytes, 1),
    };
  },

  async readTriggerData(board: Board, keys: readonly SdkKey[]): Promise<SdkTrigger[]> {
    return ofKeys(keys, await board.read(COMMAND.triggers, READ), (index, bytes) => ({
      index,
      mode: bytes[0] ?? 0,
      travel: readBigEndian(bytes, 1),
      interval1: readBigEndian(bytes, 3),
      interval2: readBigEndian(bytes, 5),
    }));
  },

  setTrigger(board: Board, list: readonly SdkTrigger[]) {
    // All values are checked while the entries are built, so one bad value throws before anything
    // is sent. Each key takes 8 bytes: its slot, the mode and three distances.
    return writeKeys(board, COMMAND.triggers, WRITE, list, (trigger) => [
      inRange(trigger.mode, 0, 0xff, "A trigger mode"),
      ...steps(trigger.travel, "An actuation point"),
      ...steps(trigger.interval1, "A rapid trigger distance"),
      ...steps(trigger.interval2, "A rapid trigger distance"),
    ]);
  },

  resetTrigger(board: Board, keys: readonly SdkKey[]) {
    // A reset sends bare slot numbers, because the empty record adds nothing after them.
    return writeKeys(board, COMMAND.triggers, RESET, keys, () => []);
  },

  readDeadBand,

  /** Writes the deadbands and returns those of all `keys` afterwards. */
  async setDeadBand(board: Board, list: readonly SdkDeadband[], keys: readonly SdkKey[]) {
    await writeKeys(board, COMMAND.deadband, WRITE, list, (entry) => [
      ...steps(entry.deadbandTop, "A deadband"),
      ...steps(entry.deadbandBottom, "A deadband"),
    ]);
    // `keys` can differ from the keys in `list`, so the result is read from the keyboard again.
    return readDeadBand(board, keys);
  },

  resetDeadBand(board: Board, keys: readonly SdkKey[]) {
    return writeKeys(board, COMMAND.deadband, RESET, keys, () => []);
  },

  async getAxisList(board: Board): Promise<SwitchType[]> {
    const names = new TextDecoder().decode(await board.read(COMMAND.switchNames, READ));
    // Blank lines are dropped before numbering, so a newline at the end adds no switch type.
    return names
      .split("\n")
      .filter(Boolean)
      .map((title, index) => ({ index, title }));
  },

  async initKeyAxis(board: Board): Promise<KeySwitch[]> {
    const types = recordsBySlot(await board.read(COMMAND.switches, READ));
    // Covers all 132 slots, including those that no key of the layout uses.
    return types.map(([type = 0], index) => ({ index, switch: type }));
  },

  setKeyAxis(board: Board, list: readonly KeySwitch[]) {
    return writeKeys(board, COMMAND.switches, WRITE, list, (entry) => [
      inRange(entry.switch, 0, 0xff, "A switch type"),
    ]);
  },
};

/** Returns the samples in one report of the depth stream. */
export function depthSamples(data: Uint8Array): LiveDepthSample[] {
  // Rounding down ignores an incomplete sample at the end: 62 bytes give 15 samples. Sample 2
  // starts at byte 8 and has its travel in bytes 10 and 11.
  return Array.from({ length: Math.floor(data.length / SAMPLE) }, (_, sample) => {
    const [row = 0, col = 0] = data.subarray(sample * SAMPLE);
    return { row, col, travel: readBigEndian(data, sample * SAMPLE + 2) };
  });
}

/** Decodes a calibration report: a count, then a bit for each slot that is complete. */
export function calibrationProgress(data: Uint8Array): CalibrationEvent {
  // Bits count from the lowest one, after the count in byte 0. Slot 10 is bit 2 of byte 2. A slot
  // beyond the end of a short report counts as incomplete.
  const isComplete = (slot: number) => ((data[1 + (slot >> 3)] ?? 0) >> (slot & 7)) & 1;
  const keyIndexArray = [...Array(SLOTS).keys()].filter(isComplete);
  return { type: "progress", keyIndexArray, progress: data[0] ?? 0 };
}

/** Returns one record for each requested key, in the same order. */
function ofKeys<T>(
  keys: readonly SdkKey[],
  table: Uint8Array,
  record: (slot: number, bytes: Uint8Array) => T,
): T[] {
  // The record size follows from the table's length, and a table that doesn't divide into 132
  // equal records throws.
  const records = recordsBySlot(table);
  return keys.map(slotOf).map((slot) => record(slot, records[slot] ?? table));
}

async function readDeadBand(board: Board, keys: readonly SdkKey[]): Promise<SdkDeadband[]> {
  return ofKeys(keys, await board.read(COMMAND.deadband, READ), (index, bytes) => ({
    index,
    deadbandTop: readBigEndian(bytes, 0),
    deadbandBottom: readBigEndian(bytes, 2),
  }));
}

/** Sends each key's slot and record. All of them take effect together. */
async function writeKeys<T extends { index: number }>(
  board: Board,
  command: number,
  sub: number,
  keys: readonly T[],
  record: (key: T) => number[],
): Promise<typeof DONE> {
  const entries = keys.flatMap((key) => [slotOf(key), ...record(key)]);
  // With no keys nothing is sent, and the call still succeeds.
  if (entries.length) await board.write(command, sub, entries);
  return DONE;
}
