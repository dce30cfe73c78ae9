import type { PageFunctions } from "../../core/page";

/** Shows the settings of a Hall-effect keyboard on all its screens, after they were read. */
export function showSettings(page: PageFunctions): void {
  page.performance.renderPerformanceControls();
  page.advanced.renderMacroSummary();
  page.advanced.renderAdvancedSummary();
  page.socd.renderSocdSummary();
  page.gameLock.renderWinLockControls();
  page.performance.renderAxisControls();
  page.lighting.renderLightingControls();
  page.lighting.renderLightingLayerControls();
  page.heWorkspace.renderKeyboard();
}
