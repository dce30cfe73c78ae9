import type { Studio } from "../../core/page";
import type { KeyboardViewer, KeyboardViewerOptions } from "../../core/state/view";
import { errorMessage, sanitizeUiText, setText } from "../../core/texts";
import { isMechanicalFamily } from "../../registry";
import { riloLegendLabels } from "./legends";

/** Loads the module that draws keyboards in 3D. With its library it is too large to load before it is needed. */
export type LoadViewerModule = () => Promise<{
  readonly OV75RiloViewer: new (options: KeyboardViewerOptions) => KeyboardViewer;
}>;

/** Shows a message in the 3D view, or removes it. */
export function riloViewerStatus({ dom }: Studio, message: string): void {
  const line = dom.keyboardRilo3d.querySelector<HTMLElement>("[data-3d-status]");
  if (!line) return;
  setText(line, sanitizeUiText(message));
  line.hidden = !message;
}

/** Loads the viewer once. If that fails, it isn't tried again until the page is reloaded. */
export async function loadViewer(
  studio: Studio,
  loadModule: LoadViewerModule,
  options: KeyboardViewerOptions,
): Promise<KeyboardViewer | null> {
  const { state, dom, page } = studio;
  riloViewerStatus(studio, "Loading 3D viewer");
  dom.keyboardRilo3d.classList.add("is-loading");
  try {
    const { OV75RiloViewer } = await loadModule();
    const viewer = new OV75RiloViewer(options);
    state.riloViewer = viewer;
    if (page.modes.hasLocalRilo3dTestUnlock()) Object.assign(globalThis, { __ovheRiloViewer: viewer });
    page.navigation.syncKeyboardViewerSuspension();
    page.core.log("3D view loaded", "Assets loaded after keyboard connection.");
    return viewer;
  } catch (error) {
    state.riloViewerLoadFailed = true;
    riloViewerStatus(studio, "3D view failed to load");
    page.core.log("3D view failed", errorMessage(error));
    return null;
  } finally {
    dom.keyboardRilo3d.classList.remove("is-loading");
  }
}

/** Passes everything that the page knows to the viewer, which only draws changes. */
export function syncViewer(studio: Studio, viewer: KeyboardViewer, active: boolean): void {
  const { state, page } = studio;
  const { layout, calibration } = state;
  if (layout) viewer.setLayout(layout);
  viewer.setSkin(state.riloSkin);
  viewer.setKeyLabels(riloLegendLabels(studio));
  syncViewerLighting(studio, viewer);
  viewer.setLegendsVisible(state.riloLegendsVisible);
  viewer.setSelectionOutlined(state.activeTab === "lighting");
  viewer.setSelected(mechanical(studio)?.selectedIndexes() ?? state.selected);
  viewer.setCalibrationKeys(calibration.active ? calibration.completedIndexes : []);
  viewer.setVisible(active);
  if (!active) return;
  viewer.clearDepths();
  for (const [index, depth] of state.liveDepths)
    viewer.setKeyDepth(index, depth, page.trigger.getTravelMax());
}

export function syncViewerLighting(studio: Studio, viewer: KeyboardViewer): void {
  const preview = mechanical(studio)?.lightingPreview();
  if (preview) viewer.setLightingState(preview.lighting, preview.keyColors, preview.knobLighting);
  else viewer.setLightingState(studio.state.lighting, studio.state.keyColors);
}

/** Returns the controller of the keyboard on screen if it is a mechanical one. */
export function mechanical({ state, page }: Studio): Studio["page"]["mechanical"] {
  return isMechanicalFamily(state.deviceLibrary.family) ? page.mechanical : undefined;
}
