/*
 * Builds the backup of both key layers and compares mappings with it. Layers read from the
 * keyboard are first normalized and sorted, which `newRecord` relies on when it matches the two
 * layers place by place.
 */
import type { CleanupIdentity } from "../../core/state/view";
import { sameFirmwareMapping } from "../../devices/he-keyboard/controller-modes";
import { FN_SELECTOR_MAPPING } from "../../devices/he-keyboard/fn-layer";
import { normalizeCleanupKey } from "../../devices/he-keyboard/keymap-pages";
import type { FirmwareMapping, KeyLayer } from "../../devices/he-keyboard/sdk-types";
import type { CleanupRecoveryRecord, MappingEntries } from "./recovery";

/** A layer's keys as read from the keyboard. */
export type Entries = Iterable<readonly [index: number, mapping: FirmwareMapping]>;

/** Creates a backup. Throws if it couldn't restore every key. */
export function newRecord(
  identity: CleanupIdentity,
  layers: Record<KeyLayer, MappingEntries>,
): CleanupRecoveryRecord {
  const { default: main, fn } = layers;
  // An empty layer or layers of different lengths mean an incomplete reading, which must not
  // become a backup.
  if (main.length === 0 || main.length !== fn.length) {
    throw new Error("The complete keyboard mapping could not be read.");
  }
  if (main.some(([index], place) => index !== fn[place]?.[0])) {
    throw new Error("Base and Fn mapping indexes do not match.");
  }
  const now = Date.now();
  // The random part keeps two backups of the same millisecond apart.
  const id = `${now.toString(36)}-${Math.random().toString(36).slice(2, 10)}`;
  return {
    version: 2,
    id,
    status: "prepared",
    createdAt: now,
    updatedAt: now,
    identity: { ...identity },
    layers: { default: main, fn },
  };
}

export function normalizeEntries(entries: Entries): MappingEntries {
  // Sorts by number, so that key 10 comes after key 9.
  return [...entries]
    .map(([index, mapping]) => [Number(index), normalizeCleanupKey(mapping)] as const)
    .sort(([left], [right]) => left - right);
}

/** Returns whether a key is paused that does something else in the backup. */
export function hasPausedKey(held: MappingEntries, backup: MappingEntries): boolean {
  const own = new Map(backup);
  const isPaused = (mapping: FirmwareMapping | undefined) =>
    sameFirmwareMapping(mapping, FN_SELECTOR_MAPPING);
  // A key that already had this mapping in the backup isn't counted, since it looks the same
  // without a pause. A key that the backup lacks does count.
  return held.some(([index, mapping]) => isPaused(mapping) && !isPaused(own.get(index)));
}

export function sameCleanupMappings(held: MappingEntries, wanted: MappingEntries): boolean {
  const byIndex = new Map(held);
  const isHeld = ([index, mapping]: MappingEntries[number]) =>
    byIndex.has(index) && sameFirmwareMapping(byIndex.get(index), mapping);
  // Order doesn't matter. The sizes are compared too, because `every` alone would overlook
  // additional keys in `held`.
  return byIndex.size === new Map(wanted).size && wanted.every(isHeld);
}
