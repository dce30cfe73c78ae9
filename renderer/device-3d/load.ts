/*
 * Loads the model of a finish and shows it, so that only the latest request takes effect.
 * `loadModel` takes a new token, and `load` checks it after each wait before it touches the view.
 * The view's `loadingUrl`, `modelUrl` and `ready` tell `setSkin` whether the wanted file is
 * already shown or on its way.
 */
import { Box3, type Object3D, Vector3 } from "three";
import { compileScene, loadGltf } from "../keyboard-3d/model-loader";
import { type DeviceView, type ModelSource, setStatus } from "./device-view";
import { disposeObject } from "./dispose";
import { requestFrame } from "./frames";
import { cancelLoad, discardModel } from "./release";
import { setUp } from "./setup";
import { setView } from "./turn";

const MODEL_FILES: ModelSource = { loadGltf, compileScene };

/** Loads and shows the finish's model. Cancels any earlier load. */
export async function loadModel(view: DeviceView): Promise<void> {
  const file = view.kind.file(view.skin);
  if (!view.visible || view.suspended || !file) return;
  if (!setUp(view)) {
    showPicture(view);
    return;
  }
  // A higher token makes all earlier requests outdated.
  const token = ++view.loadToken;
  const isCurrent = () => view.loadToken === token;
  view.loadingUrl = file.url;
  view.ready = false;
  view.revealPending = false;
  view.elements.container.classList.remove("is-ready");
  setStatus(view, file.loadingText);
  try {
    // The model, finish and view often change together. Wait, so that only the last combination is loaded.
    await null;
    if (isCurrent()) await load(view, file.url, isCurrent);
  } catch (error) {
    if (!isCurrent()) return;
    console.error(error);
    setStatus(view, `3D model failed: ${error instanceof Error ? error.message : error}`);
  } finally {
    // An outdated request must not clear the `loadingUrl` of the one that replaced it.
    if (isCurrent()) {
      view.loadingUrl = "";
      view.revealPending = false;
    }
  }
}

/** Shows the finish as a picture instead of the model. */
function showPicture({ elements: { picture, canvasHost }, skin }: DeviceView): void {
  const address = picture?.(skin);
  if (!address) return;
  const image = new Image();
  image.src = address;
  image.alt = "";
  canvasHost.replaceChildren(image);
}

async function load(view: DeviceView, url: string, isCurrent: () => boolean): Promise<void> {
  const { kind } = view;
  const { loadGltf, compileScene } = view.elements.models ?? MODEL_FILES;
  const { scene: model } = await loadGltf(url);
  // The model was never added to the view, so it has to be freed here.
  if (!isCurrent()) return disposeObject(model);
  const { renderer, scene, camera, modelRoot } = view;
  if (!renderer || !scene || !camera || !modelRoot) return;

  discardModel(view);
  view.model = model;
  view.modelUrl = url;
  renderer.toneMappingExposure = kind.exposure();
  // Measured before it is added, because the box is in world coordinates and would include the
  // root's rotation.
  fitModel(model, kind.fitSize());
  modelRoot.add(model);
  kind.prepareModel(model, url);
  setView(view, view.view, { immediate: true });

  view.revealPending = true;
  await compileScene(renderer, scene, camera, () => isCurrent() && !view.contextLost);
  // Another request may have started during compilation, and then this model must not be announced
  // as ready.
  if (!isCurrent()) return;
  view.revealPending = false;
  view.ready = true;
  kind.modelShown();
  view.elements.container.classList.add("is-ready");
  setStatus(view, "");
  requestFrame(view);
}

/** Scales the model and centers it on the point that it turns around. */
function fitModel(model: Object3D, fitSize: number): void {
  const box = new Box3().setFromObject(model);
  const size = box.getSize(new Vector3());
  // The longest side becomes `fitSize`: with 0.2 and a `fitSize` of 0.3, the scale is 1.5. An
  // empty model has size 0 and would otherwise divide by zero.
  const scale = fitSize / (Math.max(size.x, size.y, size.z) || 1);
  model.scale.setScalar(scale);
  // The position isn't scaled itself, so the center is multiplied: a center at x = 0.04 needs a
  // position of -0.06.
  model.position.copy(box.getCenter(new Vector3())).multiplyScalar(-scale);
}

/** Changes the finish. The previous one is never shown under the new one's name. */
export function setSkin(view: DeviceView, skin: string): void {
  view.skin = skin;
  const url = view.kind.file(skin)?.url;
  if (view.visible && !view.suspended) {
    if (view.loadingUrl === url || (!view.loadingUrl && view.modelUrl === url && view.ready)) return;
    if (view.showPending) discardModel(view);
    void loadModel(view);
    return;
  }
  // A hidden or suspended view starts no load. It only drops what belongs to another file.
  if (view.loadingUrl && view.loadingUrl !== url) cancelLoad(view);
  if (view.modelUrl !== url) discardModel(view);
}
