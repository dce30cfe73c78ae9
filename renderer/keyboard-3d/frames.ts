/*
 * Schedules drawing so that at most one frame or one timer is pending, with 0 as the mark for
 * none. Urgent requests replace a waiting timer, and a suspended viewer or one without a renderer
 * gets no frames.
 */
import type { ViewerState } from "./viewer-state";

/** Requests a frame. Several requests at the same moment share one. */
export function queueFrame(viewer: ViewerState, delay = 0, { replaceTimer = false } = {}): void {
  if (viewer.suspended || !viewer.renderer) return;
  if (replaceTimer) cancelTimer(viewer);
  if (viewer.frame || viewer.frameTimer) return;
  if (delay <= 1) {
    viewer.frame = requestAnimationFrame(viewer.drawFrame);
    return;
  }
  viewer.frameTimer = window.setTimeout(() => {
    // Must be cleared first; otherwise, queueFrame would take this expired timer for a pending one
    // and return.
    viewer.frameTimer = 0;
    if (viewer.visible) queueFrame(viewer);
  }, delay);
}

export function startFrames(viewer: ViewerState): void {
  queueFrame(viewer, 0, { replaceTimer: true });
}

export function requestRender(viewer: ViewerState): void {
  if (viewer.visible) startFrames(viewer);
}

export function stopFrames(viewer: ViewerState): void {
  cancelAnimationFrame(viewer.frame);
  viewer.frame = 0;
  cancelTimer(viewer);
  cancelAnimationFrame(viewer.introActivationFrame);
  viewer.introActivationFrame = 0;
  window.clearTimeout(viewer.introActivationTimer);
  viewer.introActivationTimer = 0;
}

function cancelTimer(viewer: ViewerState): void {
  window.clearTimeout(viewer.frameTimer);
  viewer.frameTimer = 0;
}
