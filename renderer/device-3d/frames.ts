import type { DeviceView } from "./device-view";

/** Light changes slower than the model moves. */
const EFFECT_FRAME_MS = 1000 / 30;

export function canDraw({ visible, suspended, renderer, contextLost }: DeviceView): boolean {
  return visible && !suspended && !!renderer && !contextLost;
}

/** Something has changed. */
export function requestFrame(view: DeviceView): void {
  if (!view.frame) queueFrame(view, false);
}

/** The model is still moving. */
export function continueFrames(view: DeviceView): void {
  queueFrame(view, true);
}

/** Only light changes; `drawnAt` is the time of the last frame. */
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
