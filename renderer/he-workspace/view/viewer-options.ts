/*
 * Routes clicks and selection gestures from the 3D view to the mechanical workspace if there is
 * one, otherwise to the page's shared selection. The callbacks look the workspace up again when
 * they run, because both kinds of keyboard use the same 3D view.
 */
import type { Studio } from "../../core/page";
import type { KeyboardViewerOptions } from "../../core/state/view";
import { hasSelectionModifier } from "../../ui/key-drag";
import { keepsOtherKeys } from "../selection/additive";
import { mechanical } from "./viewer";

/** Returns the viewer's callbacks. They pass clicks in the 3D view to the workspace of the keyboard on screen. */
export function viewerOptions(studio: Studio, onUnavailable: () => void): KeyboardViewerOptions {
  const { state, dom, page } = studio;
  const adds = (event: MouseEvent) => hasSelectionModifier(event) || collects();
  // Returns whether a plain click adds to the selection: on a mechanical keyboard only in the
  // lighting tab, otherwise as keepsOtherKeys decides.
  const collects = () => (mechanical(studio) ? state.activeTab === "lighting" : keepsOtherKeys(state));

  return {
    container: dom.keyboardRilo3d,
    isAdditiveSelection: adds,
    onSelectionChange(indices, options) {
      const workspace = mechanical(studio);
      if (workspace) workspace.setSelection(indices, options);
      else page.selection.setGestureSelection(indices, options);
    },
    onSelectKey(index, event) {
      const workspace = mechanical(studio);
      if (workspace) workspace.selectKey(index, event.shiftKey || collects());
      else page.selection.selectKey(index, adds(event));
    },
    onClearSelection: () => (mechanical(studio) ?? page.selection).clearSelection(),
    onUnavailable,
  };
}
