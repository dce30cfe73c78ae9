import { listOf, readStored, writeStored } from "../../core/stored";
import type { MechanicalKeyEntry } from "../../devices/mechanical-manager";
import { byIndex, type KeyMap, type LayerMaps } from "./runtime";

const STORAGE_PREFIX = "ov-default-layers:";

/**
 * Returns the factory actions of a model's keys. Only keyboards know them, so these are the actions of the first one
 * that this browser has read, until a factory reset.
 */
export function defaultLayers(modelKey: string, held: LayerMaps): LayerMaps {
  const stored = listOf(readStored(STORAGE_PREFIX + modelKey)).map(keyMapOf);
  if (stored.length === held.length && stored.every(({ size }, layer) => size === held[layer]?.size)) {
    return stored as LayerMaps;
  }
  writeStored(STORAGE_PREFIX + modelKey, held.map(rowsOf));
  return held.map((keyMap) => byIndex(keyMap.values())) as LayerMaps;
}

/** Forgets a model's factory actions. They are taken from the next keyboard that is read. */
export function forgetDefaultLayers(modelKey: string): void {
  writeStored(STORAGE_PREFIX + modelKey, null);
}

/** Returns the entries as short lists, since there are hundreds of them. */
function rowsOf(keyMap: KeyMap): number[][] {
  return [...keyMap.values()].map(({ index, type, code1, code2, code3 }) => [
    ...[index, type, code1, code2, code3],
  ]);
}

function keyMapOf(rows: unknown): KeyMap {
  const entries = listOf(rows).map((row): MechanicalKeyEntry => {
    const [index = 0, type = 0, code1 = 0, code2 = 0, code3 = 0] = listOf(row).map(Number);
    return { index, type, code1, code2, code3 };
  });
  return byIndex(entries);
}
