import { bindAll } from "../../core/bind";
import type { Studio } from "../../core/page";
import { remapCommandChoices } from "./remap-search";
import { resetRemapSearch } from "./staged";

/** Milliseconds that the list of actions stays open after its box loses the focus. */
const LINGER = 100;

/** Binds the search box in the bar under the keyboard, and the list of actions that it opens. */
export function bindSearchBox(studio: Studio): void {
  const { state, dom, page } = studio;
  const { remapCommandSearch: search, remapCommandSuggestions: list } = dom;

  function redraw(): void {
    page.keymap.renderRemapPalette();
    page.keymap.renderKeyGroups();
  }

  /** Opens the list, and filters the panel's actions with the same text. */
  function find(typed: string): void {
    const query = typed.trim();
    state.remapCommand = { query, open: true, activeIndex: 0 };
    state.remapPalette = { ...state.remapPalette, query };
    redraw();
  }

  function open(): void {
    if (!state.remapCommand.open) find("");
    search.select();
  }

  /** Closes the list. Returns false if it wasn't open. */
  function close(): boolean {
    if (!state.remapCommand.open) return false;
    resetRemapSearch(state);
    redraw();
    return true;
  }

  /**
   * Closes the list after a while, but not during a press: the panel's actions must not be redrawn under the pointer.
   */
  function closeSoon(): void {
    setTimeout(() => {
      if (document.activeElement === search) return;
      if (document.querySelector(":active")) closeSoon();
      else close();
    }, LINGER);
  }

  /** Moves the mark in the list, from one end to the other if necessary. */
  function move(step: 1 | -1): void {
    const { open, query, activeIndex } = state.remapCommand;
    const { length } = remapCommandChoices(state, query);
    if (!open || length === 0) return;
    state.remapCommand.activeIndex = (activeIndex + step + length) % length;
    page.keymap.renderRemapPalette();
    list.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: "nearest" });
  }

  function leave(event: KeyboardEvent): void {
    // If the list is closed, Escape is for the selection.
    if (!close()) return;
    event.stopPropagation();
    search.blur();
    page.keymap.focusSelectedKey();
  }

  /**
   * Chooses the marked action. A second Enter applies it, and the arrow keys then lead to the next key. Both are clicks,
   * because those wait while the keyboard gets a profile. The action isn't staged before.
   */
  function enter(): void {
    if (state.remapCommand.open) {
      const option = list.querySelector<HTMLElement>('[aria-selected="true"]');
      option?.click();
      if (option) close();
      search.select();
    } else {
      if (state.pendingKey) page.keymap.focusSelectedKey();
      dom.remapPalette.querySelector<HTMLElement>('[data-remap-action="apply"]')?.click();
    }
  }

  const keys: Readonly<Record<string, (event: KeyboardEvent) => unknown>> = {
    ArrowDown: () => (state.remapCommand.open ? move(1) : open()),
    ArrowUp: () => (state.remapCommand.open ? move(-1) : open()),
    Enter: enter,
    Escape: leave,
  };

  function pressKey(event: KeyboardEvent): unknown {
    const act = event.isComposing ? undefined : keys[event.key];
    if (act) event.preventDefault();
    return act?.(event);
  }

  /** Starts a search when the user types on a selected key. The letter arrives in the box. */
  function typeOnKey({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): void {
    const isLetter = key.length === 1 && key !== " " && !ctrlKey && !metaKey && !altKey;
    if (isLetter && !dom.remapPalette.hidden && !search.disabled) search.focus();
  }

  bindAll(studio, [
    // Keep the focus in the box while the user chooses an action from its list.
    [list, "mousedown", (event: Event) => event.preventDefault()],
    [search, "focus", open],
    [search, "click", open],
    [search, "input", () => find(search.value)],
    [search, "blur", closeSoon],
    [search, "keydown", pressKey],
    [dom.keyboardCanvas, "keydown", typeOnKey],
  ]);
}
