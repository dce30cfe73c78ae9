import type { DeviceView } from "./device-view";
import { canDraw, continueFrames, requestEffectFrame } from "./frames";
import { advance, type Force, isMoving, settle } from "./springs";

const DRAG_SPRING: Force = { stiffness: 150, damping: 24 };
const LONGEST_STEP_MS = 32;
/** Shorter steps aren't used to measure the display's frame interval. */
const SHORTEST_INTERVAL_MS = 4;
const SHIFT_SNAP_DISTANCE = 0.0002;
const SHIFT_SNAP_VELOCITY = 0.002;

/** Draws a frame, and requests the next one while something is changing. */
export function draw(view: DeviceView, time: number): void {
  view.frame = 0;
  if (!canDraw(view)) return;
  move(view, time);
  // A model that is still loading is invisible, and drawing it would wait for its shaders.
  if (!view.revealPending) drawScene(view, time);
  if (moves(view)) continueFrames(view);
  else if (!view.revealPending && view.kind.isAnimated()) requestEffectFrame(view, time);
}

function drawScene(view: DeviceView, time: number): void {
  const { renderer, scene, camera, kind } = view;
  if (!renderer || !scene || !camera) return;
  kind.beforeDrawing(time);
  renderer.render(scene, camera);
  kind.afterDrawing(camera);
  view.showPending = false;
}

function moves({ pose, shift, returnStartedAt }: DeviceView): boolean {
  return returnStartedAt > 0 || [...Object.values(pose), shift].some(isMoving);
}

function move(view: DeviceView, time: number): void {
  const { pose, shift, kind, drag } = view;
  const seconds = stepLength(view, time) / 1000;
  const force = drag ? DRAG_SPRING : kind.spring;
  for (const spring of [...Object.values(pose), shift]) advance(spring, force, seconds);
  const isThere =
    Math.abs(shift.target - shift.value) < SHIFT_SNAP_DISTANCE &&
    Math.abs(shift.velocity) < SHIFT_SNAP_VELOCITY;
  // A slow computer draws too few frames to finish the movement in time.
  if (isThere || performance.now() - view.shiftStartedAt > kind.returnMs) settle(shift);
  if (!drag && view.returnStartedAt && performance.now() - view.returnStartedAt > kind.returnMs) {
    Object.values(pose).forEach(settle);
    view.returnStartedAt = 0;
  }
  applyPose(view);
}

/** Returns the time since the last frame in milliseconds. After a pause, returns the display's usual interval. */
function stepLength(view: DeviceView, time: number): number {
  const { frameContinues, lastFrameAt, frameInterval } = view;
  view.lastFrameAt = time;
  if (!frameContinues || !lastFrameAt) return frameInterval;
  const step = Math.min(Math.max(time - lastFrameAt, 0), LONGEST_STEP_MS);
  if (step >= SHORTEST_INTERVAL_MS) view.frameInterval += (step - frameInterval) / 4;
  return step;
}

/** Turns the model and places the camera. */
function applyPose({ pose, shift, modelRoot, camera }: DeviceView): void {
  modelRoot?.rotation.set(pose.pitch.value, pose.yaw.value, 0);
  modelRoot?.updateMatrixWorld();
  camera?.position.set(shift.value, pose.height.value, pose.distance.value);
  camera?.lookAt(shift.value, pose.lookAt.value, 0);
  camera?.updateMatrixWorld();
}
