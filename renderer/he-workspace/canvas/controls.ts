import { bindAll } from "../../core/bind";
import type { Studio } from "../../core/page";
import { createKeySelectionGesture, elementKeyBounds, hasSelectionModifier } from "../../ui/key-drag";
import { layoutKeyByIndex } from "../keys/layout";
import { isSelectionTargetKey } from "../keys/roles";
import { keepsOtherKeys } from "../selection/additive";
import { neighbourKey } from "./neighbour-key";

/** Binds the 2D canvas of Hall-effect keyboards and the strip under it. */
export function bindCanvas(studio: Studio): void {
  const { state, dom, page } = studio;
  const { keyboardCanvas } = dom;

  function keyElement({ target, clientX, clientY }: MouseEvent): HTMLElement | null {
    // While the pointer is captured, the canvas is the target.
    for (const element of [target, document.elementFromPoint(clientX, clientY)]) {
      const key = element instanceof Element && element.closest<HTMLElement>(".keycap:not(:disabled)");
      if (key && keyboardCanvas.contains(key)) return key;
    }
    return null;
  }

  createKeySelectionGesture({
    surface: keyboardCanvas,
    overlayHost: dom.keyboardWrap,
    keyIndexFromEvent: (event) => keyElement(event)?.dataset.index,
    getKeyBounds: () => elementKeyBounds(keyboardCanvas),
    getSelected: () => state.selected,
    isAdditiveSelection: (event) => hasSelectionModifier(event) || keepsOtherKeys(state),
    onSelectionPreview: (indices, { anchorIndex }) =>
      page.selection.setGestureSelection(indices, { anchorIndex, preview: true }),
    onSelectionCommit: (indices, { anchorIndex }) =>
      page.selection.setGestureSelection(indices, { anchorIndex }),
    onKeyClick: (index, { shiftKey }) => page.selection.selectKey(index, shiftKey || keepsOtherKeys(state)),
    onEmptyClick: () => page.selection.clearSelection(),
  });

  /** Moves the focus from key to key with the arrow keys. The Tab key stops at the keyboard only once. */
  function moveFocus(event: KeyboardEvent): void {
    const { target, key: arrow } = event;
    const index = target instanceof HTMLElement ? Number(target.dataset.index ?? Number.NaN) : Number.NaN;
    const from = layoutKeyByIndex(state, index);
    const keys = state.layout?.keys.filter((key) => isSelectionTargetKey(state, key)) ?? [];
    const next = from && neighbourKey(keys, from, arrow);
    if (!next) return;
    event.preventDefault();
    state.keyButtonCache.get(next.index)?.focus();
  }

  /** The key on screen that was clicked last, unless Tab or an arrow key has moved the focus since. */
  let clicked: Element | null = null;

  function rememberClicked({ target }: PointerEvent): void {
    clicked = target instanceof Element ? target.closest(".keycap, .axis-key") : null;
  }

  /** After a click on a key, users press the real one to see it move. That press must not click the key again. */
  function ignoreRealKey(event: KeyboardEvent): void {
    const { target, key } = event;
    if (key === "Tab" || key.startsWith("Arrow")) clicked = null;
    if (target === clicked && (key === " " || key === "Enter")) event.preventDefault();
  }

  function selectBar(event: MouseEvent): void {
    const bar = event.target instanceof Element && event.target.closest<HTMLElement>(".axis-key");
    if (bar) page.selection.selectKey(Number(bar.dataset.index), event.shiftKey);
  }

  /** Lets the user see and click keys under a palette while adding keys to the selection. */
  function revealKeys(event: KeyboardEvent | FocusEvent): void {
    const adds = event instanceof KeyboardEvent && hasSelectionModifier(event);
    for (const wrap of [dom.keyboardWrap, dom.mechanicalKeyboardWrap]) {
      wrap.classList.toggle("is-adding-keys", adds);
    }
  }

  bindAll(studio, [
    [keyboardCanvas, "keydown", moveFocus],
    [document, "pointerdown", rememberClicked],
    [document, "keydown", ignoreRealKey],
    [document, "keydown", revealKeys],
    [document, "keyup", revealKeys],
    [window, "blur", revealKeys],
    [dom.axisBars, "click", selectBar],
    [dom.selectAllButton, "click", () => page.selection.selectAllKeys()],
    [dom.triggerSelectAllButton, "click", () => page.selection.selectAllKeys()],
    [dom.clearSelectionButton, "click", () => page.selection.clearSelection()],
    [dom.triggerDeselectButton, "click", () => page.selection.clearSelection()],
  ]);
}
