/** Largest scale of the legends. They are never smaller than at full size. */
const LARGEST_LEGEND = 1.65;

interface Size {
  readonly width: number;
  readonly height: number;
}

/**
 * Returns the scale of the layout that fills its box, and the scale of the legends within it. Null if the box is
 * hidden.
 */
export function canvasScale(box: Size, layout: Size): { keys: number; legends: number } | null {
  if (box.width <= 0 || box.height <= 0) return null;
  const keys = Math.max(0.01, Math.min(box.width / layout.width, box.height / layout.height));
  return { keys, legends: Math.min(LARGEST_LEGEND, Math.max(1, keys)) / keys };
}
