import { bindAll } from "../../studio/core/bind";
import type { Studio } from "../../studio/core/page";
import { remapCommandChoices } from "./remap-search";
import { resetRemapSearch } from "./staged";

/** Until the list of actions closes after its box was left, in milliseconds. */
const LINGER = 100;

/** The box in the bar under the keyboard, with the list of actions that opens from it. */
export function bindSearchBox(studio: Studio): void {
  const { state, dom, page } = studio;
  const { remapCommandSearch: search, remapCommandSuggestions: list } = dom;

  function redraw(): void {
    page.keymap.renderRemapPalette();
    page.keymap.renderKeyGroups();
  }

  /** Opens the list, and narrows the panel's actions down to the same. */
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

  /** False when the list wasn't open. */
  function close(): boolean {
    if (!state.remapCommand.open) return false;
    resetRemapSearch(state);
    redraw();
    return true;
  }

  /** A press on the panel's actions takes its time, and they must not be drawn anew under the pointer. */
  function closeSoon(): void {
    setTimeout(() => {
      if (document.activeElement === search) return;
      if (document.querySelector(":active")) closeSoon();
      else close();
    }, LINGER);
  }

  /** Moves the mark in the list, around its ends. */
  function move(step: 1 | -1): void {
    const { open, query, activeIndex } = state.remapCommand;
    const { length } = remapCommandChoices(state, query);
    if (!open || length === 0) return;
    state.remapCommand.activeIndex = (activeIndex + step + length) % length;
    page.keymap.renderRemapPalette();
    list.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: "nearest" });
  }

  /** Stages the marked action of the open list, or the one at the given place. */
  function choose(position = state.remapCommand.activeIndex): void {
    const choice = remapCommandChoices(state, state.remapCommand.query)[position];
    if (choice && state.remapCommand.open) page.keymap.selectPendingKey(choice);
  }

  function press({ target }: MouseEvent): void {
    const button = target instanceof Element && target.closest("button");
    if (button) choose(Number(button.dataset.remapChoice));
  }

  function leave(event: KeyboardEvent): void {
    // The next Escape is for the selection.
    if (!close()) return;
    event.stopPropagation();
    search.blur();
    page.keymap.focusSelectedKey();
  }

  /** The second Enter applies what the first one has chosen, and the arrows lead on to the next key. */
  function enter(): unknown {
    if (state.remapCommand.open) {
      choose();
      return search.select();
    }
    if (!state.pendingKey) return;
    page.keymap.focusSelectedKey();
    return page.keymap.applyKeyMapping();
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

  /** On a selected key, typing means a search: the letter arrives in the box. */
  function typeOnKey({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): void {
    const isLetter = key.length === 1 && key !== " " && !ctrlKey && !metaKey && !altKey;
    if (isLetter && !dom.remapPalette.hidden && !search.disabled) search.focus();
  }

  bindAll(studio, [
    [list, "click", press],
    // The box keeps the focus while an action is chosen from its list.
    [list, "mousedown", (event: Event) => event.preventDefault()],
    [search, "focus", open],
    [search, "click", open],
    [search, "input", () => find(search.value)],
    [search, "blur", closeSoon],
    [search, "keydown", pressKey],
    [dom.keyboardCanvas, "keydown", typeOnKey],
  ]);
}
