import { hidCodeOf, isObject } from "./numbers";
import type { AdvancedKeyType, DeviceInfo } from "./sdk-types";

/** A feature that gives a key more than one action. The keyboard runs it without Studio. */
export interface AdvancedRemap {
  readonly id: string;
  /** Type in the pool of slots that some of these features share; "" for the others. */
  readonly mode: AdvancedKeyType | "";
  readonly label: string;
  readonly summary: string;
  /** The flag with which a keyboard reports this feature; "" if all have it. */
  readonly requires: keyof DeviceInfo | "";
}

export const ADVANCED_REMAPS: readonly AdvancedRemap[] = Object.freeze([
  { id: "combo", mode: "", label: "Combo", summary: "Send a shortcut from one key", requires: "" },
  { id: "macro", mode: "", label: "Macro", summary: "Record a simple hardware action", requires: "" },
  { id: "dks", mode: "DKS", label: "DKS", summary: "Two keys at two press depths", requires: "" },
  { id: "mt", mode: "MT", label: "Mod-Tap", summary: "Tap one key, hold for another", requires: "" },
  {
    id: "tgl",
    mode: "TGL",
    label: "Toggle",
    summary: "Latch a key on until pressed again",
    requires: "",
  },
  { id: "rs", mode: "RS", label: "RS", summary: "Deepest press wins between two keys", requires: "isRS" },
]);

export function advancedRemapById(id: string): AdvancedRemap | null {
  return ADVANCED_REMAPS.find((remap) => remap.id === id) ?? null;
}

export function advancedRemapForMode(mode: string): AdvancedRemap | null {
  return ADVANCED_REMAPS.find((remap) => remap.mode !== "" && remap.mode === mode) ?? null;
}

/** Returns true unless the keyboard reports that it lacks the feature. Older firmware doesn't report it. */
export function advancedRemapSupported(id: string, info: DeviceInfo | null | undefined): boolean {
  const remap = advancedRemapById(id);
  if (!remap) return false;
  return !remap.requires || !isObject(info) || info[remap.requires] !== false;
}

export function advancedRemapUnavailableMessage(deviceName: string): string {
  return `${deviceName || "This keyboard"} doesn't support this feature.`;
}

export const COMBO_MIN_KEYS = 2;
export const COMBO_MAX_KEYS = 3;
const FIRST_MODIFIER = 0xe0;
const LAST_MODIFIER = 0xe7;

interface ComboKey {
  readonly name?: string;
  readonly code?: string;
  readonly code1?: number | string;
  readonly hidCode?: number | string;
}

/**
 * Returns true for modifier keys. Ready-made shortcuts in the key library have a modifier's usage too, but
 * aren't keys.
 */
export function isComboModifierKey(key: ComboKey): boolean {
  const usage = hidCodeOf(key);
  return Number(key.code1 || 0) === 0 && usage >= FIRST_MODIFIER && usage <= LAST_MODIFIER;
}

/** Returns why these keys can't be a combo, or "" if they can. */
export function comboKeysInvalidReason(keys: readonly (ComboKey | null | undefined)[]): string {
  const present = keys.filter((key) => key !== null && key !== undefined);
  if (present.length < COMBO_MIN_KEYS) return "Choose at least two keys.";
  if (present.length > COMBO_MAX_KEYS) return `A combo holds at most ${COMBO_MAX_KEYS} keys.`;
  const misplaced = present.slice(0, -1).find((key) => !isComboModifierKey(key));
  if (!misplaced) return "";
  const name = misplaced.name || misplaced.code;
  return `${name} cannot come first; every key before the last must be Ctrl, Shift, Alt or Win.`;
}

export const MACRO_SLOT_COUNT = 10;
export const MACRO_REPEAT_MODE = 1;
/** Play modes. Their positions are the keyboard's numbers for them. */
export const MACRO_PLAY_MODES = Object.freeze(["Once", "Repeat", "Toggle", "Hold loop"]);

/**
 * Returns true if the mode uses the repeat count. The others play the macro once, or until something stops
 * it.
 */
export function macroRepeatCountApplies(mode: number): boolean {
  return mode === MACRO_REPEAT_MODE;
}
