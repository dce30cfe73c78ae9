import type { MechanicalKeyEntry } from "../../devices/mechanical-manager";
import type { LayoutKey } from "../../registry/key-records";

/** Type of an ordinary key. */
export const R_SERIES_KEY = 32;
export const PRO_KEY = 16;

const FIRST_MODIFIER = 0xe0;
const LAST_MODIFIER = 0xe7;

/** Returns the codes for a usage. Modifiers are bits, so that they can be combined with a key. */
export function usageCodes(type: number, usage: number): Omit<MechanicalKeyEntry, "index"> {
  const isModifier = usage >= FIRST_MODIFIER && usage <= LAST_MODIFIER;
  return {
    type,
    code1: isModifier ? 1 << (usage - FIRST_MODIFIER) : 0,
    code2: isModifier ? 0 : usage,
    code3: 0,
  };
}

/** Returns the key's factory action on the base layer. `pro` is true for all boards except the R Series. */
export function factoryMappingForKey(
  { factoryMapping, hidCode }: Pick<LayoutKey, "factoryMapping" | "hidCode">,
  pro: boolean,
): Omit<MechanicalKeyEntry, "index"> {
  if (!factoryMapping) return usageCodes(pro ? PRO_KEY : R_SERIES_KEY, Number.parseInt(hidCode, 16) || 0);
  const [type, code1, code2, code3] = factoryMapping;
  return { type, code1, code2, code3 };
}
