import {
  type Box3,
  BufferGeometry,
  DoubleSide,
  Float32BufferAttribute,
  Mesh,
  MeshBasicMaterial,
} from "three";
import { SELECTED } from "./highlight";
import type { ViewerState } from "./viewer-state";

/** Sizes as shares of a keycap's depth */
const WIDTH = 0.07;
const GAP = 0.03;

/** Draws a frame around each of these keycaps, and removes all previous ones. */
export function outlineKeycaps(viewer: ViewerState, keycaps: readonly Box3[]): void {
  const { scene, selectionOutline: former } = viewer;
  former?.removeFromParent();
  former?.geometry.dispose();
  former?.material.dispose();
  viewer.selectionOutline = null;
  if (!scene || keycaps.length === 0) return;
  const geometry = new BufferGeometry();
  geometry.setAttribute("position", new Float32BufferAttribute(keycaps.flatMap(frame), 3));
  const material = new MeshBasicMaterial({
    color: SELECTED,
    side: DoubleSide,
    depthTest: false,
    toneMapped: false,
  });
  viewer.selectionOutline = new Mesh(geometry, material);
  viewer.selectionOutline.renderOrder = 11;
  scene.add(viewer.selectionOutline);
}

/** Returns four bars on top of the keycap, each made of two triangles. */
function frame({ min, max }: Box3): number[] {
  const depth = max.z - min.z;
  const inner = { left: min.x, right: max.x, back: min.z, front: max.z };
  const grown = (by: number) => ({
    left: inner.left - by,
    right: inner.right + by,
    back: inner.back - by,
    front: inner.front + by,
  });
  const [near, far] = [grown(-GAP * depth), grown((WIDTH - GAP) * depth)];
  const bar = (left: number, right: number, back: number, front: number) =>
    [
      [left, back],
      [right, back],
      [right, front],
      [left, back],
      [right, front],
      [left, front],
    ].flatMap(([x = 0, z = 0]) => [x, max.y, z]);
  return [
    ...bar(far.left, far.right, far.back, near.back),
    ...bar(far.left, far.right, near.front, far.front),
    ...bar(far.left, near.left, near.back, near.front),
    ...bar(near.right, far.right, near.back, near.front),
  ];
}
