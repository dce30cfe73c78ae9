/*
 * Lets the keycaps fall into place. Priming lifts them and marks the intro as pending, activation
 * sets the common start time once the keyboard can be seen, and each frame then moves a cap by its
 * own delay and duration. The pose is stored on the record, and placeKeycap combines it with the
 * key's press.
 */
import { clamp } from "./curves";
import { requestRender } from "./frames";
import { introFall, introPose } from "./intro-pose";
import { updateRecordVisuals, updateRecordWorldEffects } from "./records";
import { setIntroPresentationActive } from "./status";
import type { KeycapRecord, ViewerState } from "./viewer-state";

/** Lifts all keycaps to the start of their fall. After the first time, a model only does this for a replay. */
export function primeIntroKeycaps(viewer: ViewerState, { replay = false } = {}): void {
  if ((viewer.hasPlayedIntro && !replay) || viewer.keyRecords.size === 0) return;
  for (const record of viewer.keyRecords.values()) {
    // A duration other than 0 also marks the cap as still falling.
    Object.assign(record, introFall(record, viewer.modelSize.y, viewer.reducedMotion));
    pose(record, 0);
    placeKeycap(record);
    updateRecordWorldEffects(viewer, record);
    updateRecordVisuals(viewer, record);
  }
  viewer.introPending = true;
  viewer.introReplayPending = replay;
  viewer.introActive = false;
  setIntroPresentationActive(viewer, true);
  viewer.labelsNeedUpdate = true;
}

/** Starts the fall after a delay, or at the next frame. */
export function scheduleIntroActivation(viewer: ViewerState, { replay = false, delay = 0 } = {}): void {
  // One waiting activation is enough, and without lifted caps there is nothing to start.
  if (!viewer.introPending || viewer.introActivationFrame || viewer.introActivationTimer) return;
  const activate = () => {
    viewer.introActivationFrame = 0;
    viewer.introActivationTimer = 0;
    maybeActivateIntroKeycaps(viewer, { replay });
  };
  if (delay > 0) viewer.introActivationTimer = window.setTimeout(activate, delay);
  else viewer.introActivationFrame = requestAnimationFrame(activate);
}

/** Starts the fall if the keyboard is visible. */
export function maybeActivateIntroKeycaps(viewer: ViewerState, { replay = false } = {}): void {
  const isOnScreen = !viewer.container.hidden && !document.body.classList.contains("is-gate-visible");
  if (!viewer.introPending || !viewer.ready || !viewer.visible || viewer.suspended || !isOnScreen) return;
  // A replay that was primed while the keyboard was hidden can still be started by a caller that
  // doesn't pass the flag.
  if (viewer.hasPlayedIntro && !replay && !viewer.introReplayPending) return;
  viewer.hasPlayedIntro = true;
  viewer.introPending = false;
  viewer.introReplayPending = false;
  viewer.introActive = true;
  viewer.introStartedAt = performance.now();
  requestRender(viewer);
}

export function playIntroKeycaps(viewer: ViewerState, { replay = false } = {}): void {
  primeIntroKeycaps(viewer, { replay });
  maybeActivateIntroKeycaps(viewer, { replay });
  // Does nothing if the line above has started the fall, since that clears the pending mark.
  // Otherwise, it tries once more at the next frame.
  scheduleIntroActivation(viewer, { replay });
}

/** Moves a falling cap. Returns true until it has come to rest. */
export function updateIntroPose(viewer: ViewerState, record: KeycapRecord, now: number): boolean {
  if (!viewer.introActive || !record.introDuration) return false;
  // With a delay of 300 ms and a duration of 800 ms, 700 ms after the start gives 0.5. Before its
  // delay is over, a cap waits at 0.
  const share = clamp((now - viewer.introStartedAt - record.introDelay) / record.introDuration);
  pose(record, share);
  if (share < 1) return true;
  // Later frames skip this cap.
  record.introDuration = 0;
  return false;
}

function pose(record: KeycapRecord, share: number): void {
  // The tilt is only a factor for the rotation, so it is kept out of the record.
  const { tilt, ...fallen } = introPose(record, share);
  Object.assign(record, fallen);
  record.root.rotation.x = record.baseRotationX + tilt * record.introTiltX;
  record.root.rotation.z = record.baseRotationZ + tilt * record.introTiltZ;
}

export function placeKeycap({
  root,
  baseY,
  baseZ,
  introOffset,
  introPlanarZ,
  currentPress,
}: KeycapRecord): void {
  root.position.y = baseY + introOffset - currentPress;
  root.position.z = baseZ + introPlanarZ;
}
