import type { LayoutKey } from "../../registry/key-records";
import { DT61_FIRMWARE_MODEL, SHIFTING_PROGRAMS } from "./boards";
import { isEmptyFirmwareMapping, sameFirmwareMapping } from "./controller-modes";
import {
  keymapSlotForLayoutIndex,
  layoutIndexForKeymapSlot,
  legacyDtRightSideRecoveryMoves,
  type SlotMove,
} from "./key-addresses";
import { decodeCleanupLayerPackets, type KeymapPacket } from "./keymap-pages";
import type { FirmwareMapping } from "./sdk-types";

/**
 * Repairs the Fn key of the 61-size boards. It works only while its slot contains the Fn selector. Writes
 * that used layout indexes instead of the firmware's slots have moved the selector, and the keys next to it,
 * to the wrong slots. These functions find out what to write so that all of them are in the right place
 * again.
 */

/** Selects the Fn layer while the key is held. It types nothing by itself. */
export const FN_SELECTOR_MAPPING: Readonly<FirmwareMapping> = Object.freeze({
  code1: 1,
  hidCode: 0,
  code3: 0,
  code4: 0,
});
const EMPTY: Readonly<FirmwareMapping> = Object.freeze({ code1: 0, hidCode: 0, code3: 0, code4: 0 });

const RIGHT_SIDE = ["ShiftRight", "AltRight", "ContextMenu", "ControlRight", "KeyFn"];
/** The slots that `legacyDtRightSideRecoveryMoves` checks or moves, on the only firmware that it is for. */
const LEGACY_SLOTS = [119, 120, 121, 122, 124];

export interface FnBoard {
  readonly layoutName: string;
  readonly keys: readonly LayoutKey[];
  readonly firmwareModel: string;
}

export interface FnRepairPlan {
  /** True if keys have to move, not only the selector. */
  readonly displaced: boolean;
  /**
   * The actions to write, by the firmware's slot. Slots that already have the right action aren't included.
   */
  readonly repairs: ReadonlyMap<number, FirmwareMapping>;
}

/** Returns true for the firmware whose slots are known. */
export function isKnownFnFirmware(firmwareModel: string): boolean {
  return SHIFTING_PROGRAMS.some((model) => isFirmware(firmwareModel, model));
}

function isFirmware(firmwareModel: string, model: string): boolean {
  return firmwareModel.trim().toUpperCase() === model;
}

/**
 * Returns null for a layout without an Fn key. Throws if the reports of the Main layer lack a slot that is
 * needed.
 */
export function planFnRepair(board: FnBoard, packets: readonly KeymapPacket[]): FnRepairPlan | null {
  const fnKey = board.keys.find(({ code }) => code === "KeyFn");
  if (!fnKey) return null;
  const slotOf = ({ index }: LayoutKey) =>
    keymapSlotForLayoutIndex(board.layoutName, index, board.firmwareModel);
  const fnSlot = slotOf(fnKey);
  const shifted = board.keys
    .filter(({ code }) => RIGHT_SIDE.includes(code))
    .map((key) => ({ from: key.index, to: slotOf(key) }))
    .filter(({ from, to }) => from !== to);

  const legacySlots = isFirmware(board.firmwareModel, DT61_FIRMWARE_MODEL) ? LEGACY_SLOTS : [];
  const watched = [fnSlot, ...legacySlots, ...shifted.flatMap(({ from, to }) => [from, to])];
  const held = decodeCleanupLayerPackets(packets, watched);
  const legacy = legacyDtRightSideRecoveryMoves(board.firmwareModel, held);
  const moves = legacy.length > 0 ? legacy : shifted;
  const displaced = legacy.length > 0 || isDisplaced(board, shifted, held, fnKey.index, fnSlot);

  const repairs = displaced ? movedHome(moves, held) : new Map<number, FirmwareMapping>();
  if (!sameFirmwareMapping(repairs.get(fnSlot) ?? held.get(fnSlot), FN_SELECTOR_MAPPING)) {
    repairs.set(fnSlot, FN_SELECTOR_MAPPING);
  }
  for (const [slot, mapping] of repairs) {
    if (sameFirmwareMapping(mapping, held.get(slot))) repairs.delete(slot);
  }
  return { displaced, repairs };
}

type Held = ReadonlyMap<number, FirmwareMapping>;

function isDisplaced(
  { layoutName, firmwareModel }: FnBoard,
  shifted: readonly SlotMove[],
  held: Held,
  fnIndex: number,
  fnSlot: number,
): boolean {
  const strays = shifted.some(
    ({ from }) =>
      layoutIndexForKeymapSlot(layoutName, from, firmwareModel) === null &&
      !isEmptyFirmwareMapping(held.get(from)),
  );
  return strays || (fnIndex !== fnSlot && sameFirmwareMapping(held.get(fnIndex), FN_SELECTOR_MAPPING));
}

/** Returns the actions after the move. Slots that nothing moves into are emptied. */
function movedHome(moves: readonly SlotMove[], held: Held): Map<number, FirmwareMapping> {
  const filled = moves.filter(({ from }) => !isEmptyFirmwareMapping(held.get(from)));
  const repairs = new Map(filled.map(({ from, to }) => [to, held.get(from) as FirmwareMapping]));
  for (const { from } of filled) if (!repairs.has(from)) repairs.set(from, EMPTY);
  return repairs;
}
