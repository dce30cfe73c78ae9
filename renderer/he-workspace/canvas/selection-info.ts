/*
 * Derives the selection's count, titles and button states from the studio's state and writes them
 * to the page. Nothing is remembered between calls, so `showSelection` has to run again after a
 * change of the selection, the layer of keys or the open section.
 */
import type { Studio } from "../../core/page";
import type { StudioState } from "../../core/state";
import { setText } from "../../core/texts";
import { getSelectedKeys, isSelectionTargetKey, keymapTargetKeys } from "../keys/roles";

/** Updates the titles, counts and buttons that depend on the selection. */
export function showSelection({ state, dom }: Studio): void {
  const selected = getSelectedKeys(state).length;
  const selectable = (state.layout?.keys ?? []).filter((key) => isSelectionTargetKey(state, key)).length;
  const none = selected === 0;
  // Without the first condition, a page without a layout would count as fully selected, since 0
  // equals 0.
  const all = selectable > 0 && selected === selectable;
  const allTriggers = state.activeTab === "trigger" && all;

  setText(dom.selectedCount, countLabel(selected));
  setText(dom.keymapTitle, keymapTitle(state));
  dom.selectAllButton.disabled = selectable === 0 || all;
  dom.triggerSelectAllButton.disabled = allTriggers;

  const needSelection = [
    dom.clearSelectionButton,
    dom.triggerDeselectButton,
    dom.resetTriggerButton,
    dom.applyTriggerButton,
    ...dom.triggerPresetGroup.querySelectorAll<HTMLButtonElement>(".trigger-preset"),
  ];
  // These buttons act on selected keys, so an empty selection disables them together.
  for (const button of needSelection) button.disabled = none;
  dom.triggerPresetGroup.classList.toggle("is-disabled", none);
  const apply = allTriggers ? "Apply All" : "Apply Selected";
  setText(dom.applyTriggerButton, apply);
  dom.applyTriggerButton.ariaLabel = `${apply}: Rapid Trigger`;
}

export function countLabel(count: number): string {
  return count === 1 ? "1 key selected" : `${count} keys selected`;
}

export function keymapTitle(state: StudioState): string {
  const selected = getSelectedKeys(state);
  // Selected keys that can't be remapped don't count: three selected keys, one of them fixed, give
  // "Actions for 2 keys".
  const remappable = keymapTargetKeys(state, selected);
  const [first] = remappable;
  if (!first) return selected.length === 1 ? "Knob actions fixed" : "Choose an action";
  return `Actions for ${remappable.length === 1 ? first.name || first.code : `${remappable.length} keys`}`;
}
