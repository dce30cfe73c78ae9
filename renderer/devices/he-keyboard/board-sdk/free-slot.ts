import type { KeyLayer } from "../sdk-types";
import { mappingsOf, readLayer } from "./key-map";
import type { Board } from "./link";

/** The action bytes of all keys, by layer. */
type KeyMaps = Readonly<Record<KeyLayer, Uint8Array<ArrayBuffer>>>;

export async function readKeyMaps(board: Board): Promise<KeyMaps> {
  return { default: await readLayer(board, "default"), fn: await readLayer(board, "fn") };
}

/** Returns the slot behind each key with an action of this kind. */
export function slotsBehindKeys(maps: KeyMaps, kind: number): number[] {
  return Object.values(maps).flatMap((map) =>
    [...mappingsOf(map).values()].flatMap(({ code1, hidCode }) => (code1 === kind ? [hidCode] : [])),
  );
}

/**
 * Returns the slot for a new macro or advanced key: the lowest empty one that no key points to. A key whose macro was
 * deleted still points to its slot, and would play the new one. If no such slot is left, returns one that is in use but
 * that no key points to.
 */
export function freeSlot(size: number, used: readonly number[], behindKeys: readonly number[]): number {
  const open = Array.from({ length: size }, (_, slot) => slot).filter((slot) => !behindKeys.includes(slot));
  const slot = open.find((slot) => !used.includes(slot)) ?? open[0];
  if (slot === undefined)
    throw new Error(`Keys use all ${size} slots. Assign another action to one of these keys first.`);
  return slot;
}
