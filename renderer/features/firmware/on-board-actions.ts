import type { StudioState } from "../../core/state";
import type { OnBoardAction } from "../../core/state/firmware";
import type { MappedKey } from "../../core/state/keys";
import type { AdvancedKeySlot, SdkMacro } from "../../devices/he-keyboard/sdk-types";
import { ADVANCED, advancedTypeOf, COMBO, MACRO } from "../../he-workspace/advanced/bindings";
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
  const used = new Set<unknown>();
  const ofKeys = LAYERS.flatMap((layer) =>
    [...keyMaps[layer]].flatMap(([index, action]): OnBoardAction[] => {
      const content = contentOf(action, macros, advancedKeys);
      if (!content) return [];
      used.add(content.macro?.steps).add(content.slot);
      const key = layout?.keys.find((key) => key.index === index);
      const place = `${key?.name || key?.code || `#${index}`}${layer === "fn" ? " (Fn)" : ""}`;
      return [{ name: `${action.name} on ${place}`, key: { layer, index }, ...content }];
    }),
  );
  const ofNoKey = [
    ...advancedKeys
      .filter((slot) => !used.has(slot))
      .map((slot) => ({ name: `${advancedTypeOf(slot) || "Advanced"} #${slot.index} (on no key)`, slot })),
    // A macro is only written together with its key.
    ...macros
      .filter(({ steps }) => !used.has(steps))
      .map(({ index }) => ({ name: `Macro #${index} (on no key)` })),
  ];
  return JSON.parse(JSON.stringify([...ofKeys, ...ofNoKey]));
}

/** Returns null for any other action, and an empty object if the keyboard doesn't report the content. */
function contentOf(
  action: MappedKey,
  macros: readonly SdkMacro[],
  pool: readonly AdvancedKeySlot[],
): Pick<OnBoardAction, "combo" | "macro" | "slot"> | null {
  const [kind, first = 0, second = 0, third = 0] = [
    action.code1,
    action.hidCode,
    action.code3,
    action.code4,
  ].map(Number);
  if (kind === COMBO) return { combo: [first, second, third].filter(Boolean) };
  if (kind === MACRO) {
    const steps = macros.find(({ index }) => index === first)?.steps;
    return steps?.length ? { macro: { steps, type: second, count: third } } : {};
  }
  if (kind !== ADVANCED) return null;
  const slot = pool.find(({ index }) => index === first);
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
  return JSON.stringify({ ...slot, index: 0 });
}
