/*
 * Loses and restores a real WebGL context, and follows the class on the container that shows
 * whether the legends are visible.
 */
import { expect, test, vi } from "vitest";
import { releaseResources } from "./load";
import { setupRenderer } from "./renderer-setup";
import { setRenderReady } from "./status";
import { testViewer } from "./test/viewer";

test("when the graphics card resets, the legends are hidden until the keyboard is drawn again", async () => {
  const container = document.createElement("div");
  const viewer = testViewer(container);
  expect(setupRenderer(viewer)).toBe(true);
  // Context events are ignored while the viewer isn't ready.
  viewer.ready = true;
  setRenderReady(viewer, true);
  const isShown = () => container.classList.contains("is-render-ready");

  const card = viewer.renderer?.getContext().getExtension("WEBGL_lose_context");
  card?.loseContext();
  // The browser reports the loss in a later event, so the test has to wait.
  await vi.waitFor(() => expect(isShown()).toBe(false));
  card?.restoreContext();
  await vi.waitFor(() => expect(isShown()).toBe(true));
  releaseResources(viewer);
});
