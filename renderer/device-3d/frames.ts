import type { DeviceView } from "./device-view";

/** Light changes more slowly than the model moves. */
const EFFECT_FRAME_MS = 1000 / 30;

export function canDraw({ visible, suspended, renderer, contextLost }: DeviceView): boolean {
  return visible && !suspended && !!renderer && !contextLost;
}

/** Requests a frame after a change. */
export function requestFrame(view: DeviceView): void {
  if (!view.frame) queueFrame(view, false);
}

/** Requests the next frame while the model is moving. */
export function continueFrames(view: DeviceView): void {
  queueFrame(view, true);
}

/** Requests a frame in which only light changes. `drawnAt` is the time of the last frame. */
export function requestEffectFrame(view: DeviceView, drawnAt: number): void {
  const wait = EFFECT_FRAME_MS - (performance.now() - drawnAt);
  view.frameTimer = window.setTimeout(() => requestFrame(view), Math.max(0, wait));
}

function queueFrame(view: DeviceView, continues: boolean): void {
  if (!canDraw(view)) return;
  window.clearTimeout(view.frameTimer);
  view.frameTimer = 0;
  view.frameContinues = continues;
  view.frame = requestAnimationFrame((time) => view.draw(view, time));
}

export function cancelFrame(view: DeviceView): void {
  cancelAnimationFrame(view.frame);
  window.clearTimeout(view.frameTimer);
  view.frame = 0;
  view.frameTimer = 0;
}
