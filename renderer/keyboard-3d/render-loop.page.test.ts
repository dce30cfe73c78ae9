/*
 * Checks when the viewer draws, by counting and timing calls to a fake renderer under a simulated
 * clock. One test covers requests that share a frame or need none, the other the slower pace of
 * moving light.
 */
import { OrthographicCamera, Scene, type WebGLRenderer } from "three";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { stopFrames } from "./frames";
import { testViewer } from "./test/viewer";

const STILL = { power: 1 };
const BREATHING = { power: 0, mode: 1 };

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Opens a viewer that draws nothing, but records the times of its frames. */
function shownViewer() {
  const viewer = testViewer();
  const pictures: number[] = [];
  // Only `render` is replaced, so the real loop and its scheduling are tested.
  viewer.renderer = { render: () => pictures.push(performance.now()) } as unknown as WebGLRenderer;
  viewer.scene = new Scene();
  viewer.camera = new OrthographicCamera();
  // The loop returns without drawing unless the viewer is both visible and ready.
  viewer.visible = true;
  viewer.ready = true;
  return { viewer, pictures };
}

test("changes at the same moment share one frame, and nothing is drawn while the keyboard is still or hidden", () => {
  const { viewer, pictures } = shownViewer();
  viewer.setLightingState(STILL);
  viewer.setSelected([1]);
  viewer.setSelected([2]);
  vi.advanceTimersByTime(1000);
  expect(pictures).toHaveLength(1);

  // Neither call changes anything: the selection is equal, and the lighting is a new object with
  // the same values.
  viewer.setSelected([2]);
  viewer.setLightingState({ ...STILL });
  vi.advanceTimersByTime(1000);
  expect(pictures).toHaveLength(1);

  viewer.visible = false;
  viewer.setSelected([3]);
  vi.advanceTimersByTime(1000);
  expect(pictures).toHaveLength(1);
});

test("moving light is drawn thirty times a second, and at once if something else changes", () => {
  const { viewer, pictures } = shownViewer();
  viewer.setLightingState(BREATHING);
  vi.advanceTimersByTime(1000);
  // Pairs each time with the one before it. Times of 0, 48 and 96 give waits of 48 and 48.
  const waits = pictures.slice(1).map((time, place) => time - (pictures[place] ?? 0));
  // The loop waits 1000 / 30, about 33.3 ms, and then for the next display frame, which can add
  // some 16 ms.
  expect(Math.min(...waits)).toBeGreaterThanOrEqual(33);
  expect(Math.max(...waits)).toBeLessThanOrEqual(50);

  // Advances until the loop is in its pause between light frames. The selection must then cut the
  // pause short, since 16 ms is less than the pause.
  while (!viewer.frameTimer) vi.advanceTimersByTime(1);
  const { length } = pictures;
  viewer.setSelected([1]);
  vi.advanceTimersByTime(16);
  expect(pictures).toHaveLength(length + 1);

  stopFrames(viewer);
  vi.advanceTimersByTime(1000);
  expect(pictures).toHaveLength(length + 1);
});
