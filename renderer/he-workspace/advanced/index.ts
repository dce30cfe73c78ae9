/*
 * Builds the macros, combos and advanced keys and splits their methods in two. Those that only the
 * controls start go to bindAdvancedControls, and the others are returned for the rest of the page.
 * Macros and slots share one availability object.
 */
import type { Studio } from "../../core/page";
import { type AdvancedRemapAvailability, createAdvancedRemapAvailability } from "./availability";
import { createCombos } from "./combos";
import { bindAdvancedControls } from "./controls";
import { createMacros, type Macros } from "./macros";
import { type AdvancedSlots, createAdvancedSlots } from "./slots";

/**
 * The names left out here match those that createAdvancedRemaps takes out below. A new method for
 * the controls alone belongs in both places.
 */
export interface AdvancedRemaps
  extends Pick<AdvancedRemapAvailability, "renderAdvancedRemapAvailability">,
    Omit<Macros, "applyMacro" | "deleteMacro">,
    Omit<AdvancedSlots, "applyAdvancedKey" | "deleteAdvancedKey" | "showNamedSlot"> {}

/** Combos, macros and advanced keys, which the keyboard runs by itself. */
export function createAdvancedRemaps(studio: Studio): AdvancedRemaps {
  const availability = createAdvancedRemapAvailability(studio);
  const { applyMacro, deleteMacro, ...macros } = createMacros(studio, availability);
  const { applyAdvancedKey, deleteAdvancedKey, showNamedSlot, ...slots } = createAdvancedSlots(
    studio,
    availability,
  );
  bindAdvancedControls(studio, {
    ...createCombos(studio),
    endAdvancedTicks: availability.endAdvancedTicks,
    applyMacro,
    deleteMacro,
    applyAdvancedKey,
    deleteAdvancedKey,
    showNamedSlot,
  });
  return {
    renderAdvancedRemapAvailability: availability.renderAdvancedRemapAvailability,
    ...macros,
    ...slots,
  };
}
