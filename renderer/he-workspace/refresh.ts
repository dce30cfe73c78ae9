import type { Studio } from "../studio/core/page";
import { showSelection } from "./canvas/selection-info";

/**
 * What is drawn again, and in which order, after a change that several screens show. Screens never call each
 * other for it.
 */
export interface Refresh {
  /** After a change of what the keys show. Depth samples change single keys instead: see `keyButtonCache`. */
  renderKeyboard(): void;
  /** After a change of the selection, or of what is stored for the selected keys. */
  updateSelectionInfo(): void;
}

export function createRefresh(studio: Studio): Refresh {
  const { state, page } = studio;

  function updateSelectionInfo(): void {
    showSelection(studio);
    if (state.activeTab === "keymap") page.keymap.renderKeyGroups();
    page.trigger.renderTriggerTuning();
    page.performance.renderDeadband();
    page.lighting.renderLightingPalette();
    page.gamepad?.renderGamepadControls();
  }

  return {
    updateSelectionInfo,

    renderKeyboard() {
      if (!state.layout) return;
      page.canvas.drawKeys();
      page.canvas.scheduleKeyboardScale();
      page.view.syncKeyboardView();
      updateSelectionInfo();
      page.sidePanel.renderAxisBars();
      page.keymap.renderRemapPalette();
    },
  };
}
