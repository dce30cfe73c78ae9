/*
 * Decides when a view draws, and when its model is kept, loaded again or freed. Two flags control
 * this: the view is shown only while it is visible and not suspended. Hiding it starts a timer
 * that releases everything, and the next change of visibility cancels that timer.
 */
import type { DeviceView } from "./device-view";
import { cancelFrame, requestFrame } from "./frames";
import { endHover } from "./hover";
import { loadModel } from "./load";
import { endDrag } from "./pointer";
import { release } from "./release";
import { resize } from "./setup";
import { settle } from "./springs";
import { aim } from "./turn";

const HIDDEN_RELEASE_MS = 5 * 60 * 1000;

export function setVisible(view: DeviceView, visible: boolean): void {
  // Without this, hiding a hidden view again would restart the countdown to its release.
  if (visible === view.visible) return;
  view.visible = visible;
  window.clearTimeout(view.hiddenReleaseTimer);
  if (!visible) pause(view);
  else if (!view.suspended) show(view);
}

/** Stops drawing. The model stays in memory for a while, so that it can be shown again at once. */
function pause(view: DeviceView): void {
  cancelFrame(view);
  view.showPending = false;
  window.clearTimeout(view.returnTimer);
  view.returnStartedAt = 0;
  endDrag(view);
  endHover(view);
  view.hiddenReleaseTimer = window.setTimeout(() => release(view), HIDDEN_RELEASE_MS);
}

export function setSuspended(
  view: DeviceView,
  suspended: boolean,
  { releaseResources = false }: { releaseResources?: boolean } = {},
): void {
  // Must be read before the flag is overwritten. Only a real resume shows the view anew; a
  // repeated call just requests a frame.
  const resumes = view.suspended && !suspended;
  view.suspended = suspended;
  if (suspended) {
    cancelFrame(view);
    if (releaseResources && view.renderer) release(view);
  } else if (view.visible) {
    if (resumes) show(view);
    else requestFrame(view);
  }
}

/** Shows the view again. A model from memory is in its view at once. */
function show(view: DeviceView): void {
  // The release also clears the renderer, so the check below loads the model again.
  if (view.contextLost) release(view);
  const url = view.kind.file(view.skin)?.url;
  const isKept = view.ready && view.modelUrl === url;
  if (!view.renderer || (!isKept && view.loadingUrl !== url)) {
    void loadModel(view);
    return;
  }
  // `aim` settles only the springs of the pose, so the shift is settled separately. `showPending`
  // must be set before `resize`, which would otherwise draw at once when the size has changed.
  if (isKept) {
    aim(view, true);
    settle(view.shift);
    view.showPending = true;
  }
  resize(view);
}
