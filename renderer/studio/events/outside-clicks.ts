import { setSkinSelectOpen } from "../../he-workspace/view/skin-select";
import { cameThrough } from "../core/bind";
import type { Studio } from "../core/page";
import { setLayoutSelectOpen } from "../navigation/layout-select";

/** Clicks that keep the selection: the keys themselves, what shows and changes them, the way to another section. */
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

/** Lists close when something else is used, and the selection ends with the palette that it belongs to. */
export function bindOutsideClicks({ state, dom, page }: Studio): void {
  const palettes = [dom.remapPalette, dom.triggerPalette, dom.lightingPalette];

  document.addEventListener("click", (event) => {
    // The path as it was at the click: what a listener has redrawn would count as outside by now.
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
