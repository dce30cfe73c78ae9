import type { LayoutRecord } from "../../registry/key-records";

/**
 * Adds an element for a layout's keys to its canvas and returns it. `holder`, which is around the canvas, gets the
 * size.
 */
export function layKeyboard(canvas: HTMLElement, holder: HTMLElement, layout: LayoutRecord): HTMLElement {
  const { width, height, keys } = layout;
  holder.style.setProperty("--layout-aspect", String(width / height));
  holder.style.setProperty("--layout-width", String(width));

  const layer = document.createElement("div");
  layer.className = "keyboard-layer";
  layer.style.setProperty("width", `${width}px`);
  layer.style.setProperty("height", `${height}px`);
  // Some layouts have more space after the last key than before the first, so center the keys themselves.
  const first = { x: Math.min(...keys.map(({ x }) => x)), y: Math.min(...keys.map(({ y }) => y)) };
  const right = Math.max(...keys.map((key) => key.x + key.width));
  const bottom = Math.max(...keys.map((key) => key.y + key.height));
  layer.style.setProperty("--center-x", `${(width - right - first.x) / 2}px`);
  layer.style.setProperty("--center-y", `${(height - bottom - first.y) / 2}px`);
  canvas.replaceChildren(layer);
  return layer;
}
