import { bigEndian } from "../../hid/bytes";
import { inRange } from "./values";

/** Number of slots. Everywhere in this folder, keys are identified by the firmware's own slots. */
export const SLOTS = 132;

export function slotOf({ index }: { index: number | string }): number {
  return inRange(index, 0, SLOTS - 1, "A key's slot");
}

/** Returns a travel value as two bytes. */
export function steps(value: number, what: string): number[] {
  return bigEndian(inRange(value, 0, 0xffff, what));
}

/** Returns one record for each slot, as views of the table. */
export function recordsBySlot(table: Uint8Array): Uint8Array[] {
  const size = table.length / SLOTS;
  if (!Number.isInteger(size) || size === 0) throw new Error("The keyboard's answer was incomplete.");
  return Array.from({ length: SLOTS }, (_, slot) => table.subarray(slot * size, (slot + 1) * size));
}
