import type { StudioState } from "../../core/state";
import type { KeyMapUpdate, MappedKey } from "../../core/state/keys";
import type { GamepadMode } from "../../devices/he-keyboard/controller-modes";
import {
  gamepadTargetForMapping,
  isEmptyFirmwareMapping,
  type KeyAction,
  sameFirmwareMapping,
} from "../../devices/he-keyboard/controller-modes";
import { finiteNumber, isObject } from "../../devices/he-keyboard/numbers";
import type { KeyLayer } from "../../devices/he-keyboard/sdk-types";
import { bindingName, COMBO, comboUsages, MACRO } from "../advanced/bindings";
import { safeMapEntries } from "../keys/colors";
import { factoryKeyForLayer, type ShownKey } from "../keys/display";
import { layoutKeyByIndex } from "../keys/layout";
import { remapLibrary } from "../keys/library";
import { isKeymapTargetIndex } from "../keys/roles";

type Names = Pick<StudioState, "fixedGroups" | "advancedKeys" | "macros">;
type Layout = Names & Pick<StudioState, "layout" | "layoutName" | "layer" | "fixedFnIndexes">;

/** Returns an action with the studio's name for it. An unknown action stays as the keyboard reported it. */
export function normalizeMappedKey(state: Names, record: ShownKey): MappedKey {
  const binding = bindingName(state, record);
  if (binding) return { ...mappedKey(record), ...binding };
  const target = gamepadTargetForMapping(record);
  if (target) return { ...target };
  const known = remapLibrary(state).find((key) => sameFirmwareMapping(key, record));
  return known ? { ...known } : mappedKey(record);
}

function mappedKey(record: ShownKey): MappedKey {
  return { code1: 0, hidCode: 0, code3: 0, code4: 0, ...record };
}

interface LayerMap {
  map: Map<number, MappedKey>;
  /** The controller mode that the layer's actions belong to, or "" if there are none. */
  detectedGamepadMode: GamepadMode | "";
}

/** Returns the actions that differ from the factory's, from the pairs that keyboards and profiles store. */
export function normalizedKeyMapEntries(state: Layout, entries: unknown, layer: KeyLayer): LayerMap {
  const map = new Map<number, MappedKey>();
  let detectedGamepadMode: LayerMap["detectedGamepadMode"] = "";
  for (const [key, record] of safeMapEntries(entries)) {
    const index = finiteNumber(key);
    if (Number.isNaN(index) || !isObject(record) || !isKeymapTargetIndex(state, index)) continue;
    if (isEmptyFirmwareMapping(record as KeyAction)) continue;
    const mapped = normalizeMappedKey(state, record);
    if (isFactoryKey(state, index, mapped, layer)) continue;
    detectedGamepadMode = mapped.gamepadMode ?? detectedGamepadMode;
    map.set(index, mapped);
  }
  return { map, detectedGamepadMode };
}

function isFactoryKey(state: Layout, index: number, mapping: KeyAction, layer: KeyLayer): boolean {
  const key = layoutKeyByIndex(state, index);
  return key !== null && sameFirmwareMapping(factoryKeyForLayer(state, key, layer), mapping);
}

/** Puts actions into the page's key map, which only holds those that differ from the factory's. */
export function applyLocalKeyUpdates(
  state: Layout & Pick<StudioState, "keyMaps">,
  updates: readonly KeyMapUpdate[],
  layer: KeyLayer,
): void {
  const map = state.keyMaps[layer];
  for (const { index, mapping } of updates) {
    if (isFactoryKey(state, index, mapping, layer)) map.delete(index);
    else map.set(index, normalizeMappedKey(state, mapping));
  }
}

/** Kinds of actions whose numbers only the keyboard's module understands. */
const isSealed = (action: KeyAction) => [MACRO, COMBO].includes(Number(action?.code1));

/** Returns a layer in which combos and macros have names. The keyboard doesn't store these. */
export function withBindingNames<Action extends ShownKey>(
  layer: ReadonlyMap<number, Action>,
  nameOf: (index: number, action: Action) => string | undefined,
): Map<number, Action> {
  const named = [...layer].map(([index, action]): [number, Action] => {
    const name = isSealed(action) && (action.name ?? nameOf(index, action));
    return [index, name ? { ...action, name } : action];
  });
  return new Map(named);
}

/**
 * Returns the updates that a layer doesn't have. Keys that aren't in the layer have their factory action. Combos and
 * macros may be stored in another way than Studio's own module does, so only their kind is compared.
 */
export function gamepadMappingMismatches(
  state: Layout & Pick<StudioState, "keyMaps">,
  source: ReadonlyMap<number, KeyAction>,
  updates: readonly KeyMapUpdate[],
  layer: KeyLayer,
): KeyMapUpdate[] {
  return updates.filter(({ index, mapping }) => {
    const key = layoutKeyByIndex(state, index);
    const held = source.get(index) ?? (key && factoryKeyForLayer(state, key, layer));
    if (sameFirmwareMapping(held, mapping)) return false;
    if (isSealed(mapping) && Number(held?.code1) === Number(mapping.code1)) {
      // If Studio can read the combo and it is the previous one, the keyboard hasn't stored the new one.
      return comboUsages(held ?? {}) !== null && sameFirmwareMapping(held, state.keyMaps[layer].get(index));
    }
    return !(isEmptyFirmwareMapping(held) && isFactoryKey(state, index, mapping, layer));
  });
}

/** Returns the key map from the answer to a read, whichever property it is in. */
export function keyMapSource(data: unknown): Map<number, ShownKey> | null {
  const { recKeys, fnKeys, keys } = isObject(data) ? data : {};
  return ([data, recKeys, fnKeys, keys].find((part) => part instanceof Map) ?? null) as ReturnType<
    typeof keyMapSource
  >;
}
