import type { DeviceView } from "./device-view";
import { requestFrame } from "./frames";
import { endHover } from "./hover";
import { settle } from "./springs";

/** Turns the model to another view. Returns false if there is no view with that name. */
export function setView(view: DeviceView, id: string, { immediate = false } = {}): boolean {
  if (!view.kind.hasView(id)) return false;
  view.view = id;
  // An invisible model needs no animation.
  aim(view, immediate || !view.model || view.revealPending || view.showPending);
  view.elements.container.dataset[view.kind.viewAttribute] = id;
  endHover(view);
  view.kind.viewChanged(id);
  requestFrame(view);
  return true;
}

/** Turns the model back to its view after a drag or the wheel. */
export function returnToView(view: DeviceView): void {
  aim(view, false);
  requestFrame(view);
}

export function aim(view: DeviceView, immediate: boolean): void {
  const { pose, reducedMotion } = view;
  const { rotation, cameraDistance, cameraY, lookAtY } = view.kind.preset(view.view);
  pose.pitch.target = rotation.x;
  pose.yaw.target = rotation.y;
  pose.distance.target = cameraDistance;
  pose.height.target = cameraY;
  pose.lookAt.target = lookAtY;
  const jumps = immediate || reducedMotion;
  if (jumps) Object.values(pose).forEach(settle);
  view.returnStartedAt = jumps ? 0 : performance.now();
}
