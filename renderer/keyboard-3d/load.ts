/*
 * Loads a layout's model into the viewer, swaps it for another one and frees it again. `init`
 * reuses a matching model or load, and otherwise resets the viewer and starts `load`. Each load
 * holds the value of `modelLoadToken` at its start, and a reset raises that number, so an outdated
 * load notices after its next wait that it must stop. `resetModel` keeps the renderer for the next
 * model, while `releaseResources` gives that up too.
 */
import { disposeAccentLight, prepareAccentLight } from "./accent-lens";
import { applySkin } from "./finishes";
import { requestRender, stopFrames } from "./frames";
import { frameModel, resize } from "./framing";
import { disposeInteriorLiner, prepareInteriorLiner } from "./interior-liner";
import { scheduleIntroActivation } from "./intro";
import { mapKeycaps } from "./keycaps";
import { compileScene, loadGltf } from "./model-loader";
import type { KeyboardModelConfig } from "./models/model-config";
import { modelConfigForLayout, modelConfigForSkin, normalizeSkinId } from "./models/model-configs";
import { disposeKeyRecords } from "./records";
import { disposeRefraction, prepareRefractionMaterials } from "./refraction";
import { draw, placeMovedLabels } from "./render-loop";
import { applyRenderProfile, setupRenderer } from "./renderer-setup";
import { disposeModelTree, optimizeScene } from "./scene-preparation";
import { disposeSkinTextures } from "./skin-textures";
import {
  LAYOUT_UNAVAILABLE_MESSAGE,
  setIntroPresentationActive,
  setRenderReady,
  setStatus,
  WEBGL_UNAVAILABLE_MESSAGE,
} from "./status";
import type { ViewerState } from "./viewer-state";

const INTRO_DELAY_MS = 120;

/** Shows the layout's model in its finish. Returns null if there is none, or if another one was requested since. */
export function init(viewer: ViewerState): Promise<ViewerState | null> {
  const layoutConfig = modelConfigForLayout(viewer.layout);
  if (viewer.webglUnavailable || !layoutConfig) {
    setStatus(viewer, viewer.webglUnavailable ? WEBGL_UNAVAILABLE_MESSAGE : LAYOUT_UNAVAILABLE_MESSAGE);
    return Promise.resolve(null);
  }
  viewer.skin = normalizeSkinId(viewer.skin, layoutConfig);
  const config = modelConfigForSkin(layoutConfig, viewer.skin);
  const { modelConfig } = viewer;
  // A finish that uses the same model doesn't need a new load. If one is still running, its caller
  // shares the promise, and the loop at the end of `load` picks up the new finish.
  if (modelConfig?.layoutName === config.layoutName && modelConfig.modelUrl === config.modelUrl) {
    if (viewer.ready) return Promise.resolve(viewer);
    if (viewer.loadingPromise) return viewer.loadingPromise;
  }
  if (viewer.model || viewer.loadingPromise) resetModel(viewer);

  const token = ++viewer.modelLoadToken;
  const isCurrent = () => viewer.modelLoadToken === token;
  viewer.modelConfig = config;
  viewer.loadingPromise = load(viewer, config, isCurrent)
    .catch((error: unknown) => {
      // An outdated load fails silently, because its error must not remove the newer model or
      // replace its status.
      if (isCurrent()) {
        console.error(error);
        resetModel(viewer);
        setStatus(viewer, `3D view failed: ${error instanceof Error ? error.message : error}`);
      }
      return null;
    })
    .finally(() => {
      // After a failure the reset has already cleared the promise and raised the token. An
      // outdated load must not clear the promise of its successor.
      if (isCurrent()) viewer.loadingPromise = null;
    });
  return viewer.loadingPromise;
}

/** Loads the model. Every reset cancels a running load, which then ignores its results. */
async function load(
  viewer: ViewerState,
  config: KeyboardModelConfig,
  isCurrent: () => boolean,
): Promise<ViewerState | null> {
  setRenderReady(viewer, false);
  setStatus(viewer, `Loading ${config.label} 3D model`);
  if (!setupRenderer(viewer)) return null;
  const { renderer, scene, camera } = viewer;
  if (!renderer || !scene || !camera) return null;
  applyRenderProfile(viewer, config);

  const { scene: model } = await loadGltf(config.modelUrl ?? "", { dracoWorkers: 2 });
  // The model isn't stored on the viewer yet, so a reset during the download couldn't free it.
  // From the next lines on, `resetModel` does that, and the later checks only need to return.
  if (!isCurrent()) {
    disposeModelTree(model);
    return null;
  }
  model.name = config.modelName ?? model.name;
  viewer.model = model;
  scene.add(model);
  optimizeScene(viewer, model);
  prepareInteriorLiner(viewer);
  prepareRefractionMaterials(viewer);
  prepareAccentLight(viewer);
  frameModel(viewer);
  mapKeycaps(viewer);

  let finish: string;
  do {
    // Remembered before the waiting starts. If the skin changes from A to B while A is applied,
    // the comparison at the end fails and the loop runs once more for B.
    finish = viewer.skin;
    await applySkin(viewer);
    if (!isCurrent()) return null;
    // Shaders are compiled before the first drawing, and the wait ends early if this load is
    // replaced.
    await compileScene(renderer, scene, camera, isCurrent);
    if (!isCurrent()) return null;
    resize(viewer);
    placeMovedLabels(viewer);
    draw(viewer);
    // The surface is opaque until the screen has shown two complete frames.
    for (let picture = 0; picture < 2; picture++) {
      await new Promise(requestAnimationFrame);
      if (!isCurrent()) return null;
      draw(viewer);
    }
    // The user may have chosen another finish during the load.
  } while (finish !== viewer.skin);

  viewer.ready = true;
  setRenderReady(viewer, true);
  scheduleIntroActivation(viewer, { delay: INTRO_DELAY_MS });
  requestRender(viewer);
  return viewer;
}

/** Removes the model. The drawing surface and the page's settings are kept. */
export function resetModel(viewer: ViewerState): void {
  // Raising the token comes first and makes `isCurrent` false for a load that is still running.
  viewer.modelLoadToken++;
  viewer.skinApplyToken++;
  viewer.loadingPromise = null;
  viewer.ready = false;
  setRenderReady(viewer, false);
  stopFrames(viewer);
  viewer.introPending = false;
  viewer.introReplayPending = false;
  viewer.introActive = false;
  viewer.hasPlayedIntro = false;
  setIntroPresentationActive(viewer, false);

  disposeKeyRecords(viewer);
  viewer.rgbEvents = [];
  viewer.recentPressTimes = [];
  viewer.rgbClipBounds = null;
  disposeAccentLight(viewer);
  disposeInteriorLiner(viewer);

  if (viewer.model) {
    viewer.model.removeFromParent();
    disposeModelTree(viewer.model);
    viewer.model = null;
  }
  disposeRefraction(viewer);
  // Without a configuration, the next `init` can't mistake the viewer for one that already holds
  // this model.
  viewer.modelConfig = null;
}

/** Frees all graphics memory. The next `init` starts from scratch. */
export function releaseResources(viewer: ViewerState): void {
  // The model goes first, while the scene and renderer it belongs to still exist.
  resetModel(viewer);
  viewer.resizeObserver?.disconnect();
  viewer.selectionGesture?.destroy();
  disposeSkinTextures(viewer);
  viewer.glowTexture?.dispose();
  viewer.underglowTexture?.dispose();
  viewer.underglowSquare?.dispose();
  viewer.labelLayer?.remove();
  viewer.scene?.clear();
  viewer.renderer?.renderLists.dispose();
  viewer.renderer?.dispose();
  // Disposing of a renderer doesn't give back its WebGL context at once, and browsers allow only a
  // limited number of them. Without a renderer, both optional calls do nothing.
  if (!viewer.renderer?.getContext().isContextLost()) viewer.renderer?.forceContextLoss();
  viewer.canvasHost.replaceChildren();
  // The disposed objects must not be used again, so their fields are emptied. `satisfies` lets the
  // compiler check the names and null values.
  Object.assign(viewer, {
    renderer: null,
    scene: null,
    camera: null,
    sceneLights: null,
    glowTexture: null,
    underglowTexture: null,
    underglowSquare: null,
    labelLayer: null,
    resizeObserver: null,
    selectionGesture: null,
  } satisfies Partial<ViewerState>);
}
