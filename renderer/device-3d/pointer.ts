import type { DeviceView } from "./device-view";
import { requestFrame } from "./frames";
import { controlAt, endHover, hover } from "./hover";
import { returnToView } from "./turn";

/** A press that moves less than this is a click. */
const CLICK_PIXELS = 4;

/** Binds the pointer: dragging turns the model, the wheel zooms it, and a click opens a control. */
export function bindPointer(view: DeviceView, canvas: HTMLCanvasElement, signal: AbortSignal): void {
  canvas.addEventListener("pointerdown", (event) => startDrag(view, canvas, event), { signal });
  canvas.addEventListener("pointermove", (event) => movePointer(view, event), { signal });
  canvas.addEventListener("pointerup", (event) => finishDrag(view, event, true), { signal });
  canvas.addEventListener("pointercancel", (event) => finishDrag(view, event, false), { signal });
  canvas.addEventListener("pointerleave", () => !view.drag && endHover(view), { signal });
  canvas.addEventListener("wheel", (event) => zoom(view, event), { signal, passive: false });
}

function startDrag(view: DeviceView, canvas: HTMLCanvasElement, event: PointerEvent): void {
  if (event.button !== 0) return;
  const { pointerId, clientX, clientY } = event;
  view.pose.pitch.velocity = 0;
  view.pose.yaw.velocity = 0;
  view.returnStartedAt = 0;
  view.drag = { pointerId, startX: clientX, startY: clientY, x: clientX, y: clientY, moved: false };
  endHover(view);
  try {
    canvas.setPointerCapture(pointerId);
  } catch {
    // The pointer is gone already, and an event for its end will follow.
  }
  view.elements.container.classList.add("is-grabbing");
  requestFrame(view);
}

function movePointer(view: DeviceView, event: PointerEvent): void {
  const { drag, pose } = view;
  if (drag?.pointerId !== event.pointerId) {
    hover(view, event);
    return;
  }
  if (event.pointerType === "mouse" && !(event.buttons & 1)) {
    // The button was released outside the window.
    finishDrag(view, event, false);
    return;
  }
  if (!drag.moved && isClose(drag, event)) return;
  drag.moved = true;
  const step = { x: event.clientX - drag.x, y: event.clientY - drag.y };
  drag.x = event.clientX;
  drag.y = event.clientY;
  const { yaw, pitch } = view.kind.turn(drag.x - drag.startX, drag.y - drag.startY, step);
  pose.yaw.target = yaw;
  pose.pitch.target = pitch;
  requestFrame(view);
}

function finishDrag(view: DeviceView, event: PointerEvent, activates: boolean): void {
  const { drag, kind } = view;
  if (drag?.pointerId !== event.pointerId) return;
  endDrag(view);
  const { clientX: x, clientY: y } = event;
  const isClick = activates && !drag.moved && isClose(drag, event);
  const control = isClick ? controlAt(view, x, y) : null;
  if (control) kind.activated(control, { x, y });
  else if (isClick) kind.clickedNothing();
  returnToView(view);
  // If a control was clicked, its popover replaces the tooltip.
  if (!control) hover(view, event);
}

export function endDrag(view: DeviceView): void {
  const canvas = view.renderer?.domElement;
  if (view.drag && canvas?.hasPointerCapture(view.drag.pointerId)) {
    canvas.releasePointerCapture(view.drag.pointerId);
  }
  view.drag = null;
  view.elements.container.classList.remove("is-grabbing");
}

function isClose({ startX, startY }: { startX: number; startY: number }, event: PointerEvent): boolean {
  return Math.hypot(event.clientX - startX, event.clientY - startY) < CLICK_PIXELS;
}

/** Zooms the model. It returns to its view when the wheel stops. */
function zoom(view: DeviceView, event: WheelEvent): void {
  event.preventDefault();
  const { pose, kind } = view;
  pose.distance.target = kind.limitDistance(pose.distance.target + event.deltaY * kind.wheel.gain);
  window.clearTimeout(view.returnTimer);
  // If a drag is still running, its end returns the model too.
  view.returnTimer = window.setTimeout(() => !view.drag && returnToView(view), kind.wheel.returnAfterMs);
  requestFrame(view);
}
