import type { SelectionOptions } from "../../core/controllers";
import type { Studio } from "../../core/page";
import { setText } from "../../core/texts";
import type { KeyLayer } from "../../devices/he-keyboard/sdk-types";
import type { LayoutKey } from "../../registry/key-records";
import { countLabel } from "../canvas/selection-info";
import { dropStagedRemap } from "../keymap/staged";
import { layoutKeyByIndex } from "../keys/layout";
import { getSelectedKeys, isSelectionTargetKey, keymapUnavailableMessage } from "../keys/roles";

export interface KeySelection {
  /** Returns the selected keys that the open section can change, in layout order. */
  getSelectedKeys(): readonly LayoutKey[];
  /**
   * Selects only this key, or deselects it if it was selected. If `additive` is set, toggles it and keeps the others.
   */
  selectKey(index: number, additive: boolean): void;
  /** Selects the keys of a gesture that the open section can change. */
  setGestureSelection(indices: Iterable<number>, options?: SelectionOptions): void;
  selectAllKeys(): void;
  clearSelection(): void;
  /** Clears the selection, which closes the palette, and returns the focus to the key. */
  closeKeyPalette(): void;
  /** Shows and edits the other layer of the key map. */
  setLayer(layer: KeyLayer): void;
}

export function createKeySelection({ state, dom, page }: Studio): KeySelection {
  const isTarget = (index: number) => isSelectionTargetKey(state, layoutKeyByIndex(state, index));

  function select(indices: Iterable<number>, anchorIndex: number | null): void {
    state.selected = new Set(indices);
    state.selectionAnchorIndex = anchorIndex;
    state.selectedElsewhere = false;
  }

  function lastSelected(): number | null {
    return [...state.selected].at(-1) ?? null;
  }

  function redraw(): void {
    page.advanced.syncAdvancedControlsFromSelection();
    page.heWorkspace.renderKeyboard();
  }

  function previewSelection(): void {
    for (const [index, button] of state.keyButtonCache) {
      button.classList.toggle("is-selected", state.selected.has(index));
    }
    state.riloViewer?.setSelected(state.selected);
    setText(dom.selectedCount, countLabel(state.selected.size));
  }

  function clearSelection(): void {
    select([], null);
    dropStagedRemap(state);
    redraw();
  }

  return {
    clearSelection,

    closeKeyPalette() {
      page.keymap.focusSelectedKey();
      clearSelection();
    },

    getSelectedKeys: () => getSelectedKeys(state),

    selectKey(index, additive) {
      if (!isTarget(index)) {
        if (!additive) clearSelection();
        page.core.log("Key unavailable", keymapUnavailableMessage(state, layoutKeyByIndex(state, index)));
        return;
      }
      const { selected, selectionAnchorIndex: anchor } = state;
      const others = [...selected].filter((other) => other !== index);
      if (!selected.has(index)) select(additive ? [...others, index] : [index], index);
      else {
        select(others, additive ? anchor : null);
        if (additive && anchor === index) state.selectionAnchorIndex = lastSelected();
      }
      // A staged action stays if another key is added.
      if (!additive) dropStagedRemap(state);
      redraw();
    },

    setGestureSelection(indices, { anchorIndex = null, preview = false } = {}) {
      select([...indices].filter(isTarget), anchorIndex);
      if (anchorIndex === null || !state.selected.has(anchorIndex))
        state.selectionAnchorIndex = lastSelected();
      dropStagedRemap(state);
      if (preview) previewSelection();
      else redraw();
    },

    selectAllKeys() {
      const keys = state.layout?.keys.filter((key) => isSelectionTargetKey(state, key)) ?? [];
      select(new Set(keys.map(({ index }) => index)), null);
      dropStagedRemap(state);
      redraw();
    },

    setLayer(layer) {
      state.layer = layer;
      dropStagedRemap(state);
      redraw();
    },
  };
}
