import { member } from "../../core/stored";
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
    return after.map((item, place) =>
      withChanges(itemLike(wanted, item, place), itemLike(before, item, place), item, true),
    );
  }
  const merged = Object.entries(after as object).map(([name, value]) => {
    // So do the values of a light.
    const isLight = /lighting$/i.test(name);
    return [name, withChanges(member(wanted, name), member(before, name), value, isLight)];
  });
  return { ...(wanted as object), ...Object.fromEntries(merged) };
}

/** Returns the item for the same key, or else the one in the same place. */
function itemLike(list: unknown, item: unknown, place: number): unknown {
  if (!Array.isArray(list)) return undefined;
  const index = member(item, "index");
  return index === undefined ? list[place] : list.find((each) => member(each, "index") === index);
}
