/*
 * Tests the mouse viewer on a page, with pointer and keyboard input, changes of finish and failing
 * loads. `openViewer` builds a viewer on a small stage and records its callbacks as lines of text,
 * and `readyViewer` also waits until the model is shown. Model files are replaced by `loadGltf`,
 * whose calls show what was requested, and fake timers let the tests skip the waits.
 */
import type { GLTF } from "three/addons/loaders/GLTFLoader.js";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { ModelSource } from "./device-view";
import { MouseModelViewer, type MouseViewerOptions } from "./mouse-viewer";
import { MOUSE_CONFIG, mouseModel } from "./test/mouse-model";
import { openStage } from "./test/stage";

/** Replaces the loading of model files. */
const loadGltf = vi.fn<ModelSource["loadGltf"]>();
const models: ModelSource = { loadGltf, compileScene: async () => true };

beforeEach(() => {
  vi.useFakeTimers();
  // Makes a new model for each call, because the viewer scales the model it gets and frees it
  // later.
  loadGltf.mockImplementation(async () => ({ scene: mouseModel() }) as unknown as GLTF);
});
afterEach(() => {
  vi.useRealTimers();
  // Also forgets the recorded calls, so that `fetched` starts empty in the next test.
  loadGltf.mockReset();
});

const fetched = () => loadGltf.mock.calls.map(([url]) => url);

/** Opens a viewer on the page, and records its events. */
function openViewer(options: Partial<MouseViewerOptions> = {}) {
  const stage = openStage(200, 150);
  const hotspotLayer = document.createElement("div");
  stage.container.append(hotspotLayer);
  const events: string[] = [];
  const viewer = new MouseModelViewer({
    ...stage,
    hotspotLayer,
    models,
    config: MOUSE_CONFIG,
    onControlActivate: (control, { source }) => events.push(`${control} on the ${source}`),
    onControlHover: (control) => events.push(`over ${control}`),
    onEmptyClick: () => events.push("nothing"),
    ...options,
  });
  // Runs after a failed test too, so no viewer is left on the page.
  onTestFinished(() => viewer.destroy());
  return {
    ...stage,
    viewer,
    events,
    /** The buttons that can be reached with the keyboard. */
    reachable: () =>
      [...hotspotLayer.querySelectorAll("button")]
        .filter(({ tabIndex }) => tabIndex === 0)
        .map(({ ariaLabel }) => ariaLabel),
  };
}

async function readyViewer() {
  const open = openViewer();
  open.viewer.setVisible(true);
  // The async variant also lets promises settle between timers, which the load needs to get to its
  // end.
  await vi.advanceTimersByTimeAsync(100);
  expect([open.isReady(), open.status.textContent]).toEqual([true, ""]);
  return open;
}

test("the user can point at and click buttons on the model, and a drag only turns it", async () => {
  const { viewer, events, tooltip, point, click } = await readyViewer();
  const left = viewer.controlClientPoint("left") ?? { x: 0, y: 0 };
  const wheel = viewer.controlClientPoint("wheel") ?? { x: 0, y: 0 };

  point("pointermove", left.x, left.y);
  expect([events, tooltip.textContent, tooltip.hidden]).toEqual([["over left"], "Left click", false]);
  // Drops the hover line, so that the next check sees only what the clicks cause.
  events.length = 0;

  click(left.x, left.y);
  click(wheel.x, wheel.y);
  click(wheel.x, wheel.y, 3);
  // Click the shell's right side, and then next to the mouse.
  click(200 - left.x, left.y);
  click(5, 5);
  // Moving from one control to another adds "over" lines, which are left out here.
  expect(events.filter((line) => !line.startsWith("over"))).toEqual([
    "left on the model",
    "wheel on the model",
    "wheel on the model",
    "nothing",
    "nothing",
  ]);

  events.length = 0;
  // A movement of 3 still counted as a click above, but one of 60 is a drag and activates nothing.
  click(wheel.x, wheel.y, 60);
  expect(events.filter((line) => !line.startsWith("over"))).toEqual([]);
  // Longer than the viewer's `returnMs` of 1600, so the model is back in its view and the wheel is
  // at its first place.
  await vi.advanceTimersByTimeAsync(2000);
  expect(viewer.controlClientPoint("wheel")).toEqual(wheel);
});

test("the keyboard reaches the buttons that the view shows", async () => {
  const { viewer, events, container, reachable } = await readyViewer();
  expect(reachable()).toEqual(["Left click", "Scroll wheel"]);
  expect(viewer.setView("nowhere")).toBe(false);
  viewer.setView(viewer.viewForControl("forward"));
  await vi.advanceTimersByTimeAsync(2000);
  expect(reachable()).toContain("Forward");
  container.querySelector<HTMLElement>("[data-mouse-hotspot=forward]")?.click();
  // The source is the dot, not the model, although both report through the same callback.
  expect(events).toEqual(["forward on the hotspot"]);
});

test("only the last chosen finish is loaded, and none for a hidden view", async () => {
  const { viewer, isReady } = openViewer();
  viewer.setSkin("white");
  await vi.advanceTimersByTimeAsync(100);
  expect(fetched()).toEqual([]);
  viewer.setVisible(true);
  // Nothing is awaited between these calls, so the earlier requests are outdated before they reach
  // the loader. "black.glb" is never fetched.
  viewer.setSkin("black");
  viewer.setSkin("white");
  await vi.advanceTimersByTimeAsync(100);
  expect([fetched(), isReady()]).toEqual([["white.glb"], true]);

  // When hidden briefly, the model stays in memory. After five minutes, it has to be loaded again.
  viewer.setVisible(false);
  await vi.advanceTimersByTimeAsync(299_000);
  viewer.setVisible(true);
  // No time passes after showing, so the model must be ready at once and without a second fetch.
  expect([fetched().length, isReady()]).toEqual([1, true]);
  viewer.setVisible(false);
  await vi.advanceTimersByTimeAsync(300_000);
  expect(isReady()).toBe(false);
  viewer.setVisible(true);
  await vi.advanceTimersByTimeAsync(100);
  expect([fetched().length, isReady()]).toEqual([2, true]);
});

test("a model that loads late doesn't replace one that was chosen since", async () => {
  const { viewer, status, isReady } = openViewer();
  // Replaced when the loader is called. Calling it then lets the first load go on.
  let arrive = () => {};
  loadGltf.mockImplementationOnce(async () => {
    await new Promise<void>((resolve) => {
      arrive = resolve;
    });
    // The outdated load fails, and its error must not reach the status of the newer one.
    throw new Error("gone");
  });
  viewer.setVisible(true);
  await vi.advanceTimersByTimeAsync(100);
  expect(status.textContent).toBe("Loading TEST MOUSE Black");
  viewer.setSkin("white");
  await vi.advanceTimersByTimeAsync(100);
  arrive();
  await vi.advanceTimersByTimeAsync(100);
  expect([isReady(), status.textContent]).toEqual([true, ""]);
});

test("a model that can't be loaded is reported, and loaded again later", async () => {
  const { viewer, status, isReady } = openViewer();
  // Silences the one error that this test expects.
  vi.spyOn(console, "error").mockReturnValueOnce();
  loadGltf.mockRejectedValueOnce(new Error("no network"));
  viewer.setVisible(true);
  await vi.advanceTimersByTimeAsync(100);
  expect(status.textContent).toBe("3D model failed: no network");
  // The finish is the same, but it is loaded again because the failed load left nothing ready.
  viewer.setSkin("black");
  await vi.advanceTimersByTimeAsync(100);
  expect(isReady()).toBe(true);
});
