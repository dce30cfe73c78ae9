import { Box3, Matrix4, type Mesh, type Object3D, type Raycaster, Vector3 } from "three";
import type { MouseViewerConfig } from "../../devices/mouse/viewer-config";
import { regionAt } from "../../devices/mouse/viewer-controls";
import type { PlacedMesh } from "./lit-parts";
import type { MouseModel, SharedMesh } from "./mouse-model";

/** Enlarges the boxes slightly, so that rounding errors at their edges don't lose a hit. */
const MARGIN = 1 / 1000;
/** Kinds of objects that can be drawn outside their box. */
const UNBOXED = ["isLine", "isPoints", "isSprite", "isSkinnedMesh", "isInstancedMesh"] as const;

/** Returns the control that a ray hits first. Controls behind other parts can't be reached. */
export function pickControl(model: MouseModel, raycaster: Raycaster): string | null {
  const toModel = new Matrix4().copy(model.root.matrixWorld).invert();
  const ray = raycaster.ray.clone().applyMatrix4(toModel);
  if (model.pickBounds && !model.pickBounds.some((box) => ray.intersectsBox(box))) return null;
  const hit = raycaster.intersectObject(model.root).find(({ object }) => isShown(object));
  if (!hit) return null;
  const owner = ownerOf(hit.object, model);
  if (typeof owner === "string") return owner;
  if (!owner) return null;
  const point = hit.point.clone().applyMatrix4(toModel);
  const normal = hit.face?.normal
    .clone()
    .transformDirection(hit.object.matrixWorld)
    .transformDirection(toModel);
  return regionAt(model.config, owner.controls, point.toArray(), normal?.toArray()) ?? null;
}

function isShown(object: Object3D | null): boolean {
  return !object || (object.visible && isShown(object.parent));
}

/** Returns the control or the shared mesh that an object belongs to. */
function ownerOf(
  object: Object3D | null,
  { wholes, shared }: Pick<MouseModel, "wholes" | "shared">,
): string | SharedMesh | undefined {
  return object
    ? (wholes.get(object) ?? shared.get(object) ?? ownerOf(object.parent, { wholes, shared }))
    : undefined;
}

/**
 * Returns the boxes around all controls. Most of a mouse isn't a button, so a ray that misses the boxes needs no test
 * of the triangles.
 */
export function pickBounds(
  root: Object3D,
  config: MouseViewerConfig,
  meshes: readonly PlacedMesh[],
  wholes: ReadonlyMap<Object3D, string>,
  shared: ReadonlyMap<Object3D, SharedMesh>,
): Box3[] | null {
  let hasBoxes = true;
  root.traverse((object) => {
    if (isLargerThanItsBox(object)) hasBoxes = false;
  });
  const boxes = meshes
    .filter(({ mesh }) => typeof ownerOf(mesh, { wholes, shared }) === "string")
    .map(({ box }) => box.clone());
  for (const { controls } of shared.values()) {
    for (const control of controls) {
      const region = config.controls[control]?.region;
      if (region) boxes.push(new Box3(new Vector3(...region.min), new Vector3(...region.max)));
    }
  }
  const whole = new Box3();
  for (const box of boxes) whole.union(box);
  const size = whole.getSize(new Vector3());
  const margin = MARGIN * Math.max(size.x, size.y, size.z);
  if (!hasBoxes || !boxes.length || !Number.isFinite(margin)) return null;
  return boxes.map((box) => box.expandByScalar(margin));
}

function isLargerThanItsBox(object: Object3D & Partial<Record<(typeof UNBOXED)[number], boolean>>): boolean {
  return UNBOXED.some((kind) => object[kind]) || !!(object as Mesh).morphTargetInfluences?.length;
}
