import { Box3, type Object3D, Raycaster, Vector3 } from "three";
import { type MouseControl, type MouseViewerConfig, UP } from "../../devices/mouse/viewer-config";
import type { PlacedMesh } from "./lit-parts";

/** The position of a control's dot, and the direction that it faces. */
export interface Anchor {
  readonly point: Vector3;
  readonly normal: Vector3;
}

type Anchors = ReadonlyMap<string, Anchor>;

/** Height above the surface from which a configured point is dropped, in meters. */
const DROP_HEIGHT = 0.08;

/** Results for each model file, because dropping the points tests all its triangles. */
const known = new WeakMap<MouseViewerConfig, Map<string, Anchors>>();

export function anchorsOf(
  root: Object3D,
  config: MouseViewerConfig,
  url: string,
  meshes: readonly PlacedMesh[],
  wholes: ReadonlyMap<Object3D, string>,
): Anchors {
  const byFile = known.get(config) ?? new Map<string, Anchors>();
  known.set(config, byFile);
  let anchors = byFile.get(url);
  if (!anchors) {
    anchors = new Map(
      Object.entries(config.controls).flatMap(([id, control]) => {
        const boxes = meshes.filter(({ mesh }) => wholes.get(mesh) === id).map(({ box }) => box);
        const normal = new Vector3(...(control.normal ?? UP)).normalize();
        const point = configuredPoint(root, control, normal) ?? middleOfSide(boxes, normal);
        return point ? [[id, { point, normal }] as const] : [];
      }),
    );
    byFile.set(url, anchors);
  }
  return anchors;
}

function configuredPoint(
  root: Object3D,
  { anchor, projectAnchor }: MouseControl,
  normal: Vector3,
): Vector3 | null {
  if (!anchor) return null;
  const point = new Vector3(...anchor);
  if (projectAnchor === false) return point;
  const from = point.clone().addScaledVector(normal, DROP_HEIGHT).applyMatrix4(root.matrixWorld);
  const towards = normal.clone().negate().transformDirection(root.matrixWorld);
  const [hit] = new Raycaster(from, towards).intersectObject(root);
  return hit ? root.worldToLocal(hit.point.clone()) : point;
}

/** Returns the middle of the boxes' side that the normal points to. */
function middleOfSide(boxes: readonly Box3[], normal: Vector3): Vector3 | null {
  if (!boxes.length) return null;
  const whole = new Box3();
  for (const box of boxes) whole.union(box);
  const half = whole.getSize(new Vector3()).divideScalar(2);
  return whole.getCenter(new Vector3()).add(half.multiply(normal));
}
