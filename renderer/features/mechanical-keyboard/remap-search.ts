import type { LayoutKey } from "../../registry/key-records";
import type { KeyAction, KeyActionGroup } from "./action-tables";
import { actionForTuple } from "./actions";
import { sameAction } from "./default-mappings";
import type { KeyMap } from "./runtime";

const SUGGESTIONS = 12;

/** Returns the action that all these keys have. Keys that haven't been read don't count. */
export function commonAction(
  keys: readonly LayoutKey[],
  keyMap: KeyMap | undefined,
  actions: readonly KeyAction[],
): KeyAction | null {
  const [first, ...others] = keys.flatMap(({ index }) => keyMap?.get(index) ?? []);
  if (!first || !others.every((entry) => sameAction(entry, first))) return null;
  return actionForTuple(first, actions);
}

/** Returns the actions that match the search, or else those of the chosen group, or else all. */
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
