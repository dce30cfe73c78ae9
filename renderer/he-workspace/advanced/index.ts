import type { Studio } from "../../studio/core/page";
import { type AdvancedRemapAvailability, createAdvancedRemapAvailability } from "./availability";
import { type Combos, createCombos } from "./combos";
import { createMacros, type Macros } from "./macros";
import { type AdvancedSlots, createAdvancedSlots } from "./slots";

export interface AdvancedRemaps extends AdvancedRemapAvailability, Combos, Macros, AdvancedSlots {}

/** What a key can do beyond one action, run by the keyboard itself. */
export function createAdvancedRemaps(studio: Studio): AdvancedRemaps {
  return {
    ...createAdvancedRemapAvailability(studio),
    ...createCombos(studio),
    ...createMacros(studio),
    ...createAdvancedSlots(studio),
  };
}
