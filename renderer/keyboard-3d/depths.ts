import { clamp } from "./curves";
import { requestRender } from "./frames";
import { KEY_PRESS_TRAVEL } from "./highlight";
import { registerKeyPress } from "./lighting";
import type { ViewerState } from "./viewer-state";

/** Limits as shares of the full travel. Between the two, a key keeps its state. */
const PRESSED_ABOVE = 0.03;
const RELEASED_BELOW = 0.02;
const LEAST_PULSE = 0.34;
const SAME_PRESS = 0.000001;

/** Sets a key's live depth, which the next frame shows. Keeps it for keys that have no keycap yet. */
export function setKeyDepth(viewer: ViewerState, index: number, depth: number, maxTravel = 40): void {
  const previous = viewer.depthByIndex.get(index);
  const sample = { depth: clamp(Number(depth) || 0, 0, maxTravel), maxTravel };
  viewer.depthByIndex.set(index, sample);
  const record = viewer.keyRecords.get(index);
  if (!record) return;

  const ratio = clamp(sample.depth / Math.max(1, maxTravel));
  const targetPress = ratio * KEY_PRESS_TRAVEL;
  const isRepeated = previous?.depth === sample.depth && previous.maxTravel === maxTravel;
  if (isRepeated && Math.abs(targetPress - record.targetPress) <= SAME_PRESS) return;

  if (ratio > PRESSED_ABOVE && !viewer.pressedKeys.has(index)) {
    viewer.pressedKeys.add(index);
    registerKeyPress(viewer, record);
  } else if (ratio <= RELEASED_BELOW) viewer.pressedKeys.delete(index);

  // If the same depth of a held key is reported again, that isn't another press.
  const goesDown = sample.depth > (previous?.depth ?? 0) && targetPress > record.currentPress;
  if (ratio > PRESSED_ABOVE && goesDown) {
    record.pressPulse = Math.max(record.pressPulse, LEAST_PULSE, ratio);
  }
  record.targetPress = targetPress;
  requestRender(viewer);
}

/** Releases all keys. A key that is reported as pressed before the next frame stays down. */
export function clearDepths(viewer: ViewerState): void {
  viewer.depthByIndex.clear();
  const held = [...viewer.keyRecords.values()].filter(({ targetPress }) => targetPress !== 0);
  for (const record of held) record.targetPress = 0;
  if (held.length) requestRender(viewer);
}
