import type { MechanicalContext } from "./context";
import { createMacroForm, type MacroForm } from "./macro-form";
import { type MacroMemory, type MemorySize, macroMemory } from "./macro-memory";
import { createMacroSaving, type MacroSaving } from "./macro-saving";
import { createMacroTimeline, type MacroTimeline } from "./macro-timeline";

export interface MacroEditor extends MacroSaving, MacroForm, MacroTimeline {
  /** Returns the memory of the keyboard on screen. */
  macroMemory(): MacroMemory;
  /**
   * Converts the page's copy of the memory to the format of the keyboard on screen. Another format would damage its
   * macros.
   */
  syncMacroMemoryFamily(): void;
  /** Shows the memory of a keyboard or a profile. Throws if it can't be understood. */
  showMacroMemory(image: ArrayLike<number>): void;
}

export function createMacroEditor(context: MechanicalContext): MacroEditor {
  const { model, runtime, parts } = context;
  /** Memory sizes of R-Pro boards, by model. They are needed to edit profiles without the keyboard. */
  const known = new Map<string, MemorySize>();
  const memory = () => macroMemory(context, known);

  return {
    ...createMacroSaving(context),
    ...createMacroForm(context),
    ...createMacroTimeline(context),
    macroMemory: memory,

    syncMacroMemoryFamily() {
      const { family, bytes, slots } = memory();
      // A profile's image may have another number of slots than the one that the keyboard had.
      if (runtime.macroFamily === family && runtime.macroData.length === bytes) return;
      runtime.macroFamily = family;
      runtime.macroData = new Array(bytes).fill(0);
      runtime.macros = Array.from({ length: slots }, () => []);
      runtime.macroSlot = 0;
    },

    showMacroMemory(image) {
      const { family, decode, isSized } = memory();
      const macros = decode(Uint8Array.from(image));
      runtime.macroFamily = family;
      runtime.macroData = Array.from(image);
      runtime.macros = macros;
      if (!macros[runtime.macroSlot]) runtime.macroSlot = 0;
      if (isSized) known.set(model.key(), { bytes: image.length, slots: macros.length });
      parts.showMacroStatus("On-board");
    },
  };
}
