import type { SuspendOptions } from "../../core/controllers";
import { errorMessage, setText } from "../../core/texts";
import type { OvCordaViewer } from "../../device-3d/headset-viewer";
import { OV_CORDA_MODEL_KEY } from "../../registry";
import { productPicture } from "../../registry/product-picture";
import type { HeadsetContext } from "./context";

/** The live 3D headset. Its viewer loads when the workspace is first shown. */
export interface HeadsetModelView {
  /** Returns null until the viewer has loaded. */
  viewer(): OvCordaViewer | null;
  /** Turns the model, and closes the guide. Unknown views show "profile". */
  setView(view: string): boolean;
  /** Updates the viewer from `state`: whether it is shown or suspended, and its finish. */
  syncViewer(): void;
  /** Suspends the viewer while the window is in the background. `releaseResources` frees the graphics memory. */
  suspendViewer(suspended: boolean, options?: SuspendOptions): void;
  /** Highlights a control or side ("left", "right") of the model while the pointer isn't on another control. */
  markControl(control: string | null): void;
}

export function createHeadsetModelView({
  dom,
  ports,
  state,
  parts,
  loadViewer: loadModule,
}: HeadsetContext): HeadsetModelView {
  let viewer: OvCordaViewer | null = null;
  let isRequested = false;

  for (const button of dom.ovCordaViewButtons) {
    button.addEventListener("click", () => setView(button.dataset.cordaView ?? ""));
  }

  async function loadViewer(): Promise<void> {
    isRequested = true;
    try {
      const { OvCordaViewer } = await loadModule();
      viewer = new OvCordaViewer({
        container: dom.ovCordaViewer,
        canvasHost: dom.ovCordaViewerCanvas,
        status: dom.ovCordaViewerStatus,
        tooltip: dom.ovCordaModelTooltip,
        picture: (skin) => productPicture(OV_CORDA_MODEL_KEY, skin),
        onViewChange: renderViewerState,
        onControlActivate: (control, point) => parts.showControlGuide(control, point),
      });
      viewer.setView(state.view);
      viewer.highlightControl(state.guide);
      syncViewer();
    } catch (error) {
      isRequested = false; // the next visit tries again
      setText(dom.ovCordaViewerStatus, "3D view failed to load");
      ports.log("3D view failed", errorMessage(error));
    }
  }

  function setView(wanted: string): boolean {
    parts.hideControlGuide();
    const view = wanted === "controls" ? "controls" : "profile";
    if (viewer) return viewer.setView(view);
    renderViewerState(view);
    return true;
  }

  function renderViewerState(view: string): void {
    state.view = view === "controls" ? "controls" : "profile";
    for (const button of dom.ovCordaViewButtons) {
      const isShown = button.dataset.cordaView === state.view;
      button.classList.toggle("is-active", isShown);
      button.ariaPressed = String(isShown);
    }
  }

  function syncViewer(): void {
    if (state.visible && !isRequested) void loadViewer();
    viewer?.setSkin(state.skin);
    viewer?.setSuspended(state.backgrounded);
    viewer?.setVisible(state.visible);
  }

  return {
    viewer: () => viewer,
    setView,
    syncViewer,
    suspendViewer: (suspended, options) => viewer?.setSuspended(suspended, options),
    markControl: (control) => viewer?.highlightControl(control),
  };
}
