import type { LayoutKey } from "../../registry/key-records";
import type { KeyAction, KeyActionGroup } from "./action-tables";
import { actionForTuple } from "./actions";
import { sameAction } from "./default-mappings";
import type { KeyMap } from "./runtime";

const SUGGESTIONS = 12;

/** What these keys do alike. Keys that the keyboard has told nothing about don't count. */
export function commonAction(
  keys: readonly LayoutKey[],
  keyMap: KeyMap | undefined,
  actions: readonly KeyAction[],
): KeyAction | null {
  const [first, ...others] = keys.flatMap(({ index }) => keyMap?.get(index) ?? []);
  if (!first || !others.every((entry) => sameAction(entry, first))) return null;
  return actionForTuple(first, actions);
}

/** All that matches what was typed, else the chosen group, else everything. */
export function filteredActions(
  groups: readonly KeyActionGroup[],
  query: string,
  chosenGroup: string | null,
): KeyAction[] {
  const wanted = query.trim().toLowerCase();
  return groups
    .flatMap(({ actions }) => actions)
    .filter(({ name, group }) =>
      wanted
        ? `${name} ${group}`.toLowerCase().includes(wanted)
        : chosenGroup === null || group === chosenGroup,
    );
}

export function suggestedActions(...filter: Parameters<typeof filteredActions>): KeyAction[] {
  return filteredActions(...filter).slice(0, SUGGESTIONS);
}
