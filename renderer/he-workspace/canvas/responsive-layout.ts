import { bindAll } from "../../core/bind";
import type { Studio } from "../../core/page";
import { placeKeyPalettes } from "./key-palettes";
import { canvasScale } from "./scale";

/** Time after its last change at which the size counts as settled. */
const SETTLED_MS = 140;

/** Scale below which two trigger points don't fit a cap. */
const ROOM_FOR_TRIGGER_POINTS = 0.95;

export interface ResponsiveLayout {
  /** Fits the keys to their box in the next frame. */
  scheduleKeyboardScale(): void;
  /** Places the open palettes next to the selected keys in the next frame. */
  schedulePalettePosition(): void;
}

export function createResponsiveLayout(studio: Studio): ResponsiveLayout {
  const { state, dom } = studio;
  const { body } = document;
  let settling = 0;

  const scheduleKeyboardScale = oncePerFrame(() => {
    const { keyboardCanvas } = dom;
    const scale = state.layout && canvasScale(keyboardCanvas.getBoundingClientRect(), state.layout);
    if (!scale) return;
    keyboardCanvas.style.setProperty("--keyboard-scale", String(scale.keys));
    keyboardCanvas.style.setProperty("--key-label-scale", String(scale.legends));
    keyboardCanvas.classList.toggle("has-small-keys", scale.keys < ROOM_FOR_TRIGGER_POINTS);
  });
  const schedulePalettePosition = oncePerFrame(() => placeKeyPalettes(studio));

  /** Follows a change of the window's or the canvas's size. Transitions are off until the size has settled. */
  function scheduleResponsiveLayout(): void {
    body.classList.add("is-resizing");
    clearTimeout(settling);
    settling = window.setTimeout(() => body.classList.remove("is-resizing"), SETTLED_MS);
    scheduleKeyboardScale();
    schedulePalettePosition();
  }

  bindAll(studio, [[window, "resize", scheduleResponsiveLayout]]);
  new ResizeObserver(scheduleResponsiveLayout).observe(dom.keyboardCanvas);
  return { scheduleKeyboardScale, schedulePalettePosition };
}

function oncePerFrame(task: () => void): () => void {
  let waiting = false;
  return () => {
    if (waiting) return;
    waiting = true;
    requestAnimationFrame(() => {
      waiting = false;
      task();
    });
  };
}
