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
import { COMMAND, READ, WRITE } from "./commands";
import type { Board } from "./link";
import { recordsBySlot, SLOTS, slotOf, steps } from "./slots";
import { inRange } from "./values";

/** Back to the factory values, for the tables of slots. */
const RESET = 0x01;
const SAMPLE = 4;

export async function readTravel(board: Board): Promise<Required<TriggerConfig>> {
  const bytes = await board.read(COMMAND.travel, READ);
  const triggerUnit = bytes[0] ?? 0;
  return {
    triggerUnit,
    minUnit: (triggerUnit || 10) / 100,
    maxTriggerTravel: readBigEndian(bytes, 1),
  };
}

export async function readTriggers(board: Board, keys: readonly SdkKey[]): Promise<SdkTrigger[]> {
  return ofKeys(keys, await board.read(COMMAND.triggers, READ), (index, bytes) => ({
    index,
    mode: bytes[0] ?? 0,
    travel: readBigEndian(bytes, 1),
    interval1: readBigEndian(bytes, 3),
    interval2: readBigEndian(bytes, 5),
  }));
}

export async function writeTriggers(board: Board, list: readonly SdkTrigger[]): Promise<void> {
  const entries = list.flatMap((trigger) => [
    slotOf(trigger),
    inRange(trigger.mode, 0, 0xff, "A trigger mode"),
    ...steps(trigger.travel, "An actuation point"),
    ...steps(trigger.interval1, "A rapid trigger distance"),
    ...steps(trigger.interval2, "A rapid trigger distance"),
  ]);
  if (entries.length) await board.write(COMMAND.triggers, WRITE, entries);
}

export async function resetTriggers(board: Board, keys: readonly SdkKey[]): Promise<void> {
  if (keys.length) await board.write(COMMAND.triggers, RESET, keys.map(slotOf));
}

export async function readDeadbands(board: Board, keys: readonly SdkKey[]): Promise<SdkDeadband[]> {
  return ofKeys(keys, await board.read(COMMAND.deadband, READ), (index, bytes) => ({
    index,
    deadbandTop: readBigEndian(bytes, 0),
    deadbandBottom: readBigEndian(bytes, 2),
  }));
}

export async function writeDeadbands(board: Board, list: readonly SdkDeadband[]): Promise<void> {
  const entries = list.flatMap((entry) => [
    slotOf(entry),
    ...steps(entry.deadbandTop, "A deadband"),
    ...steps(entry.deadbandBottom, "A deadband"),
  ]);
  if (entries.length) await board.write(COMMAND.deadband, WRITE, entries);
}

export async function resetDeadbands(board: Board, keys: readonly SdkKey[]): Promise<void> {
  if (keys.length) await board.write(COMMAND.deadband, RESET, keys.map(slotOf));
}

export async function readSwitchTypes(board: Board): Promise<SwitchType[]> {
  const names = new TextDecoder().decode(await board.read(COMMAND.switchNames, READ));
  return names
    .split("\n")
    .filter(Boolean)
    .map((title, index) => ({ index, title }));
}

export async function readSwitches(board: Board): Promise<KeySwitch[]> {
  const types = recordsBySlot(await board.read(COMMAND.switches, READ));
  return types.map(([type = 0], index) => ({ index, switch: type }));
}

export async function writeSwitches(board: Board, list: readonly KeySwitch[]): Promise<void> {
  const entries = list.flatMap((entry) => [slotOf(entry), inRange(entry.switch, 0, 0xff, "A switch type")]);
  if (entries.length) await board.write(COMMAND.switches, WRITE, entries);
}

/** The samples of one report of the depth stream. */
export function depthSamples(data: Uint8Array): LiveDepthSample[] {
  return Array.from({ length: Math.floor(data.length / SAMPLE) }, (_, sample) => {
    const [row = 0, col = 0] = data.subarray(sample * SAMPLE);
    return { row, col, travel: readBigEndian(data, sample * SAMPLE + 2) };
  });
}

/** What the keyboard reports during a calibration: a count, then a bit for each slot that is complete. */
export function calibrationProgress(data: Uint8Array): CalibrationEvent {
  const isComplete = (slot: number) => ((data[1 + (slot >> 3)] ?? 0) >> (slot & 7)) & 1;
  const keyIndexArray = [...Array(SLOTS).keys()].filter(isComplete);
  return { type: "progress", keyIndexArray, progress: data[0] ?? 0 };
}

/** One record for each key that was asked for, in their order. */
function ofKeys<T>(
  keys: readonly SdkKey[],
  table: Uint8Array,
  record: (slot: number, bytes: Uint8Array) => T,
): T[] {
  const records = recordsBySlot(table);
  return keys.map(slotOf).map((slot) => record(slot, records[slot] ?? table));
}
