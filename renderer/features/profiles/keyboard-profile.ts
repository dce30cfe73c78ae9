import type { StudioState } from "../../core/state";
import type { ProfileData } from "../../core/state/profiles";
import { isRecord } from "../../core/stored";
import type { KeyAction } from "../../devices/he-keyboard/controller-modes";
import { belongsToKeyboard } from "../../he-workspace/advanced/bindings";
import { safeMapEntries } from "../../he-workspace/keys/colors";
import { profileCloudPayload, stableProfileJson } from "./signatures";

/**
 * Settings that a profile records but never writes to a keyboard when it is selected. Two keyboards of one model can
 * have different ones. The same goes for the keys that play macros, combos and advanced keys, which are in the key maps.
 */
const ONLY_RECORDED = ["pollRate", "macros", "macroProfile", "advancedKeys"] as const;

export const isOnlyRecorded = (member: string) => ONLY_RECORDED.some((each) => each === member);

type Recorded = Pick<StudioState, (typeof ONLY_RECORDED)[number] | "keyMaps">;

/**
 * Remembers the recorded settings on the page, so that only later changes are saved in the profile. `data` are the settings
 * of the profile, if the page shows them.
 */
export function noteKeyboardRecords(
  state: Pick<StudioState, "keyboardRecords" | "otherLayerColors" | "profileKeyMaps"> & Recorded,
  data?: ProfileData,
): void {
  state.keyboardRecords = recordsOf(state);
  if (!data) return;
  state.profileKeyMaps = data.keyMaps;
  state.otherLayerColors = data.otherLayerColors;
}

function recordsOf(state: Recorded): StudioState["keyboardRecords"] {
  const { default: base, fn } = state.keyMaps;
  const bindings = [base, fn].map((layer) => [...layer].filter(isBinding).sort(byKey));
  const members = ONLY_RECORDED.map((member) => [member, stableProfileJson(state[member])] as const);
  return { ...Object.fromEntries(members), keyMaps: stableProfileJson(bindings) };
}

/**
 * Returns `found`, but with the recorded settings of `saved` where the user hasn't changed them on the page, and with
 * those that only a newer Studio on another computer knows.
 */
export function withOwnRecords(
  state: Pick<StudioState, "keyboardRecords"> & Recorded,
  found: ProfileData,
  saved: ProfileData,
): ProfileData {
  const now = recordsOf(state);
  const own = [...ONLY_RECORDED, "keyMaps"].filter(
    (member) => member in found && member in saved && now[member] === state.keyboardRecords[member],
  );
  const savedValue = (member: string) =>
    member === "keyMaps" ? withBindingsOf(saved.keyMaps, found.keyMaps) : saved[member];
  return {
    ...profileCloudPayload(saved),
    ...found,
    ...Object.fromEntries(own.map((member) => [member, savedValue(member)])),
  };
}

/** Returns a copy without the settings that a profile only records. */
export function withoutKeyboardRecords(data: ProfileData): ProfileData {
  const settings = { ...data };
  for (const member of ONLY_RECORDED) delete settings[member];
  if (data.keyMaps) settings.keyMaps = withBindingsOf({}, data.keyMaps);
  return settings;
}

type Entry = readonly [key: unknown, action: unknown];

const isBinding = ([, action]: Entry) => belongsToKeyboard(action as KeyAction);
const byKey = ([one]: Entry, [other]: Entry) => Number(one) - Number(other);

/** Returns the key maps that were found, but with the saved bindings of keys that have no remap. */
function withBindingsOf(saved: unknown, found: unknown): object {
  const layerOf = (keyMaps: unknown, layer: string) => safeMapEntries(isRecord(keyMaps) && keyMaps[layer]);
  const merged = (layer: string): Entry[] => {
    const remaps = layerOf(found, layer).filter((entry) => !isBinding(entry));
    const remapped = new Set(remaps.map(([key]) => key));
    const bindings = layerOf(saved, layer).filter((entry) => isBinding(entry) && !remapped.has(entry[0]));
    return [...remaps, ...bindings].sort(byKey);
  };
  return { default: merged("default"), fn: merged("fn") };
}
