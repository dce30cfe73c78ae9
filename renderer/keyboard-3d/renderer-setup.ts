/*
 * Creates the parts of the viewer that outlive a single model: renderer, textures, legend layer,
 * lights, camera and input. They are stored on the viewer, and a later call finds the renderer
 * there and does nothing. The lights start with neutral intensities, and the render profile of a
 * model sets the real ones afterwards. A lost drawing context is handled by hiding the keyboard
 * until the context returns.
 */
import {
  DirectionalLight,
  HemisphereLight,
  OrthographicCamera,
  PlaneGeometry,
  RectAreaLight,
  Scene,
  type WebGLRenderer,
} from "three";
import { RectAreaLightUniformsLib } from "three/addons/lights/RectAreaLightUniformsLib.js";
import { requestRender } from "./frames";
import { resize } from "./framing";
import { syncLegendLayerVisibility } from "./legends";
import type { KeyboardModelConfig } from "./models/model-config";
import { OV75_CONFIG } from "./models/ov75";
import { createSelectionGesture } from "./picking";
import { createRenderer } from "./renderer";
import { setRenderReady, setStatus, WEBGL_UNAVAILABLE_MESSAGE } from "./status";
import { createGlowTexture, createUnderglowTexture } from "./textures";
import type { SceneLights, ViewerState } from "./viewer-state";

/**
 * Used for the values that a model doesn't set itself.
 */
const DEFAULT_RENDER_PROFILE = {
  toneMappingExposure: 1.02,
  hemisphereIntensity: 1.2,
  softboxIntensity: 4.4,
  frontFillIntensity: 1.15,
  keyLightIntensity: 1.05,
  rimLightIntensity: 0.68,
};

/**
 * Creates the renderer and everything that depends on it, unless it exists. Returns false if this computer can't draw
 * 3D.
 */
export function setupRenderer(viewer: ViewerState): boolean {
  if (viewer.renderer) return true;
  if (viewer.webglUnavailable) return false;
  const renderer = createRenderer("default");
  if (!renderer) {
    // Remembers the failure, so that later calls return at once and the page is told only once.
    viewer.webglUnavailable = true;
    setStatus(viewer, WEBGL_UNAVAILABLE_MESSAGE);
    viewer.options.onUnavailable();
    return false;
  }
  const canvas = renderer.domElement;
  // The listeners hold on to this renderer, so that `showContext` can tell its events from those
  // of a newer one.
  canvas.addEventListener("webglcontextlost", () => showContext(viewer, renderer, false));
  canvas.addEventListener("webglcontextrestored", () => showContext(viewer, renderer, true));

  viewer.renderer = renderer;
  viewer.glowTexture = createGlowTexture();
  viewer.underglowTexture = createUnderglowTexture();
  viewer.underglowSquare = new PlaneGeometry(1, 1);

  viewer.labelLayer = document.createElement("div");
  viewer.labelLayer.className = "keyboard-3d-labels";
  syncLegendLayerVisibility(viewer);
  viewer.container.append(viewer.labelLayer);

  viewer.sceneLights = createLights();
  // Adds whatever `createLights` returns, so a new light there needs no change here.
  viewer.scene = new Scene().add(...Object.values(viewer.sceneLights));
  viewer.camera = new OrthographicCamera(-1, 1, 1, -1, 0.001, 5);
  viewer.canvasHost.replaceChildren(canvas);
  viewer.selectionGesture = createSelectionGesture(viewer, canvas);
  viewer.resizeObserver = new ResizeObserver(() => resize(viewer));
  // An observer also reports when it starts to observe, so the first size arrives this way without
  // a separate call to `resize`.
  viewer.resizeObserver.observe(viewer.canvasHost);
  return true;
}

/**
 * Handles a lost or restored drawing context. Until the graphics card is back, the keyboard and its legends are hidden.
 */
function showContext(viewer: ViewerState, renderer: WebGLRenderer, isBack: boolean): void {
  // Ignores events from a renderer that has been replaced or released. While a model is still
  // loading, the status and visibility are left to the loading code.
  if (viewer.renderer !== renderer || !viewer.ready) return;
  setRenderReady(viewer, isBack);
  setStatus(viewer, isBack ? "" : `Loading ${viewer.modelConfig?.label} 3D model`);
  // The canvas is empty after a restored context, and a still keyboard would otherwise request no
  // frame.
  requestRender(viewer);
}

function createLights(): SceneLights {
  RectAreaLightUniformsLib.init(); // without its tables, the area light has no effect
  const softbox = new RectAreaLight(0xffffff, 1, 0.46, 0.24);
  softbox.position.set(0.01, 0.38, 0.06);
  // The light must be in position first, because the direction is calculated from where it stands.
  softbox.lookAt(0.02, 0, 0.02);
  return {
    hemisphere: new HemisphereLight(0xffffff, 0x08090b),
    softbox,
    frontFill: directionalLight(0.05, 0.22, 0.26),
    keyLight: directionalLight(0.22, 0.34, 0.22),
    rimLight: directionalLight(-0.3, 0.16, -0.16),
  };
}

/** Returns a light that shines from a point towards the middle of the keyboard. */
function directionalLight(x: number, y: number, z: number): DirectionalLight {
  // A directional light aims at the origin by default, so only the direction of the position
  // matters, not its distance.
  const light = new DirectionalLight();
  light.position.set(x, y, z);
  return light;
}

/** Sets the exposure and lights for a model. */
export function applyRenderProfile(viewer: ViewerState, config: KeyboardModelConfig = OV75_CONFIG): void {
  const { renderer, sceneLights } = viewer;
  // Has no effect before the renderer is set up, so it must be called after `setupRenderer`.
  if (!renderer || !sceneLights) return;
  // The model's values win one by one. The VO61 Pro replaces the exposure of 1.02 with 1.12, and a
  // model that leaves it out keeps 1.02.
  const profile = { ...DEFAULT_RENDER_PROFILE, ...config.render };
  renderer.toneMappingExposure = profile.toneMappingExposure;
  sceneLights.hemisphere.intensity = profile.hemisphereIntensity;
  sceneLights.softbox.intensity = profile.softboxIntensity;
  sceneLights.frontFill.intensity = profile.frontFillIntensity;
  sceneLights.keyLight.intensity = profile.keyLightIntensity;
  sceneLights.rimLight.intensity = profile.rimLightIntensity;
}
