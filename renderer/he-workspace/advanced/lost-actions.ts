/*
 * Compares the actions that the page's keys use with what the keyboard holds, and writes back what
 * is missing. Macros and advanced keys are handled in the same order: collect the used ones from
 * the page's state, stop if there are none, read the keyboard, then write. Collecting comes first
 * because it records what should be there.
 */
import type { Studio } from "../../core/page";
import type { AdvancedKeySlot, HeSdkManager, SdkMacro } from "../../devices/he-keyboard/sdk-types";
import { layoutKeyByIndex } from "../keys/layout";
import { type SdkKeySource, toSdkKey } from "../keys/sdk-keys";
import { ADVANCED, advancedTypeOf, keysOfSlot, MACRO, macroPlay, macroSteps } from "./bindings";
import {
  canBeReplaced,
  payloadOf,
  readAdvancedPool,
  rewriteSlot,
  type Savable,
  saveSlot,
} from "./stored-slots";

/**
 * Saves macros and advanced keys again that keys on the page play and the keyboard has lost. Call this in a turn on the
 * keyboard, before its memory changes. Otherwise a lost one's slot could get other content, which its key would then play.
 */
export async function saveLostActions(studio: Studio, manager: HeSdkManager): Promise<void> {
  // A group that readSettings doesn't list is skipped, so nothing from the page is written for it.
  const { groups } = studio.page.readIn.readSettings();
  if (groups.has("macros")) await saveLostMacros(studio, manager);
  if (groups.has("advancedKeys")) await saveLostAdvancedKeys(studio, manager);
}

async function saveLostMacros({ state, page }: Studio, manager: HeSdkManager): Promise<void> {
  const known = state.macros;
  // Pairs keys on both layers with their macros before the read below replaces state.macros. Keys
  // whose macro or layout key is unknown drop out.
  const plays = (["default", "fn"] as const).flatMap((layer) =>
    [...state.keyMaps[layer]].flatMap(([index, action]) => {
      const play = Number(action.code1) === MACRO ? macroPlay(action) : null;
      const key = layoutKeyByIndex(state, index);
      const macro = known.find((each) => each.index === play?.slot);
      return play && key && macro ? { ...play, macro, key, layer } : [];
    }),
  );
  if (plays.length === 0) return;
  const read = async () => page.advanced.ingestMacroData(await manager.initMacroValue());
  const sdkKey = (source: SdkKeySource) => toSdkKey(page.core.sdkExports(), source);
  await read();
  for (const { slot: index, type, count, macro, key, layer } of plays) {
    const steps = macroSteps(macro).map((step) => ({ ...step, key: sdkKey(step.key) }));
    if (steps.length === 0 || holds(state.macros, macro)) continue;
    // Names the macro's old slot, which applyMacro leaves out, because the key's action on the
    // page refers to that slot.
    const spec = { key: sdkKey(key), macroValue: { index, steps }, macroKey: { type, count } };
    await manager.setMacroValue(spec, layer);
    // Updates state.macros for the next round: if two keys play macro #3, the second can find it
    // held and skip the write.
    await read();
  }
}

async function saveLostAdvancedKeys({ state, page }: Studio, manager: HeSdkManager): Promise<void> {
  const isUsed = ({ index }: AdvancedKeySlot) => keysOfSlot(state, ADVANCED, index).length > 0;
  const used = state.advancedKeys.filter((slot) => canBeReplaced(slot) && isUsed(slot));
  if (used.length === 0) return;
  const sdkKey = (source: SdkKeySource) => toSdkKey(page.core.sdkExports(), source);
  // Kept in a local list, so that state.advancedKeys still has the content that the page expects.
  const held = await readAdvancedPool(manager);
  for (const slot of used.filter((each) => !holds(held, each))) {
    const { index } = slot;
    const type = advancedTypeOf(slot) as Savable;
    const payload = payloadOf(slot, sdkKey);
    const other = held.find((each) => each.index === index);
    // A slot with other content is rewritten, and a free one is filled under its old number.
    // Either way the number that keys are bound to stays valid.
    if (other) await rewriteSlot(manager, other, type, payload, sdkKey);
    else await saveSlot(manager, type, { ...payload, index });
  }
}

/**
 * Compares the whole content as JSON, including the slot number and the order of properties. The
 * same macro in #2 therefore doesn't count as held if #3 is wanted.
 */
function holds<Slot extends SdkMacro | AdvancedKeySlot>(slots: readonly Slot[], wanted: Slot): boolean {
  const content = JSON.stringify(wanted);
  return slots.some((slot) => JSON.stringify(slot) === content);
}
