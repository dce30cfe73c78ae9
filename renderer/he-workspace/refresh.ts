import type { Studio } from "../core/page";
import { showSelection } from "./canvas/selection-info";

/** Redraws what several screens show, in the right order. Screens don't call each other for that. */
export interface Refresh {
  /** Call this after a change of what the keys show. Depth samples update single keys instead: see `keyButtonCache`. */
  renderKeyboard(): void;
  /** Call this after a change of the selection or of the selected keys' settings. */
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
