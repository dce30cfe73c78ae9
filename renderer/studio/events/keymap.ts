import { bindAll } from "../core/bind";
import type { Studio } from "../core/page";

/** Until the list of actions closes after its box was left, in milliseconds. */
const LINGER = 100;

/** The bar under the keyboard in which keys get their actions. */
export function bindKeymap(studio: Studio): void {
  const { state, dom, page } = studio;
  const { remapPalette: palette, remapCommandSearch: search } = dom;

  const actions: Readonly<Record<string, () => unknown>> = {
    deselect: page.selection.closeKeyPalette,
    reset: page.keymap.resetKeyMapping,
    clear: page.keymap.clearPendingRemap,
    apply: page.keymap.applyKeyMapping,
  };

  function press({ target }: MouseEvent): unknown {
    const button = target instanceof Element && target.closest("button");
    if (!button) return;
    const { remapLayer, remapAction = "", remapChoice } = button.dataset;
    if (remapChoice) return page.keymap.chooseRemapAction(Number(remapChoice));
    if (remapLayer && remapLayer !== state.layer)
      return page.selection.setLayer(remapLayer === "fn" ? "fn" : "default");
    // Until the bar is drawn again.
    if (remapAction === "apply" || remapAction === "reset") button.disabled = true;
    return actions[remapAction]?.();
  }

  function openSearch(): void {
    if (!state.remapCommand.open) page.keymap.searchRemapActions("");
    search.select();
  }

  /** A press on the panel's actions takes its time, and they must not be drawn anew under the pointer. */
  function closeSearchSoon(): void {
    setTimeout(() => {
      if (document.activeElement === search) return;
      if (document.querySelector(":active")) closeSearchSoon();
      else page.keymap.closeRemapSearch();
    }, LINGER);
  }

  function leaveSearch(event: KeyboardEvent): void {
    // The next Escape is for the selection.
    if (!page.keymap.closeRemapSearch()) return;
    event.stopPropagation();
    search.blur();
    page.keymap.focusSelectedKey();
  }

  /** The second Enter applies what the first one has chosen, and the arrows lead on to the next key. */
  function enter(): unknown {
    if (state.remapCommand.open) {
      page.keymap.chooseRemapAction();
      return search.select();
    }
    if (!state.pendingKey) return;
    page.keymap.focusSelectedKey();
    return page.keymap.applyKeyMapping();
  }

  const keys: Readonly<Record<string, (event: KeyboardEvent) => unknown>> = {
    ArrowDown: () => (state.remapCommand.open ? page.keymap.moveRemapChoice(1) : openSearch()),
    ArrowUp: () => (state.remapCommand.open ? page.keymap.moveRemapChoice(-1) : openSearch()),
    Enter: enter,
    Escape: leaveSearch,
  };

  function pressKey(event: KeyboardEvent): unknown {
    const act = event.isComposing ? undefined : keys[event.key];
    if (act) event.preventDefault();
    return act?.(event);
  }

  /** On a selected key, typing means a search: the letter arrives in the box. */
  function typeOnKey({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): void {
    const isLetter = key.length === 1 && key !== " " && !ctrlKey && !metaKey && !altKey;
    if (isLetter && !palette.hidden && !search.disabled) search.focus();
  }

  bindAll(studio, [
    [palette, "click", press],
    // The box keeps the focus while an action is chosen from its list.
    [dom.remapCommandSuggestions, "mousedown", (event: Event) => event.preventDefault()],
    [search, "focus", openSearch],
    [search, "click", openSearch],
    [search, "input", () => page.keymap.searchRemapActions(search.value)],
    [search, "blur", closeSearchSoon],
    [search, "keydown", pressKey],
    [dom.keyboardCanvas, "keydown", typeOnKey],
  ]);
}
