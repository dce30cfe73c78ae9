import type { StudioState } from "../../core/state";
import { hidCodeOf, parseDec, parseHex, parseNumericCode } from "../../devices/he-keyboard/numbers";
import type { AdvancedKeySlot, SdkMacro } from "../../devices/he-keyboard/sdk-types";
import type { ShownKey } from "../keys/display";
import { layoutKeyByIndex } from "../keys/layout";
import { codeForSdkKeyLike, keyNameByHidCode, remapKeyByCode } from "../keys/library";

/** Kinds of actions that refer to something outside the four numbers of a key. */
export const MACRO = 16;
export const COMBO = 19;
export const ADVANCED = 23;

type Names = Pick<StudioState, "fixedGroups" | "advancedKeys" | "macros">;

/** Returns the names of the keys on both layers that play a slot's macro or advanced key. */
export function keysOfSlot(
  { keyMaps, layout }: Pick<StudioState, "keyMaps" | "layout">,
  kind: typeof MACRO | typeof ADVANCED,
  slot: number,
): string[] {
  return (["default", "fn"] as const).flatMap((layer) =>
    [...keyMaps[layer]].flatMap(([index, action]) => {
      if (parseDec(action.code1) !== kind || hidCodeOf(action) !== slot) return [];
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

/** Returns the names of the keys that a combo presses together. Unused places hold 0. */
function comboName(state: Names, record: ShownKey): string {
  const usages = [hidCodeOf(record), parseHex(record.code3), parseDec(record.code4)].filter(Boolean);
  return usages.map((usage) => keyNameByHidCode(state, usage)).join("+");
}

/** Returns a macro key's name. After its macro was deleted, the key keeps the name that it had. */
function macroName(state: Names, record: ShownKey): string {
  const slot = hidCodeOf(record);
  const macro = state.macros.find(({ index }) => index === slot);
  const output = macro && macroOutput(state, macro);
  return output ? `Macro ${output}` : record.name || `Macro #${slot}`;
}

/** Returns the name of the first key that a macro presses. */
export function macroOutput(state: Names, { steps = [] }: SdkMacro): string {
  return actionName(state, steps[0]?.key);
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
