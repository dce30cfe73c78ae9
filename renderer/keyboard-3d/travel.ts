import { placeKeycap, updateIntroPose } from "./intro";
import { updateRecordVisuals, updateRecordWorldEffects } from "./records";
import { setIntroPresentationActive } from "./status";
import type { KeycapRecord, ViewerState } from "./viewer-state";

/** Changes per frame: the share of the remaining way that a key moves, and the share that a press's flash loses. */
const PRESS_EASING = 0.32;
const PULSE_DECAY = 0.035;
const ARRIVED = 0.00001;

/** Moves every keycap by one frame. Returns true while any is still moving. */
export function animateKeycaps(viewer: ViewerState, now: number): boolean {
  let falling = false;
  let moving = false;
  for (const record of viewer.keyRecords.values()) {
    const { introOffset, introPlanarZ, introPulse, currentPress, pressPulse } = record;
    falling = updateIntroPose(viewer, record, now) || falling;
    movePress(record);
    if (!record.targetPress) viewer.pressedKeys.delete(record.index);
    const fell = record.introOffset !== introOffset || record.introPlanarZ !== introPlanarZ;
    const pressed = record.currentPress !== currentPress || record.pressPulse !== pressPulse;
    if (!fell && !pressed && record.introPulse === introPulse) continue;
    placeKeycap(record);
    updateRecordVisuals(viewer, record);
    updateRecordWorldEffects(viewer, record);
    viewer.dirtyLabelRecords.add(record);
    moving ||= pressed;
  }
  if (viewer.introActive && !falling) {
    viewer.introActive = false;
    setIntroPresentationActive(viewer, false);
    viewer.labelsNeedUpdate = true;
  }
  return moving || falling;
}

function movePress(record: KeycapRecord): void {
  const way = record.targetPress - record.currentPress;
  if (Math.abs(way) > ARRIVED) record.currentPress += way * PRESS_EASING;
  else record.currentPress = record.targetPress;
  record.pressPulse = Math.max(0, record.pressPulse - PULSE_DECAY);
}
