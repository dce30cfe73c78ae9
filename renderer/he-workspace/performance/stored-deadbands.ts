/*
 * Brings deadband settings of unknown shape into one list of items, then checks each item against
 * the current layout. Items without a usable index are left out, and the rest are returned in
 * index order with both depths at 0 or more.
 */
import type { StudioState } from "../../core/state";
import type { DeadbandEntry } from "../../core/state/he-settings";
import { finiteNumber, isObject } from "../../devices/he-keyboard/numbers";
import { isKeymapTargetIndex } from "../keys/roles";

/** Returns one deadband for each remappable key, by index, from a list or a record keyed by index. */
export function normalizeDeadbandList(
  state: Pick<StudioState, "layout" | "fixedFnIndexes">,
  value: unknown,
): DeadbandEntry[] {
  const entries = new Map<number, DeadbandEntry>();
  for (const item of deadbandItems(value)) {
    if (!isObject(item)) continue;
    const index = finiteNumber(item.index);
    if (!Number.isInteger(index) || index < 0 || !isKeymapTargetIndex(state, index)) continue;
    // If an index occurs twice, the later item replaces the earlier one.
    entries.set(index, {
      index,
      deadbandTop: steps(item.deadbandTop),
      deadbandBottom: steps(item.deadbandBottom),
    });
  }
  return [...entries.values()].sort((one, other) => one.index - other.index);
}

function deadbandItems(value: unknown): unknown[] {
  if (Array.isArray(value)) return value;
  if (!isObject(value)) return [];
  // The record's key is spread last, so it wins over an `index` inside the settings.
  return Object.entries(value).map(([index, settings]) => ({ ...(isObject(settings) && settings), index }));
}

function steps(value: unknown): number {
  // NaN and negative values become 0.
  return Math.max(0, finiteNumber(value) || 0);
}
