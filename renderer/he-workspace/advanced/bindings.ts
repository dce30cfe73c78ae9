import type { StudioState } from "../../core/state";
import {
  comboKeysInvalidReason,
  MACRO_PLAY_MODES,
  MACRO_SLOT_COUNT,
} from "../../devices/he-keyboard/advanced-remaps";
import type { KeyAction } from "../../devices/he-keyboard/controller-modes";
import { hidCodeOf, isObject, parseDec, parseHex, parseNumericCode } from "../../devices/he-keyboard/numbers";
import type { AdvancedKeySlot, MacroStep, SdkMacro } from "../../devices/he-keyboard/sdk-types";
import type { ShownKey } from "../keys/display";
import { layoutKeyByIndex } from "../keys/layout";
import { codeForSdkKeyLike, keyNameByHidCode, remapKeyByCode } from "../keys/library";

/** Kinds of actions that refer to something outside the four numbers of a key. */
export const MACRO = 16;
export const COMBO = 19;
export const ADVANCED = 23;

/**
 * Returns true for actions that use the keyboard's memory. Profiles neither add them to keys nor remove them.
 */
export function belongsToKeyboard(action: KeyAction): boolean {
  return [MACRO, COMBO, ADVANCED].includes(Number(action?.code1));
}

/** Returns the macro or advanced key that a key's action refers to, if the keyboard has it. */
export function slotContent(
  { macros, advancedKeys }: Pick<StudioState, "macros" | "advancedKeys">,
  action: ShownKey,
): SdkMacro | AdvancedKeySlot | undefined {
  const [list, slot] =
    parseDec(action.code1) === MACRO
      ? [macros, macroPlay(action)?.slot]
      : [advancedKeys, advancedIndexFromKey(action)];
  return list.find(({ index }) => index === slot);
}

type Names = Pick<StudioState, "fixedGroups" | "advancedKeys" | "macros">;

/** Returns the names of the keys on both layers that play a slot's macro or advanced key. */
export function keysOfSlot(
  { keyMaps, layout }: Pick<StudioState, "keyMaps" | "layout">,
  kind: typeof MACRO | typeof ADVANCED,
  slot: number,
): string[] {
  return (["default", "fn"] as const).flatMap((layer) =>
    [...keyMaps[layer]].flatMap(([index, action]) => {
      const own = kind === MACRO ? macroPlay(action)?.slot : hidCodeOf(action);
      if (parseDec(action.code1) !== kind || own !== slot) return [];
      const key = layoutKeyByIndex({ layout }, index);
      return `${layer === "fn" ? "Fn + " : ""}${key?.name || key?.code || `#${index}`}`;
    }),
  );
}

/** Returns what a key with such an action shows, or null for any other action. */
export function bindingName(state: Names, record: ShownKey): { name: string; code: string } | null {
  const kind = parseDec(record.code1);
  if (kind === MACRO) return { name: macroName(state, record), code: "Macro" };
  if (kind === COMBO) return { name: record.name || comboName(state, record), code: "Combo" };
  const slot = advancedIndexFromKey(record);
  if (slot === null) return null;
  const type = advancedTypeForIndex(state, slot) || advancedTypeFromName(record.name) || "Advanced";
  return { name: `${type} #${slot}`, code: type };
}

/**
 * Returns the usages of the keys that a combo presses together, or null if a module other than Studio's stored them in
 * a different form.
 */
export function comboUsages(record: ShownKey): number[] | null {
  // Unused places hold 0.
  const usages = [hidCodeOf(record), parseHex(record.code3), parseDec(record.code4)].filter(Boolean);
  return comboKeysInvalidReason(usages.map((hidCode) => ({ hidCode }))) ? null : usages;
}

function comboName(state: Names, record: ShownKey): string {
  const names = comboUsages(record)?.map((usage) => keyNameByHidCode(state, usage));
  return names?.join("+") ?? "Combo";
}

/** How a key plays a macro. */
interface MacroPlay {
  readonly slot: number;
  readonly type: number;
  readonly count: number;
}

/** Returns how a key plays its macro, or null if a module other than Studio's stored that in a different form. */
export function macroPlay(record: ShownKey): MacroPlay | null {
  const [slot, type, count] = [hidCodeOf(record), parseHex(record.code3), parseDec(record.code4)];
  const isKnown = slot < MACRO_SLOT_COUNT && type < MACRO_PLAY_MODES.length && count > 0;
  return isKnown ? { slot, type, count } : null;
}

/** Returns the steps of a macro. There are none if the keyboard's module doesn't report what they do. */
export function macroSteps({ steps = [] }: SdkMacro): MacroStep[] {
  return steps.every((step) => isObject(step.key) && Number.isFinite(step.state + step.delay)) ? steps : [];
}

/** Returns a macro key's name. After its macro was deleted, the key keeps the name that it had. */
function macroName(state: Names, record: ShownKey): string {
  const { slot } = macroPlay(record) ?? {};
  const macro = state.macros.find(({ index }) => index === slot);
  const output = macro && macroOutput(state, macro);
  if (output) return `Macro ${output}`;
  return record.name || (slot === undefined ? "Macro" : `Macro #${slot}`);
}

/** Returns the name of the first key that a macro presses. */
export function macroOutput(state: Names, macro: SdkMacro): string {
  return actionName(state, macroSteps(macro)[0]?.key);
}

/** Returns an action's name, or "" if the key library doesn't have the action. */
export function actionName(state: Names, key: ShownKey | undefined): string {
  return key?.name || remapKeyByCode(state, codeForSdkKeyLike(state, key))?.name || "";
}

/** Returns the advanced key slot that the key is bound to, or null. */
export function advancedIndexFromKey({ code1, hidCode, code3 }: ShownKey): number | null {
  if (parseDec(code1) !== ADVANCED) return null;
  const slot = parseNumericCode(hidCode ?? code3);
  return Number.isInteger(slot) && slot >= 0 ? slot : null;
}

export function advancedKeyByIndex({ advancedKeys }: Names, slot: number): AdvancedKeySlot | null {
  return advancedKeys.find(({ index }) => Number(index) === slot) ?? null;
}

function advancedTypeForIndex(state: Names, slot: number): string {
  return advancedTypeOf(advancedKeyByIndex(state, slot));
}

export function advancedTypeOf(entry: AdvancedKeySlot | null): string {
  return entry?.type ?? advancedTypeFromName(entry?.name);
}

function advancedTypeFromName(name = ""): string {
  return /\b(?:DKS|MT|TGL|RKRT|RS)\b/i.exec(name)?.[0].toUpperCase() ?? "";
}
