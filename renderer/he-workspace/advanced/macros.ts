/*
 * Writes, reads, deletes and lists the keyboard's macros. Each read of its memory goes through
 * ingestMacroData, which replaces the list in the state, keeps a copy for profiles and refreshes
 * names and summary. Applying and deleting read the memory after the write, so the page shows what
 * is stored and not what was requested. The play mode is kept in state.macroMode until a macro is
 * applied.
 */
import type { Studio } from "../../core/page";
import type { HeSettingsState } from "../../core/state/he-settings";
import {
  MACRO_PLAY_MODES,
  MACRO_SLOT_COUNT,
  macroRepeatCountApplies,
} from "../../devices/he-keyboard/advanced-remaps";
import { isObject } from "../../devices/he-keyboard/numbers";
import {
  type HeSdkManager,
  type MacroStep,
  placed,
  type SdkKey,
  type SdkMacro,
} from "../../devices/he-keyboard/sdk-types";
import { showSegments } from "../../ui/segments";
import { safeMapEntries } from "../keys/colors";
import { findKeyByCode } from "../keys/library";
import { readNumberInput, readSlotInput } from "../keys/number-inputs";
import { toSdkKey } from "../keys/sdk-keys";
import type { AdvancedRemapAvailability } from "./availability";
import { keysOfSlot, MACRO, macroOutput } from "./bindings";
import { emptySlot } from "./empty-slot";
import { showSlots } from "./slot-rows";
import { bindingTarget } from "./target";

export interface Macros {
  /** Makes the selected key play a macro that presses the chosen key. */
  applyMacro(): Promise<boolean>;
  readMacros(): Promise<boolean>;
  deleteMacro(): Promise<boolean>;
  /** Shows the macros that were read. Null, from a failed read, changes nothing. */
  ingestMacroData(data: unknown): void;
  renderMacroModes(): void;
  renderMacroSummary(): void;
}

export function createMacros(studio: Studio, availability: AdvancedRemapAvailability): Macros {
  const { state, dom, page } = studio;

  function renderMacroSummary(): void {
    // Prefers the macro's own name, then the keys it presses, and falls back to a count such as "4
    // steps".
    const rows = state.macros.map((macro) => ({
      index: macro.index,
      text: macro.name || macroOutput(state, macro) || `${macro.steps?.length ?? 0} steps`,
    }));
    showSlots(dom.macroSummary, rows, "No macros read");
  }

  function ingestMacroData(data: unknown): void {
    if (!isObject(data)) return;
    const stored = macroMapEntries(data.recMacros);
    // The first of the two that is an array wins, even an empty one. The entries of recMacros
    // become the list only if neither is an array.
    const list = [data.macros, data.readMacroList].find(Array.isArray) as SdkMacro[] | undefined;
    state.macros = list ?? stored.map(([, macro]) => macro);
    // Profiles keep it as plain data.
    state.macroProfile = JSON.parse(JSON.stringify({ macros: list ?? [], recMacros: stored }));
    page.keymap.renameBindings();
    renderMacroSummary();
  }

  async function readStored(manager: HeSdkManager): Promise<true> {
    ingestMacroData(await manager.initMacroValue());
    // Marks a finished read, which readMacros tells apart from the null of a failed one.
    return true;
  }

  // Calls itself after a choice, so that the segments and the repeat field follow the new mode.
  function renderMacroModes(): void {
    showSegments(dom.macroModeGroup, MACRO_PLAY_MODES, state.macroMode, (mode) => {
      state.macroMode = mode;
      availability.endAdvancedTicks();
      renderMacroModes();
    });
    // While macros are unavailable the repeat field is left alone, as the call below could enable
    // it again.
    if (availability.advancedRemapUnavailable("macro")) return;
    const applies = macroRepeatCountApplies(state.macroMode);
    const reason = applies ? "" : "Only Repeat plays the macro a set number of times.";
    availability.setAdvancedControlDisabled(dom.macroRepeatCount, !applies, reason);
  }

  return {
    ingestMacroData,
    renderMacroModes,
    renderMacroSummary,

    async applyMacro() {
      const missing = "Select a target key and output.";
      const target = bindingTarget(studio, "Macro skipped", missing);
      const output = findKeyByCode(state, dom.macroKeySelect.value);
      // bindingTarget gets the same message for a missing target, so only a missing output is
      // logged here.
      if (target && !output) page.core.log("Macro skipped", missing);
      if (!target || !output) return false;

      const { key, layer } = target;
      // The mode and both numbers are taken before the wait for the keyboard, so changes made on
      // the page meanwhile don't alter this macro.
      const type = state.macroMode;
      const count = readNumberInput(dom.macroRepeatCount);
      const hold = readNumberInput(dom.macroHoldDelay);
      const bound = await page.keymap.bindKeysVerified("Macro", layer, async (manager) => {
        const sdk = page.core.sdkExports();
        const steps = macroStepsForKey(toSdkKey(sdk, output), hold);
        const spec = { key: toSdkKey(sdk, key), macroValue: { steps }, macroKey: { type, count } };
        const answer = await manager.setMacroValue(spec, layer);
        // Throwing here leaves the callback before it returns a mapping, so the key isn't given a
        // macro that has no slot.
        if (!answer) throw new Error("The keyboard didn't store the macro.");
        await readStored(manager);
        // An answer without a placement leaves both undefined, and then nothing is logged as
        // overwritten.
        const { index, replaced } = placed<SdkMacro>(answer) ?? {};
        if (replaced) {
          page.core.log(
            "Macro overwritten",
            `#${index} ${macroOutput(state, replaced)}, which no key played`,
          );
        }
        return [{ index: key.index, mapping: { code1: MACRO, name: `Macro ${output.name || output.code}` } }];
      });
      // After a failure the page can't know how far the write got, so the memory is read again and
      // the profile stays unsaved.
      if (bound) page.profiles?.saveActiveProfile();
      else await page.keymap.readAgain("Macro read", readStored);
      page.heWorkspace.renderKeyboard();
      return bound;
    },

    async readMacros() {
      const read = await page.core.writeHardware("Macro read", () => page.keymap.inDeviceTurn(readStored));
      return read ?? false;
    },

    async deleteMacro() {
      // Slots count from 0, so the highest is one less than their number. An empty field isn't
      // accepted, because a deletion needs a definite slot.
      const { index } = readSlotInput(dom.macroDeleteIndex, { required: true, max: MACRO_SLOT_COUNT - 1 });
      if (index === null) {
        page.core.log("Macro delete skipped", `Enter a slot between 0 and ${MACRO_SLOT_COUNT - 1}.`);
        return false;
      }
      const deleted = await emptySlot(studio, {
        label: "Macro delete",
        name: `Macro #${index}`,
        remove: (manager) => manager.delMacroValue(index),
        read: readStored,
        // emptySlot asks this after readStored has replaced state.macros, so the answer reflects
        // the keyboard's memory.
        isThere: () => state.macros.some((macro) => macro.index === index),
        // Used only once the macro is gone, to name the keys that still point to its slot.
        keys: () => keysOfSlot(state, MACRO, index),
      });
      page.heWorkspace.renderKeyboard();
      if (deleted) page.profiles?.saveActiveProfile();
      return deleted;
    },
  };
}

/** Returns the steps that press a key and release it after a pause. */
function macroStepsForKey(key: SdkKey, hold: number): MacroStep[] {
  // The pause belongs to the second step: with a hold of 50, the press has delay 0 and the release
  // has delay 50.
  return [
    { tag: 0, type: 0, state: 1, key, delay: 0 },
    { tag: 0, type: 0, state: 0, key, delay: hold },
  ];
}

type StoredMacros = NonNullable<HeSettingsState["macroProfile"]>["recMacros"];

/** Returns the macros by slot. SDKs answer with a map, a list of pairs or a plain object. */
function macroMapEntries(value: unknown): StoredMacros {
  // Maps need their own case, because Object.entries returns no pairs for them.
  if (value instanceof Map) return [...value];
  if (Array.isArray(value)) return safeMapEntries(value) as StoredMacros;
  // Object keys are strings, so { 3: macro } becomes ["3", macro], while a map's keys keep their
  // type.
  return isObject(value) ? (Object.entries(value) as [string, SdkMacro][]) : [];
}
