/*
 * Finds the control under a pointer and keeps the cursor, tooltip and hovered state in step with
 * it. `controlAt` casts a ray and leaves the choice to the device's `kind`; `hover` and `endHover`
 * pass the result to `setHovered`, which reports changes.
 */
import { Raycaster, Vector2 } from "three";
import type { DeviceView } from "./device-view";

/** Returns the control at a point of the window. */
export function controlAt(view: DeviceView, clientX: number, clientY: number): string | null {
  const { renderer, model, modelRoot, camera, kind } = view;
  if (!renderer || !model || !modelRoot || !camera) return null;
  const { left, top, right, bottom, width, height } = renderer.domElement.getBoundingClientRect();
  // A canvas without a size would cause a division by zero below.
  if (!width || !height || clientX < left || clientX > right || clientY < top || clientY > bottom)
    return null;
  modelRoot.updateWorldMatrix(true, true);
  camera.updateWorldMatrix(true, false);
  const raycaster = new Raycaster();
  const point = new Vector2(((clientX - left) / width) * 2 - 1, 1 - ((clientY - top) / height) * 2);
  raycaster.setFromCamera(point, camera);
  return kind.controlAt(raycaster, { x: clientX, y: clientY });
}

/** Follows a pointer over the model. */
export function hover(view: DeviceView, event: PointerEvent): void {
  if (view.drag || event.pointerType === "touch") return;
  const { clientX, clientY } = event;
  const control = controlAt(view, clientX, clientY);
  setHovered(view, control);
  const { tooltip, container } = view.elements;
  if (!tooltip || !control) return;
  const { left, top } = container.getBoundingClientRect();
  // The tooltip is placed relative to the container, so the container's corner is subtracted from
  // the window coordinates.
  tooltip.textContent = view.kind.describe(control);
  tooltip.style.left = `${clientX - left}px`;
  tooltip.style.top = `${clientY - top}px`;
  tooltip.hidden = false;
}

export function endHover(view: DeviceView): void {
  setHovered(view, null);
}

function setHovered(view: DeviceView, control: string | null): void {
  if (view.renderer) view.renderer.domElement.style.cursor = control ? "pointer" : "grab";
  if (view.elements.tooltip && !control) view.elements.tooltip.hidden = true;
  // The cursor is set before this check, because it must be right even if the control is
  // unchanged.
  if (control === view.hovered) return;
  // Stored before the callback, which reads it to choose the highlight.
  view.hovered = control;
  view.kind.hoverChanged(control);
}
