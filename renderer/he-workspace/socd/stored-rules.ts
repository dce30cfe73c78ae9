import type { SocdRule } from "../../core/state/he-settings";
import { hidCodeOf, isObject, parseNumericCode } from "../../devices/he-keyboard/numbers";
import { BACKSLASH, US_BACKSLASH } from "../../devices/he-keyboard/socd-protocol";

/** Returns a SOCD pair from the form that the SDK, a profile or the keyboard uses, or null if it has no slot. */
export function normalizeSocdRule(raw: unknown): SocdRule | null {
  const rule = isObject(raw) && "data" in raw && !("index" in raw) ? raw.data : raw;
  if (!isObject(rule)) return null;
  const index = parseNumericCode(rule.index);
  if (!Number.isInteger(index) || index < 0) return null;
  const second = socdKeyCode(rule.keyCode2, rule.key2);
  return {
    ...rule,
    index,
    model: parseNumericCode(rule.model) || 0,
    keyCode1: socdKeyCode(rule.keyCode1, rule.key1),
    // Some modules report the usage that the firmware stores.
    keyCode2: second === US_BACKSLASH ? BACKSLASH : second,
  };
}

/** Returns the last rule of each slot, sorted by slot. */
export function normalizeSocdList(list: unknown): SocdRule[] {
  const rules = new Map<number, SocdRule>();
  for (const item of Array.isArray(list) ? list : []) {
    const rule = normalizeSocdRule(item);
    if (rule) rules.set(rule.index, rule);
  }
  return [...rules.values()].sort((one, other) => one.index - other.index);
}

/** Returns whether SOCD is on. `fallback` is used if the answer is missing. */
export function normalizeSocdPower(value: unknown, fallback = false): boolean {
  const power = isObject(value) && "power" in value ? value.power : value;
  return Boolean(power ?? fallback);
}

/** Returns a usage from its code or else from its key. A value that can't be read is returned as it is. */
function socdKeyCode(code: unknown, key: unknown): number {
  const usages = [parseNumericCode(code), isObject(key) ? hidCodeOf(key) : parseNumericCode(key)];
  return usages.find(Number.isFinite) ?? (code as number);
}
