import type { Studio } from "../../core/page";
import { isRotaryKnobKey } from "../keys/roles";
import { mechanical } from "./viewer";

/** Depth in millimeters at which the 3D view shows a key that is pressed on this computer's own keyboard. */
const SIMULATED_PRESS_DEPTH_MM = 2.8;
const EDITABLE = 'input, textarea, select, [contenteditable="true"]';

/** Shows a press on this computer's keyboard on the drawn one. Returns false if there is nothing to show. */
export function handlePhysicalPreviewKey(studio: Studio, event: KeyboardEvent, pressed: boolean): boolean {
  const { state, page } = studio;
  const in3d = page.view.isRilo3dActive();
  const flatMechanical = page.view.effectiveKeyboardView() === "2d" ? mechanical(studio) : undefined;
  if (!in3d && !flatMechanical) return false;
  if (event.target instanceof Element && event.target.closest(EDITABLE)) return false;
  if (pressed && event.repeat) return true;

  const key = state.layout?.keys.find(({ code }) => code === event.code);
  if (!key || isRotaryKnobKey(key)) return false;
  if (flatMechanical) return flatMechanical.previewPhysicalKey(key.index, pressed);
  const depth = pressed
    ? Math.max(
        page.trigger.triggerThresholds(key.index).actuation,
        page.trigger.triggerRaw(SIMULATED_PRESS_DEPTH_MM),
      )
    : 0;
  state.riloViewer?.setKeyDepth(key.index, depth, page.trigger.getTravelMax());
  return true;
}
