import { Box3, type Mesh, type Object3D } from "three";
import { clamp } from "./curves";
import { requestRender } from "./frames";
import { meshesOf } from "./originals";
import type { ViewerState } from "./viewer-state";

const VIEW_FIT_ZOOM = 0.66;
const SIDE_MARGIN = 1.04;
/** Space next to parts that hang over the case, as a share of its width. */
const STRAP_AIR = 0.01;
/** Parts that hang over the edge of the case. */
const FRAME_EXCLUDE_PATTERN = /strap|buckle/i;

/** A higher resolution costs more than it shows. */
const MAX_PIXEL_RATIO = 1.75;

const LABEL_REFERENCE_WIDTH = 720;
const LABEL_MIN_VISUAL_SCALE = 1;
const LABEL_MAX_VISUAL_SCALE = 1.65;

/** Aims the camera at the model. */
export function frameModel(viewer: ViewerState): void {
  const { model, camera, modelSize, viewTarget } = viewer;
  if (!model || !camera) return;
  const bounds = frameBounds(model);
  bounds.getCenter(viewTarget);
  bounds.getSize(modelSize);
  viewTarget.y += modelSize.y * 0.05;
  viewTarget.z += modelSize.z * 0.02;
  camera.position.set(
    viewTarget.x,
    viewTarget.y + Math.max(modelSize.z * 2.75, 0.26),
    viewTarget.z + Math.max(modelSize.z * 1.18, 0.14),
  );
  camera.lookAt(viewTarget);
}

function frameBounds(model: Object3D): Box3 {
  model.updateWorldMatrix(true, true);
  const bounds = new Box3();
  for (const mesh of meshesOf(model)) {
    if (mesh.visible && !isFrameExcluded(mesh)) bounds.union(meshBounds(mesh));
  }
  return bounds.isEmpty() ? bounds.setFromObject(model) : bounds;
}

function meshBounds({ geometry, matrixWorld }: Mesh): Box3 {
  if (!geometry.boundingBox) geometry.computeBoundingBox();
  return new Box3().copy(geometry.boundingBox as Box3).applyMatrix4(matrixWorld);
}

function isFrameExcluded(object: Object3D): boolean {
  if (FRAME_EXCLUDE_PATTERN.test(object.name)) return true;
  return object.parent !== null && isFrameExcluded(object.parent);
}

/** Fits the view to the host's size. */
export function resize(viewer: ViewerState): void {
  const { renderer, camera, canvasHost, modelSize, labelLayer } = viewer;
  if (!renderer || !camera) return;
  const width = Math.max(1, Math.floor(canvasHost.clientWidth));
  const height = Math.max(1, Math.floor(canvasHost.clientHeight));
  const aspect = width / height;

  const fit = Math.max(0.75, viewer.modelConfig?.render?.viewFitScale || 1);
  const depth = Math.max(0.13, modelSize.z * 1.42 + modelSize.y * 1.2);
  const { left, right } = sides(viewer);
  const viewHeight = Math.max(0.09, depth * VIEW_FIT_ZOOM * fit, (left + right) / Math.max(aspect, 0.1));
  const viewWidth = viewHeight * aspect;
  camera.top = viewHeight / 2;
  camera.bottom = -camera.top;
  camera.left = -Math.max(viewWidth / 2, left);
  camera.right = camera.left + viewWidth;
  camera.updateProjectionMatrix();

  const labelScale = clamp(width / LABEL_REFERENCE_WIDTH, LABEL_MIN_VISUAL_SCALE, LABEL_MAX_VISUAL_SCALE);
  // Browser zoom and another monitor change the pixel ratio.
  const pixelRatio = Math.min(
    globalThis.devicePixelRatio || 1,
    viewer.modelConfig?.render?.maxPixelRatio ?? MAX_PIXEL_RATIO,
  );
  if (renderer.getPixelRatio() !== pixelRatio) renderer.setPixelRatio(pixelRatio);
  labelLayer?.style.setProperty("--keyboard-3d-label-scale", String(labelScale));
  renderer.setSize(width, height, false);
  viewer.labelsNeedUpdate = true;
  requestRender(viewer);
}

/**
 * Returns the model's extent from the point that the camera aims at, with some space next to the case and the parts
 * that hang over it.
 */
function sides({ model, modelSize, viewTarget }: ViewerState) {
  const half = (modelSize.x / 2) * SIDE_MARGIN;
  if (!model) return { left: half, right: half };
  const { min, max } = new Box3().setFromObject(model);
  const air = modelSize.x * STRAP_AIR;
  return {
    left: Math.max(half, viewTarget.x - min.x + air),
    right: Math.max(half, max.x - viewTarget.x + air),
  };
}
