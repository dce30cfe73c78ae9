import { cameThrough } from "../../core/bind";
import type { Studio } from "../../core/page";
import { setSkinSelectOpen } from "../../he-workspace/view/skin-select";
import { setLayoutSelectOpen } from "../navigation/layout-select";

/**
 * Elements that keep the selection when clicked: the keys, the controls that show or change them, and the
 * links to other sections.
 */
const KEEPS_SELECTION = [
  ".keycap",
  ".axis-key",
  "#selectAllButton",
  "#keyboardCanvas",
  "#keyboardRilo3d",
  "[data-keyboard-view]",
  "[data-rail-item]",
  '[data-panel="keymap"]',
  '[data-panel="trigger"]',
].join();

/** Closes lists when the user clicks elsewhere, and clears the selection together with its palette. */
export function bindOutsideClicks({ state, dom, page }: Studio): void {
  const palettes = [dom.remapPalette, dom.triggerPalette, dom.lightingPalette];

  document.addEventListener("click", (event) => {
    // Use the path at the time of the click, because a listener may have redrawn the element since.
    const path = event.composedPath();
    if (!path.includes(dom.layoutSelect)) setLayoutSelectOpen(dom, false);
    if (!path.includes(dom.skinSelect)) setSkinSelectOpen(dom, false);
    if (!path.includes(dom.profileSelect)) page.profiles?.setProfileSelectOpen(false);
    const picking =
      path.includes(dom.profileIconPickerOverlay) || cameThrough(event, ".profile-avatar-upload");
    if (!dom.profileIconPickerOverlay.hidden && !picking) {
      page.profiles?.closeProfileIconPicker({ restoreFocus: false });
    }
    if (!cameThrough(event, ".enhanced-select")) page.selects.close();

    const open = palettes.filter((palette) => !palette.hidden);
    if (open.length === 0 || state.selected.size === 0) return;
    if (open.some((palette) => path.includes(palette)) || cameThrough(event, KEEPS_SELECTION)) return;
    page.selection.clearSelection();
  });
}
