/*
 * Draws the bar under the keyboard from the studio's state: the selected keys, the action they
 * have or will get, the layer buttons, the search list, and the buttons that reset, clear or
 * apply. A draw first resolves the selection to a single target action, or to null if the keys
 * differ, and the box text and the mark for the current action both follow from it. Clicking a
 * suggestion doesn't change the bar directly but stages the action through `page.keymap`. A draw
 * also writes the search's active index back to the state, limited to the choices that exist now.
 */
import type { Studio } from "../../core/page";
import { clamp, setText } from "../../core/texts";
import { cleanupHoldsKeys } from "../cleanup/holds-keys";
import { getDisplayKey, type ShownKey } from "../keys/display";
import { getActionLabel } from "../keys/labels";
import { keyIdentity, type LibraryKey } from "../keys/library";
import { getSelectedKeys } from "../keys/roles";
import { actionPlace, remapCommandChoices } from "./remap-search";
import { noSuggestions, suggestionButton } from "./suggestions";

export interface RemapPalette {
  /** Draws the bar under the keyboard: which keys are changed, on which layer, and to what. */
  renderRemapPalette(): void;
  /** Returns the focus to the selected key, for users without a mouse. */
  focusSelectedKey(): void;
}

type Button = HTMLButtonElement;

export function createRemapPalette({ state, dom, page }: Studio): RemapPalette {
  const { remapPalette: palette, remapCommandSearch: search, remapCommandSuggestions: list } = dom;
  const part = <Part extends HTMLElement>(selector: string) => palette.querySelector(selector) as Part;
  const action = (name: string) => part<Button>(`[data-remap-action="${name}"]`);

  /** Returns the staged action, or the one that all selected keys have; null if they differ. */
  function destination(shown: readonly ShownKey[]): ShownKey | null {
    // A staged action wins over whatever the keys have. With one key, `others` is empty and
    // `every` is true, so the key's own action is returned; with no keys, `first` is undefined and
    // the result is null.
    const [first, ...others] = shown;
    const same = first && others.every((key) => keyIdentity(key) === keyIdentity(first));
    return state.pendingKey ?? (same ? first : null);
  }

  function showActions(count: number, remapped: boolean): void {
    const staged = count > 0 && state.pendingKey !== null;
    const several = count > 1;
    const [reset, clear, apply] = [action("reset"), action("clear"), action("apply")];
    // Noted before the buttons are hidden, because a browser may take the focus away from an
    // element that disappears.
    const focused = [reset, clear, apply].find((button) => button === document.activeElement);
    reset.hidden = !remapped;
    clear.hidden = !staged;
    apply.hidden = !staged;
    reset.title = several ? "Reset selected keys to their defaults" : "Reset key to its default action";
    apply.title = several ? `Apply this action to ${count} keys` : "Apply this remap";
    setText(apply, several ? `Apply ${count}` : "Apply");
    // A press on either button disables it against a second click, so a draw has to enable both
    // again.
    for (const button of [reset, apply]) button.disabled = false;
    part(".remap-actions").hidden = !staged && !remapped;
    // Keyboard users continue from the key that was changed.
    if (focused?.hidden) focusSelectedKey();
  }

  function focusSelectedKey(): void {
    // The anchor of the selection comes first, then the key that was selected last. Without
    // either, -1 stands for no key.
    const index = state.selectionAnchorIndex ?? [...state.selected].at(-1) ?? -1;
    state.keyButtonCache.get(index)?.focus({ preventScroll: true });
  }

  function option(key: LibraryKey, position: number, isMarked: boolean, isCurrent: boolean): Button {
    const [id, label] = [optionId(position), getActionLabel(key)];
    const button = suggestionButton({
      ...{ id, label, place: actionPlace(key), offer: "Choose" },
      ...{ isMarked, isCurrent },
    });
    button.addEventListener("click", () => page.keymap.selectPendingKey(key));
    return button;
  }

  function showSuggestions(target: ShownKey | null): void {
    const { open, query } = state.remapCommand;
    const choices = open ? remapCommandChoices(state, query) : [];
    const marked = clamp(state.remapCommand.activeIndex, 0, choices.length - 1);
    // An empty list makes the upper limit -1, so the stored index is kept at 0 or above for the
    // next list. With three choices, an index of 5 becomes 2.
    state.remapCommand.activeIndex = Math.max(0, marked);
    list.hidden = !open;
    list.replaceChildren(
      ...choices.map((key, position) =>
        option(
          key,
          position,
          position === marked,
          target !== null && keyIdentity(key) === keyIdentity(target),
        ),
      ),
    );
    if (open && choices.length === 0) list.append(noSuggestions("Try a key name, command, or category."));
    search.ariaExpanded = String(open);
    // Must name the id of an option that was just drawn, so it is emptied when there are no
    // choices.
    search.setAttribute("aria-activedescendant", choices.length > 0 ? optionId(marked) : "");
  }

  function renderRemapPalette(): void {
    // A hidden bar keeps its last content, as nothing below runs until it is shown again.
    palette.hidden = state.activeTab !== "keymap" || cleanupHoldsKeys(state);
    if (palette.hidden) return;
    const keys = getSelectedKeys(state);
    const [first, ...others] = keys;
    const target = destination(keys.map((key) => getDisplayKey(state, key)));
    const source =
      others.length > 0 ? `${keys.length} keys` : first?.name || first?.code || "No key selected";

    palette.classList.toggle("is-empty", !first);
    palette.classList.toggle("is-staged", state.pendingKey !== null);
    for (const button of palette.querySelectorAll<Button>("[data-remap-layer]")) {
      const active = button.dataset.remapLayer === state.layer;
      button.classList.toggle("is-active", active);
      button.ariaPressed = String(active);
    }
    setText(part("[data-remap-source]"), source);
    part("[data-remap-source]").title = source;
    action("deselect").hidden = !first;
    search.disabled = !first;
    search.placeholder = first ? "Search actions" : "Select a key first";
    // Keep the text that the user is typing.
    if (!first || !state.remapCommand.open) {
      // While the list is closed, the box shows the target instead of a query.
      search.value = first ? (target ? getActionLabel(target) : "Mixed mappings") : "";
    }
    showSuggestions(target);
    // An entry in the current layer's map counts as a remap, and one such key among those selected
    // is enough to offer the reset.
    showActions(
      keys.length,
      keys.some(({ index }) => state.keyMaps[state.layer].has(index)),
    );
  }

  return { renderRemapPalette, focusSelectedKey };
}

/**
 * The options and the box's `aria-activedescendant` must use the same ids, so both get them here.
 */
function optionId(position: number): string {
  return `remapCommandOption${position}`;
}
