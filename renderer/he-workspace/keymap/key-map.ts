import type { Studio } from "../../core/page";
import type { KeyMapUpdate, MappedKey } from "../../core/state/keys";
import { sameFirmwareMapping } from "../../devices/he-keyboard/controller-modes";
import { layoutIndexForKeymapSlot } from "../../devices/he-keyboard/key-addresses";
import { formatRawTuples, parseRawKeymapSlots } from "../../devices/he-keyboard/keymap-pages";
import { isObject, parseNumericCode } from "../../devices/he-keyboard/numbers";
import type { KeyLayer } from "../../devices/he-keyboard/sdk-types";
import type { LayoutRecord } from "../../registry/key-records";
import type { KeyMapRead } from "./layer-io";
import {
  applyLocalKeyUpdates,
  gamepadMappingMismatches,
  keyMapSource,
  normalizedKeyMapEntries,
  normalizeMappedKey,
  withBindingNames,
} from "./mapped-keys";

/** The page's copy of what the keys do, kept up to date with the keyboard. */
export interface KeyMap {
  /**
   * Updates the page's copy with a layer that was read. Null, from a failed read, changes nothing. After a write,
   * `written` limits this to its keys: the keyboard may have just lost an earlier change of another one, which is then
   * found and written again.
   */
  ingestKeyMap(data: object | null, layer: KeyLayer, written?: readonly KeyMapUpdate[]): void;
  /**
   * Remembers which keys the firmware reserves as Fn. Ignores all but the layout's own Fn keys, and uses all of these
   * if none is reported.
   */
  ingestFnKeyData(data: unknown): void;
  /**
   * Shows an edit before the keyboard has it. Until the returned function is called, reads don't replace it on the
   * page. Its argument says whether the edit stays. If not, the keys get their former actions back.
   */
  holdKeyUpdates(updates: readonly KeyMapUpdate[], layer: KeyLayer): (stays: boolean) => void;
  /** Updates the names of keys on both layers after macros or slots of the pool have changed. */
  renameBindings(): void;
  /** Logs a layer's bytes, by the firmware's slots. */
  logRawVo61Slots(label: KeyLayer, data: object | null, fromSlot?: number, toSlot?: number): void;
}

interface HeldEdit {
  readonly layout: LayoutRecord | null;
  readonly layer: KeyLayer;
  readonly updates: readonly KeyMapUpdate[];
}

export function createKeyMap({ state, page }: Studio): KeyMap {
  const held = new Set<HeldEdit>();
  /** The layers without held edits. */
  const settled: Partial<Record<KeyLayer, Map<number, MappedKey>>> = {};

  const heldEdits = (layer: KeyLayer) =>
    [...held].filter((edit) => edit.layer === layer && edit.layout === state.layout);

  function showHeldEdits(layer: KeyLayer): void {
    for (const { updates } of heldEdits(layer)) applyLocalKeyUpdates(state, updates, layer);
  }

  /** Gives keys their former actions back, unless something else has changed them since. */
  function undo(updates: readonly KeyMapUpdate[], layer: KeyLayer): void {
    const shown = state.keyMaps[layer];
    const changed = new Set(gamepadMappingMismatches(state, shown, updates, layer));
    for (const update of updates) {
      if (changed.has(update)) continue;
      const former = settled[layer]?.get(update.index);
      if (former) shown.set(update.index, former);
      else shown.delete(update.index);
    }
    showHeldEdits(layer);
  }

  return {
    ingestKeyMap(data, layer, written) {
      const source = keyMapSource(data);
      if (!source) return;
      const known = state.keyMaps[layer];
      const names = new Map(written?.map(({ index, mapping }) => [index, mapping.name]));
      const named = withBindingNames(source, (index, action) => {
        const former = known.get(index);
        return names.get(index) ?? (sameFirmwareMapping(former, action) ? former?.name : undefined);
      });
      const { map, detectedGamepadMode } = normalizedKeyMapEntries(state, [...named], layer);
      if (written) {
        for (const shown of [state.keyMaps[layer], settled[layer]]) takeOver(shown, map, written);
      } else {
        settled[layer] = new Map(map);
        state.keyMaps[layer] = map;
      }
      showHeldEdits(layer);
      // The keyboard's USB identity is more reliable than the actions that it stores.
      if (detectedGamepadMode && page.gamepad?.gamepadModeFromDevice() === "") {
        state.gamepadMode = detectedGamepadMode;
      }
    },

    ingestFnKeyData(data) {
      const firmware = page.identity.connectedFirmwareAddressModel();
      const reported = collectFnIndexes(data).flatMap(
        (slot) => layoutIndexForKeymapSlot(state.layoutName, slot, firmware) ?? [],
      );
      state.fixedFnIndexes = resolveFixedFnIndexes(reported, layoutFnIndexes(state.layout));
      for (const index of state.fixedFnIndexes) {
        state.keyMaps.default.delete(index);
        state.keyMaps.fn.delete(index);
      }
    },

    holdKeyUpdates(updates, layer) {
      const edit = { layout: state.layout, layer, updates };
      if (heldEdits(layer).length === 0) settled[layer] = new Map(state.keyMaps[layer]);
      held.add(edit);
      applyLocalKeyUpdates(state, updates, layer);
      return (stays) => {
        held.delete(edit);
        if (!stays && edit.layout === state.layout) undo(updates, layer);
      };
    },

    renameBindings() {
      for (const map of Object.values(state.keyMaps)) {
        for (const [index, key] of map) map.set(index, normalizeMappedKey(state, key));
      }
    },

    logRawVo61Slots(label, data, fromSlot = 96, toSlot = 125) {
      const { packets = [] } = (data ?? {}) as Partial<KeyMapRead>;
      const slots = parseRawKeymapSlots(packets, fromSlot, toSlot, label);
      const end = Math.max(-1, ...slots.keys());
      page.core.log(
        `VO61 raw ${label} slots ${fromSlot}-${toSlot} (pages end at ${end})`,
        formatRawTuples(slots) || "all empty",
      );
    },
  };
}

function takeOver(
  shown: Map<number, MappedKey> | undefined,
  held: ReadonlyMap<number, MappedKey>,
  keys: readonly KeyMapUpdate[],
): void {
  for (const { index } of keys) {
    const action = held.get(index);
    if (action) shown?.set(index, action);
    else shown?.delete(index);
  }
}

/** Returns every slot in the SDK's answer, whatever form it has. */
function collectFnIndexes(value: unknown, indexes: number[] = []): number[] {
  if (Array.isArray(value) || value instanceof Map) {
    for (const item of value.values()) collectFnIndexes(item, indexes);
  } else if (isObject(value)) {
    const index = parseNumericCode(value.index);
    if (Number.isInteger(index) && index >= 0) indexes.push(index);
    for (const part of [value.fnKeyLayout, value.fnKeys, value.keys, value.data]) {
      collectFnIndexes(part, indexes);
    }
  }
  return indexes;
}

/** Returns the keys that are reserved as Fn. A report with none of the layout's own Fn keys is ignored. */
function resolveFixedFnIndexes(reported: readonly number[], declared: ReadonlySet<number>): Set<number> {
  const known = reported.filter((index) => declared.has(index));
  return new Set(known.length > 0 ? known : declared);
}

function layoutFnIndexes(layout: LayoutRecord | null): Set<number> {
  return new Set(layout?.keys.filter(({ code }) => code === "KeyFn").map(({ index }) => index));
}
