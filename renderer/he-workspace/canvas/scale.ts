/** Legends never look smaller than at full size, and grow to this at most. */
const LARGEST_LEGEND = 1.65;

interface Size {
  readonly width: number;
  readonly height: number;
}

/** How far the layout is scaled to fill its box, and its legends within that. Null for a box that isn't shown. */
export function canvasScale(box: Size, layout: Size): { keys: number; legends: number } | null {
  if (box.width <= 0 || box.height <= 0) return null;
  const keys = Math.max(0.01, Math.min(box.width / layout.width, box.height / layout.height));
  return { keys, legends: Math.min(LARGEST_LEGEND, Math.max(1, keys)) / keys };
}
