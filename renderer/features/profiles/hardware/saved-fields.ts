import type { MappedKey } from "../../../core/state/keys";
import { isRecord } from "../../../core/stored";
import {
  gamepadTargetForMapping,
  isEmptyFirmwareMapping,
  sameFirmwareMapping,
} from "../../../devices/he-keyboard/controller-modes";
import type { KeyLayer } from "../../../devices/he-keyboard/sdk-types";
import { belongsToKeyboard } from "../../../he-workspace/advanced/bindings";
import { normalizedKeyMapEntries } from "../../../he-workspace/keymap/mapped-keys";
import { factoryKeyForLayer } from "../../../he-workspace/keys/display";
import { layoutKeyByIndex } from "../../../he-workspace/keys/layout";
import type { ProfileContext } from "../context";
import type { HeProfile, SavedHeProfile } from "../he-profile";

/**
 * Returns true if the user chose the value. In older profiles, empty members mean that nothing was chosen.
 */
export function profileFieldIsAuthoritative(data: SavedHeProfile, field: keyof HeProfile): boolean {
  if (!Object.hasOwn(data, field)) return false;
  const value = data[field];
  if (Number(data.version ?? 1) >= 2) return true;
  return typeof value === "object" && value !== null ? Object.keys(value).length > 0 : Boolean(value);
}

/**
 * Returns a layer's remaps for a profile. If a key now plays a control or something from the keyboard's
 * memory, the profile keeps the remap that the key had before.
 */
export function keyMapEntriesWithoutGamepad(
  { state }: ProfileContext,
  map: ReadonlyMap<number, MappedKey>,
  layer: KeyLayer,
): [index: number, key: MappedKey][] {
  const { profileKeyMaps } = state;
  const stored = isRecord(profileKeyMaps) ? profileKeyMaps[layer] : [];
  const beneath = normalizedKeyMapEntries(state, stored, layer).map;
  return [...map].flatMap(([index, now]): [number, MappedKey][] => {
    const saved = beneath.get(index);
    const isCovered = belongsToKeyboard(now) && saved && !belongsToKeyboard(saved);
    const action = isCovered || gamepadTargetForMapping(now) ? saved : now;
    if (!action || gamepadTargetForMapping(action) || isEmptyFirmwareMapping(action)) return [];
    const key = layoutKeyByIndex(state, index);
    const isFactory = key && sameFirmwareMapping(action, factoryKeyForLayer(state, key, layer));
    return isFactory ? [] : [[index, action]];
  });
}
