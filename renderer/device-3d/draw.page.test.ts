/*
 * Runs the real drawing loop on a clock that the tests advance, with a renderer that only notes
 * the time of each call. The tests then judge the loop by these times and by the model's rotation:
 * how a movement ends, how often changing light is drawn, and when drawing stops.
 */
import { Group, PerspectiveCamera, Scene, type WebGLRenderer } from "three";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type DeviceKind, DeviceView } from "./device-view";
import { draw } from "./draw";
import { cancelFrame, requestFrame } from "./frames";
import { setView } from "./turn";

// Frames, timeouts and performance.now() must follow the same clock, because the loop compares
// their times.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const VIEWS: Readonly<Record<string, number>> = { front: 0, back: 3 };

/** Opens a view that draws nothing, but records the times of its frames. */
function shownView() {
  const pictures: number[] = [];
  let isAnimated = false;
  const kind: Partial<DeviceKind> = {
    spring: { stiffness: 64, damping: 10 },
    returnMs: 1600,
    viewAttribute: "view",
    hasView: (view) => view in VIEWS,
    preset: (view) => ({
      rotation: { x: 0, y: VIEWS[view] ?? 0 },
      cameraDistance: 1,
      cameraY: 0,
      lookAtY: 0,
    }),
    viewChanged: () => {},
    beforeDrawing: () => {},
    afterDrawing: () => {},
    isAnimated: () => isAnimated,
  };
  const container = document.createElement("div");
  const view = new DeviceView(kind as DeviceKind, { container, canvasHost: container }, draw);
  // Sets directly what loading a model would provide. Without a renderer and visible, canDraw
  // refuses frames; without a scene and camera, nothing is rendered.
  Object.assign(view, {
    renderer: {
      render: () => pictures.push(performance.now()),
      domElement: document.createElement("canvas"),
    },
    scene: new Scene(),
    camera: new PerspectiveCamera(),
    modelRoot: new Group(),
    model: new Group(),
    visible: true,
  } satisfies Partial<Record<keyof DeviceView, unknown>> & { renderer: Partial<WebGLRenderer> | object });
  setView(view, "front", { immediate: true });
  vi.advanceTimersByTime(1000);
  // Forgets the frames of the opening, so that a test counts its own.
  pictures.length = 0;
  return {
    view,
    pictures,
    animate(on: boolean) {
      // A still view has no frame pending that would notice the change, so one must be requested.
      isAnimated = on;
      requestFrame(view);
    },
  };
}

test("a model turns exactly to its view, and then isn't drawn again", () => {
  const { view, pictures } = shownView();
  setView(view, "back");
  vi.advanceTimersByTime(200);
  const halfway = view.modelRoot?.rotation.y ?? 0;
  expect(halfway).toBeGreaterThan(0.5);
  expect(halfway).toBeLessThan(3);
  // Now 2000 ms have passed, more than the 1600 of returnMs, so the pose has been settled on its
  // target. That is why the rotation can be compared with exactly 3.
  vi.advanceTimersByTime(1800);
  expect(view.modelRoot?.rotation.y).toBe(3);
  const { length } = pictures;
  expect(length).toBeGreaterThan(50);
  vi.advanceTimersByTime(1000);
  expect(pictures).toHaveLength(length);
});

test("changing light is drawn thirty times a second, and not at all while hidden", () => {
  const { view, pictures, animate } = shownView();
  animate(true);
  vi.advanceTimersByTime(1000);
  // Since slice(1) shifts the places by one, pictures[place] is the frame before `time`. The timer
  // waits until 33.3 ms after a frame and then for the display's next one, at most about 16.7 ms
  // later, which gives the limits 33 and 50.
  const waits = pictures.slice(1).map((time, place) => time - (pictures[place] ?? 0));
  expect(Math.min(...waits)).toBeGreaterThanOrEqual(33);
  expect(Math.max(...waits)).toBeLessThanOrEqual(50);

  view.suspended = true;
  // Drops what is already pending. The request that follows finds canDraw false and queues
  // nothing.
  cancelFrame(view);
  const { length } = pictures;
  requestFrame(view);
  vi.advanceTimersByTime(1000);
  expect(pictures).toHaveLength(length);
});
