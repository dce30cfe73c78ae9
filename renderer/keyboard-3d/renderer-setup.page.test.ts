import { expect, test, vi } from "vitest";
import { releaseResources } from "./load";
import { setupRenderer } from "./renderer-setup";
import { setRenderReady } from "./status";
import { testViewer } from "./test/viewer";

test("legends leave with the picture when the graphics card resets, and come back with it", async () => {
  const container = document.createElement("div");
  const viewer = testViewer(container);
  expect(setupRenderer(viewer)).toBe(true);
  viewer.ready = true;
  setRenderReady(viewer, true);
  const isShown = () => container.classList.contains("is-render-ready");

  const card = viewer.renderer?.getContext().getExtension("WEBGL_lose_context");
  card?.loseContext();
  await vi.waitFor(() => expect(isShown()).toBe(false));
  card?.restoreContext();
  await vi.waitFor(() => expect(isShown()).toBe(true));
  releaseResources(viewer);
});
