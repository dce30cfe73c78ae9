import { listOf, member } from "../../core/stored";
import { stableProfileJson } from "./signatures";

/**
 * Returns the wanted settings with those that differ between `before` and `after`. Settings are compared one by one, such
 * as the actions of single keys.
 */
export function withChanges(wanted: unknown, before: unknown, after: unknown, isOneSetting = false): unknown {
  if (stableProfileJson(before) === stableProfileJson(after)) return wanted ?? after;
  if (isOneSetting || [wanted, before, after].some((each) => typeof each !== "object" || !each)) return after;
  if (Array.isArray(after)) {
    // Macros and the levels of an equalizer are lists of numbers, which only make sense together.
    if (typeof after[0] === "number") return after;
    return withChangedItems(wanted, before, after);
  }
  const merged = Object.entries(after as object).map(([name, value]) => {
    // So do the values of a light or a color.
    const isOne = /(lighting|color)$/i.test(name);
    return [name, withChanges(member(wanted, name), member(before, name), value, isOne)];
  });
  return { ...(wanted as object), ...Object.fromEntries(merged) };
}

/** Does the same for each item. Remaps and rules that the user has deleted stay out, even if the device still has them. */
function withChangedItems(...lists: [wanted: unknown, before: unknown, after: unknown]): unknown[] {
  const [wanted, before, after] = lists.map(itemsOf) as [Items, Items, Items];
  const keys = [...new Set([...wanted.keys(), ...after.keys()])].sort((one, other) => one - other);
  const isChanged = (key: number) => stableProfileJson(before.get(key)) !== stableProfileJson(after.get(key));
  return keys.map((key) => (isChanged(key) ? after : wanted).get(key)).filter((item) => item !== undefined);
}

type Items = ReadonlyMap<number, unknown>;

/** Returns the items by their key, or else by their place. */
function itemsOf(list: unknown): Items {
  const keyOf = (item: unknown, place: number) => (isPair(item) ? item[0] : (member(item, "index") ?? place));
  return new Map(listOf(list).map((item, place) => [Number(keyOf(item, place)), item]));
}

/** Returns true for a key with its setting. Two numbers are a setting themselves. */
const isPair = (item: unknown): item is readonly [key: unknown, setting: unknown] =>
  Array.isArray(item) && item.length === 2 && typeof item[1] !== "number";
