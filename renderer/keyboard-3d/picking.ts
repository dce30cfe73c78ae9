/*
 * Translates between the window and the keys in both directions. A pointer position becomes a ray
 * that finds a keycap, and a key's box in the scene becomes a rectangle in window pixels. The
 * selection gesture uses both: the ray for the key under the pointer, and the rectangles for
 * drags. Both depend on the current camera and element size, so nothing is cached here.
 */
import { Box3, type Mesh, type Object3D, Vector3 } from "three";
import type { KeyScreenBounds } from "../core/state/view";
import { createKeySelectionGesture, type KeySelectionGesture } from "../ui/key-drag";
import { requestRender } from "./frames";
import { registerKeyPress } from "./lighting";
import type { ViewerState } from "./viewer-state";

/** Returns the keycap under the pointer. */
export function pickKey(viewer: ViewerState, { clientX, clientY }: MouseEvent): Object3D | null {
  const { renderer, camera, raycaster, pointer } = viewer;
  const area = renderer?.domElement.getBoundingClientRect();
  // An element without width or height would lead to a division by zero below.
  if (!camera || !area?.width || !area.height) return null;
  // Maps the pointer to the range from -1 to 1, with y pointing up. With a left edge of 100 and a
  // width of 800, a clientX of 300 gives 200 / 800 * 2 - 1 = -0.5.
  pointer.set(((clientX - area.left) / area.width) * 2 - 1, 1 - ((clientY - area.top) / area.height) * 2);
  raycaster.setFromCamera(pointer, camera);
  // Hits are sorted by distance, so the first is the nearest. Children aren't searched, so a mesh
  // must itself be in the list to be found.
  const [hit] = raycaster.intersectObjects<Mesh>(viewer.interactiveMeshes, false);
  return (hit?.object.userData.keyRoot as Object3D | undefined) ?? null;
}

/** Returns the keys' places in the window. `padding` moves the edges outward, but not the center. */
export function getKeyScreenBounds(
  viewer: ViewerState,
  indices: Iterable<number>,
  { padding = 12 } = {},
): Map<number, KeyScreenBounds> {
  const found = new Map<number, KeyScreenBounds>();
  const host = viewer.canvasHost.getBoundingClientRect();
  if (!viewer.camera || !host.width || !host.height) return found;
  // The set drops repeated indices, so no key is measured twice.
  for (const index of new Set(indices)) {
    const record = viewer.keyRecords.get(index);
    const corners = record ? screenCorners(viewer, record.root, host) : [];
    // Keys without a record or without a corner in view are left out of the result, so callers
    // must expect missing entries.
    if (!corners.length) continue;
    const xs = corners.map(({ x }) => x);
    const ys = corners.map(({ y }) => y);
    const [left, right] = [Math.min(...xs), Math.max(...xs)];
    const [top, bottom] = [Math.min(...ys), Math.max(...ys)];
    found.set(index, {
      left: left - padding,
      right: right + padding,
      top: top - padding,
      bottom: bottom + padding,
      centerX: (left + right) / 2,
      centerY: (top + bottom) / 2,
    });
  }
  return found;
}

/**
 * Projects the eight corners of the key's bounding box and drops those outside the camera's near
 * and far limits. This is the reverse of the mapping in `pickKey`: with the same left edge and
 * width, an x of -0.5 becomes 100 + 0.25 * 800 = 300.
 */
function screenCorners({ camera }: ViewerState, root: Object3D, host: DOMRect): { x: number; y: number }[] {
  const box = new Box3().setFromObject(root);
  if (!camera || box.isEmpty()) return [];
  const { min, max } = box;
  return [min.x, max.x]
    .flatMap((x) => [min.y, max.y].flatMap((y) => [min.z, max.z].map((z) => new Vector3(x, y, z))))
    .map((corner) => corner.project(camera))
    .filter(({ z }) => z >= -1 && z <= 1)
    .map(({ x, y }) => ({
      x: host.left + (x * 0.5 + 0.5) * host.width,
      y: host.top + (-y * 0.5 + 0.5) * host.height,
    }));
}

/** Creates the gesture for clicks and drags over the keys. The page decides what they select. */
export function createSelectionGesture(viewer: ViewerState, canvas: HTMLCanvasElement): KeySelectionGesture {
  const { options, container } = viewer;
  return createKeySelectionGesture({
    surface: canvas,
    overlayHost: container,
    keyIndexFromEvent: (event) => pickKey(viewer, event)?.userData.layoutKey.index,
    // Without padding, the rectangles of neighboring keys aren't widened into each other.
    getKeyBounds: () => getKeyScreenBounds(viewer, viewer.keyRecords.keys(), { padding: 0 }),
    getSelected: () => viewer.selected,
    isAdditiveSelection: options.isAdditiveSelection,
    onSelectionPreview: (indices, details) =>
      options.onSelectionChange(indices, { ...details, preview: true }),
    onSelectionCommit: options.onSelectionChange,
    onKeyClick(index, event) {
      const record = viewer.keyRecords.get(index);
      if (record) {
        // Lighting effects react to a click like to a keystroke, even if the selection doesn't change.
        registerKeyPress(viewer, record);
        // Needed because a click that leaves the selection unchanged requests no frame through
        // `setSelected`.
        requestRender(viewer);
      }
      options.onSelectKey(index, event);
    },
    onEmptyClick: options.onClearSelection,
  });
}
