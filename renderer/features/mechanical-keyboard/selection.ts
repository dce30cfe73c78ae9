/*
 * Keeps track of the selected keys and the shown layer, both stored in the shared runtime. Every
 * change of selection made here passes through one function, which replaces the set, settles the
 * anchor and notes whether the Lighting tab is active. The callers then redraw and report the new
 * selection.
 */
import type { MechanicalController } from "../../core/controllers";
import type { LayoutKey } from "../../registry/key-records";
import type { MechanicalContext } from "./context";

export interface KeySelection
  extends Pick<
    MechanicalController,
    "selectedIndexes" | "selectKey" | "setSelection" | "clearSelection" | "shownLayer" | "showLayer"
  > {
  selectAll(): void;
  /** Returns the selected keys in the order of the layout. */
  selectedKeys(): LayoutKey[];
  /** Returns whether a click adds to the selection. It does under Lighting, where users color several keys. */
  keepsOtherKeys(): boolean;
}

export function createKeySelection(context: MechanicalContext): KeySelection {
  const { state, dom, ports, model, runtime, parts } = context;

  function select(indices: Iterable<number>, anchor: number | null = null): void {
    runtime.selected = new Set(indices);
    const isThere = anchor !== null && runtime.selected.has(anchor);
    // With keys 4, 7 and 9 and the anchor 5, the anchor becomes 9, the last key; an empty
    // selection has none.
    runtime.selectionAnchor = isThere ? anchor : ([...runtime.selected].at(-1) ?? null);
    runtime.selectedForColor = state.activeTab === "lighting";
  }

  function redraw(): void {
    parts.renderKeyboard();
    // Passes a copy, so that a listener can't change the runtime's own set.
    ports.onSelectionChange(new Set(runtime.selected));
  }

  function clearSelection(): void {
    select([]);
    parts.closeRemapSearch();
    redraw();
  }

  function selectAll(): void {
    select(model.keys().map(({ index }) => index));
    redraw();
  }

  dom.mechanicalSelectAll.addEventListener("click", selectAll);
  dom.mechanicalDeselect.addEventListener("click", clearSelection);

  return {
    clearSelection,
    selectAll,
    selectedIndexes: () => new Set(runtime.selected),
    selectedKeys: () => (state.layout?.keys ?? []).filter(({ index }) => runtime.selected.has(index)),
    shownLayer: () => runtime.layer,
    keepsOtherKeys: () => state.activeTab === "lighting",

    showLayer(layer) {
      // Changing the layer keeps the selection, which holds key indexes and no layer.
      if (layer === runtime.layer) return;
      runtime.layer = layer;
      parts.renderKeyboard();
    },

    selectKey(index, additive) {
      if (!model.keys().some((key) => key.index === index)) return;
      const others = [...runtime.selected].filter((other) => other !== index);
      const removed = additive && runtime.selected.has(index);
      // With 3 and 5 selected, an additive click on 5 leaves 3, which also becomes the anchor.
      // Without `additive`, the clicked key stays selected alone.
      select(removed ? others : additive ? [...others, index] : [index], index);
      parts.closeRemapSearch();
      redraw();
    },

    setSelection(indices, { anchorIndex = null, preview = false } = {}) {
      const selectable = new Set(model.keys().map(({ index }) => index));
      select(
        [...indices].filter((index) => selectable.has(index)),
        anchorIndex,
      );
      parts.closeRemapSearch();
      // A preview skips the full keyboard redraw but still reports the selection.
      if (preview) {
        parts.showSelection();
        ports.onSelectionChange(new Set(runtime.selected));
      } else redraw();
    },
  };
}
