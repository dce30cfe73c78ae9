import type { DeviceView } from "./device-view";
import { disposeObject } from "./dispose";
import { cancelFrame } from "./frames";
import { endHover } from "./hover";
import { endDrag } from "./pointer";

/** Cancels the current load, which then ignores its result. */
export function cancelLoad(view: DeviceView): void {
  view.loadToken++;
  view.loadingUrl = "";
  view.revealPending = false;
}

/** Removes the model, but keeps the drawing surface. */
export function discardModel(view: DeviceView): void {
  endHover(view);
  if (view.model) {
    view.model.removeFromParent();
    disposeObject(view.model);
  }
  view.model = null;
  view.modelUrl = "";
  view.ready = false;
  view.revealPending = false;
  view.showPending = false;
  view.elements.container.classList.remove("is-ready");
  view.kind.modelDiscarded();
}

/** Frees all graphics memory. The finish, view and pose are kept for the next time. */
export function release(view: DeviceView): void {
  cancelLoad(view);
  cancelFrame(view);
  window.clearTimeout(view.returnTimer);
  window.clearTimeout(view.hiddenReleaseTimer);
  view.returnStartedAt = 0;
  view.sizeObserver?.disconnect();
  view.canvasEvents?.abort();
  endDrag(view);
  discardModel(view);
  if (view.scene) disposeObject(view.scene);
  if (view.renderer) {
    view.renderer.renderLists.dispose();
    view.renderer.dispose();
    if (!view.contextLost) view.renderer.forceContextLoss();
    view.renderer.domElement.remove();
  }
  view.renderer = null;
  view.scene = null;
  view.camera = null;
  view.modelRoot = null;
  view.sizeObserver = null;
  view.canvasEvents = null;
  view.contextLost = false;
}
