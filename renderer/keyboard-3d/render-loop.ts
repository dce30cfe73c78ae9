import { updateAccentLight } from "./accent-light";
import { queueFrame } from "./frames";
import { updateLabelPositions } from "./legends";
import { updateRgbLights } from "./lighting";
import { animateKeycaps } from "./travel";
import type { ViewerState } from "./viewer-state";

/** Light changes more slowly than keys move. */
const LIGHT_FRAME_MS = 1000 / 30;

/** Draws a frame, and requests the next one while something is moving. */
export function renderLoop(viewer: ViewerState, now: number): void {
  viewer.frame = 0;
  // A model that is still loading is invisible, and drawing it would wait for its shaders.
  if (viewer.suspended || !viewer.visible || !viewer.ready) return;
  const keysMove = animateKeycaps(viewer, now);
  const keysShimmer = updateRgbLights(viewer, now);
  const accentShimmers = updateAccentLight(viewer, now);
  placeMovedLabels(viewer);
  draw(viewer);
  if (keysMove) queueFrame(viewer);
  else if (keysShimmer || accentShimmers) {
    queueFrame(viewer, LIGHT_FRAME_MS - (performance.now() - now));
  }
}

export function placeMovedLabels(viewer: ViewerState): void {
  if (viewer.labelsNeedUpdate) updateLabelPositions(viewer);
  else if (viewer.dirtyLabelRecords.size) updateLabelPositions(viewer, viewer.dirtyLabelRecords);
  viewer.labelsNeedUpdate = false;
  viewer.dirtyLabelRecords.clear();
}

export function draw({ renderer, scene, camera }: ViewerState): void {
  if (renderer && scene && camera) renderer.render(scene, camera);
}
