/*
 * Builds a flat panel from the bounds of a reference object in the model, and shows it only for
 * the finishes that the model's configuration lists. The viewer holds the one panel, which is
 * replaced on each preparation.
 */
import { Box3, Mesh, MeshBasicMaterial, PlaneGeometry, Vector3 } from "three";
import type { ViewerState } from "./viewer-state";

const DRAWN_FIRST = -2;

/** Adds a dark panel that closes the case. Otherwise, light and transparent finishes would show its inside. */
export function prepareInteriorLiner(viewer: ViewerState): void {
  // Removes an earlier panel first, even if the new model needs none.
  disposeInteriorLiner(viewer);
  const liner = viewer.modelConfig?.interiorLiner;
  const reference = liner && viewer.model?.getObjectByName(liner.referenceObjectName);
  if (!reference || !viewer.scene) return;
  const { name = "VO61_Interior_Liner", color = 0x020304, insetX = 0, insetZ = 0 } = liner;
  const { liftAboveTop = 0, dropBelowTop = 0 } = liner;

  const box = new Box3().setFromObject(reference);
  const size = box.getSize(new Vector3());
  const mesh = new Mesh(
    new PlaneGeometry(Math.max(0.001, size.x - 2 * insetX), Math.max(0.001, size.z - 2 * insetZ)),
    new MeshBasicMaterial({ name, color, toneMapped: false }),
  );
  mesh.name = name;
  // A plane faces +Z. This turns it to face up, so its height runs along the depth of the case.
  mesh.rotation.x = -Math.PI / 2;
  box.getCenter(mesh.position).setY(box.max.y + liftAboveTop - dropBelowTop);
  mesh.renderOrder = DRAWN_FIRST;
  viewer.scene.add(mesh);
  viewer.interiorLinerMesh = mesh;
  updateInteriorLinerVisibility(viewer, viewer.skin);
}

export function updateInteriorLinerVisibility(viewer: ViewerState, skin: string): void {
  const liner = viewer.modelConfig?.interiorLiner;
  if (viewer.interiorLinerMesh)
    viewer.interiorLinerMesh.visible = liner?.visibleSkins.includes(skin) ?? false;
}

export function disposeInteriorLiner(viewer: ViewerState): void {
  const mesh = viewer.interiorLinerMesh as Mesh<PlaneGeometry, MeshBasicMaterial> | null;
  mesh?.removeFromParent();
  // Removing the mesh from the scene doesn't free its buffers or its material.
  mesh?.geometry.dispose();
  mesh?.material.dispose();
  viewer.interiorLinerMesh = null;
}
