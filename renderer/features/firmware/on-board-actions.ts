import type { StudioState } from "../../core/state";
import type { OnBoardAction } from "../../core/state/firmware";
import type { MappedKey } from "../../core/state/keys";
import type { AdvancedKeySlot, SdkMacro } from "../../devices/he-keyboard/sdk-types";
import {
  ADVANCED,
  advancedIndexFromKey,
  advancedTypeOf,
  COMBO,
  comboUsages,
  MACRO,
  macroPlay,
  macroSteps,
} from "../../he-workspace/advanced/bindings";
import { canBeSaved } from "../../he-workspace/advanced/stored-slots";

/**
 * Layers whose keys may have actions stored only on the keyboard. No profile contains these, and new firmware erases
 * them.
 */

export const LAYERS = ["default", "fn"] as const;

/** Returns all actions that are stored only on the keyboard, as plain data. */
export function onBoardActions({
  keyMaps,
  layout,
  macros,
  advancedKeys,
}: Pick<StudioState, "keyMaps" | "layout" | "macros" | "advancedKeys">): OnBoardAction[] {
  const used = new Set<AdvancedKeySlot>();
  const ofKeys = LAYERS.flatMap((layer) =>
    [...keyMaps[layer]].flatMap(([index, action]): OnBoardAction[] => {
      const content = contentOf(action, macros, advancedKeys);
      if (!content) return [];
      if (content.slot) used.add(content.slot);
      const key = layout?.keys.find((key) => key.index === index);
      const place = `${key?.name || key?.code || `#${index}`}${layer === "fn" ? " (Fn)" : ""}`;
      return [{ name: `${action.name} on ${place}`, key: { layer, index }, ...content }];
    }),
  );
  // Null for keys that don't show which macro they play. Any macro may then be on such a key.
  const plays = LAYERS.flatMap((layer) => [...keyMaps[layer].values()])
    .filter(({ code1 }) => Number(code1) === MACRO)
    .map(macroPlay);
  const ofNoKey = [
    ...advancedKeys
      .filter((slot) => !used.has(slot))
      .map((slot) => ({ name: `${advancedTypeOf(slot) || "Advanced"} #${slot.index} (on no key)`, slot })),
    // A macro is only written together with its key.
    ...macros
      .filter(({ index }) => plays.every((play) => play && play.slot !== index))
      .map(({ index }) => ({ name: `Macro #${index} (on no key)` })),
  ];
  return JSON.parse(JSON.stringify([...ofKeys, ...ofNoKey]));
}

/** Returns null for any other action, and an empty object if the keyboard's module doesn't report the content. */
function contentOf(
  action: MappedKey,
  macros: readonly SdkMacro[],
  pool: readonly AdvancedKeySlot[],
): Pick<OnBoardAction, "combo" | "macro" | "slot"> | null {
  const kind = Number(action.code1);
  if (kind === COMBO) {
    const combo = comboUsages(action);
    return combo ? { combo } : {};
  }
  if (kind === MACRO) {
    const play = macroPlay(action);
    const macro = macros.find(({ index }) => index === play?.slot);
    const steps = macro && macroSteps(macro);
    return play && steps?.length ? { macro: { steps, type: play.type, count: play.count } } : {};
  }
  if (kind !== ADVANCED) return null;
  const slot = pool.find(({ index }) => index === advancedIndexFromKey(action));
  return slot ? { slot } : {};
}

/** Returns true if everything that has to be written is known. */
export function canBeWritten({ combo, macro, slot }: OnBoardAction): boolean {
  return slot ? canBeSaved(slot) : Boolean(combo ?? macro);
}

/** Returns the wanted actions that the keyboard doesn't have. */
export function missingActions(
  wanted: readonly OnBoardAction[],
  held: readonly OnBoardAction[],
): OnBoardAction[] {
  const there = new Set(held.filter(canBeWritten).map(essence));
  return wanted.filter((action) => !there.has(essence(action)));
}

/** Leaves out the slots' numbers, which may change. */
function essence({ key, combo, macro, slot }: OnBoardAction): string {
  return JSON.stringify([key, combo, macro, slot && slotEssence(slot)]);
}

export function slotEssence(slot: AdvancedKeySlot): string {
  // Some modules name a slot after its type and number.
  return JSON.stringify({ ...slot, index: 0, type: advancedTypeOf(slot), name: "" });
}
