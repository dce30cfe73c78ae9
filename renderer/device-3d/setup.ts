import { Group, PerspectiveCamera, Scene, Vector2 } from "three";
import { createRenderer } from "../keyboard-3d/renderer";
import { WEBGL_UNAVAILABLE_MESSAGE } from "../keyboard-3d/status";
import { type DeviceView, setStatus } from "./device-view";
import { cancelFrame, requestFrame } from "./frames";
import { bindPointer } from "./pointer";
import { release } from "./release";

const MAX_PIXEL_RATIO = 1.75;

/**
 * Creates the renderer and everything that depends on it, unless it exists. Returns false if this computer can't draw
 * 3D.
 */
export function setUp(view: DeviceView): boolean {
  if (view.renderer) return true;
  if (view.unavailable) return false;
  const { kind, elements } = view;
  const renderer = createRenderer("high-performance");
  if (!renderer) {
    view.unavailable = true;
    elements.container.classList.add("is-webgl-unavailable");
    setStatus(view, WEBGL_UNAVAILABLE_MESSAGE);
    return false;
  }
  const canvas = renderer.domElement;
  canvas.style.cursor = "grab";
  kind.prepareCanvas(canvas);
  elements.canvasHost.replaceChildren(canvas);

  view.renderer = renderer;
  view.contextLost = false;
  view.modelRoot = new Group();
  view.scene = new Scene().add(...kind.lights(), view.modelRoot);
  view.camera = new PerspectiveCamera(kind.fieldOfView, 1, 0.01, 20);

  view.canvasEvents = new AbortController();
  const { signal } = view.canvasEvents;
  bindPointer(view, canvas, signal);
  canvas.addEventListener("webglcontextlost", () => loseContext(view), { signal });
  canvas.addEventListener("webglcontextrestored", () => restoreContext(view), { signal });
  view.sizeObserver = new ResizeObserver(() => resize(view));
  view.sizeObserver.observe(elements.container);
  resize(view);
  return true;
}

/** Handles the loss of the graphics card's context. The renderer restores its contents when it is back. */
function loseContext(view: DeviceView): void {
  view.contextLost = true;
  cancelFrame(view);
  if (!view.visible) release(view);
}

function restoreContext(view: DeviceView): void {
  view.contextLost = false;
  requestFrame(view);
}

/** Fits the view to its element. A hidden view has no size and keeps its last one. */
export function resize(view: DeviceView): void {
  const { renderer, camera, elements } = view;
  const { clientWidth: width, clientHeight: height } = elements.canvasHost;
  if (!renderer || !camera || !width || !height) return;
  // A higher resolution costs more than it shows.
  const pixelRatio = Math.min(devicePixelRatio || 1, MAX_PIXEL_RATIO);
  if (renderer.getPixelRatio() !== pixelRatio) renderer.setPixelRatio(pixelRatio);
  const size = renderer.getSize(new Vector2());
  if (size.x !== width || size.y !== height) {
    camera.aspect = width / height;
    camera.zoom = Math.min(1, camera.aspect / view.kind.leastAspect);
    camera.updateProjectionMatrix();
    renderer.setSize(width, height, false);
    // A new size empties the canvas. Draw at once, so that it doesn't flicker.
    if (view.scene && view.ready && !view.showPending) renderer.render(view.scene, camera);
  }
  requestFrame(view);
}
