/*
 * Connects a loaded model to its configuration, so that its controls can be picked, highlighted
 * and lit. Each mesh is first measured in the model's coordinates, then assigned to one control or
 * to several. A mesh with one control gets a saved look for each glowing material, and a shared
 * mesh gets a light that can mark a region. The lit parts come last among these, because they
 * refer to the saved looks.
 */
import { Box3, Matrix4, type Mesh, type Object3D, Vector3 } from "three";
import type { MouseViewerConfig } from "../../devices/mouse/viewer-config";
import { sharedMeshes, wholeMeshes } from "../../devices/mouse/viewer-controls";
import { meshesOf } from "../../keyboard-3d/originals";
import { type GlowingMaterial, glowingMaterials, type Look, lookOf, ownMaterials } from "../materials";
import { type Anchor, anchorsOf } from "./anchors";
import { findLitParts, type LitPart, type PlacedMesh } from "./lit-parts";
import { pickBounds } from "./picking";
import { raycastInRuns } from "./raycast-runs";
import { addRegionLight, type RegionLight } from "./region-light";

/** A mesh that several controls share. */
export interface SharedMesh {
  readonly controls: readonly string[];
  readonly light: RegionLight;
}

/** A mesh that belongs to a single control. */
export interface ControlPart {
  readonly control: string;
  readonly material: GlowingMaterial;
  readonly look: Look;
}

/** A loaded model with its buttons and lights. Points and boxes are in the model file's own coordinates. */
export interface MouseModel {
  readonly config: MouseViewerConfig;
  readonly root: Object3D;
  readonly wholes: ReadonlyMap<Object3D, string>;
  readonly shared: ReadonlyMap<Object3D, SharedMesh>;
  readonly parts: readonly ControlPart[];
  /**
   * Empty if the configuration has no `rgb` entry.
   */
  readonly lights: readonly LitPart[];
  /** Boxes that a ray must hit to reach a control. If null, they are unknown, and every ray is tested in full. */
  readonly pickBounds: readonly Box3[] | null;
  readonly anchors: ReadonlyMap<string, Anchor>;
}

/** Finds the buttons and lights of a model that is in the scene. */
export function prepareMouseModel(root: Object3D, config: MouseViewerConfig, url: string): MouseModel {
  // The inverse below and the rays for the anchors need current world matrices, including those of
  // the root's parents, and three.js otherwise updates them only when it renders.
  root.updateWorldMatrix(true, true);
  // Removes the root's own placement. Under a root scaled by 10, a mesh at x = 0.02 is at 0.2 in
  // the world, and this matrix takes it back to 0.02.
  const toModel = root.matrixWorld.clone().invert();
  const meshes = placedMeshes(root, toModel);
  for (const { mesh } of meshes) raycastInRuns(mesh);
  // Must keep the order of `meshes`, because the places that wholeMeshes and sharedMeshes return
  // are turned back into meshes by meshAt.
  const named = meshes.map(({ mesh, box }) => ({ name: mesh.name, z: (box.min.z + box.max.z) / 2 }));
  const meshAt = (place: number) => (meshes[place] as PlacedMesh).mesh;

  const wholes = new Map<Mesh, string>();
  for (const [place, control] of wholeMeshes(config, named)) wholes.set(meshAt(place), control);
  const shared = new Map<Mesh, SharedMesh>();
  for (const [place, controls] of sharedMeshes(config, named)) {
    const mesh = meshAt(place);
    const frame = new Matrix4().multiplyMatrices(toModel, mesh.matrixWorld);
    shared.set(mesh, { controls, light: shareSurface(mesh, frame, config.regionSoftness) });
  }

  const parts: ControlPart[] = [];
  for (const { mesh } of meshes) {
    const control = wholes.get(mesh);
    // A shared mesh is highlighted by region instead, so it gets no part even if it also has a
    // control of its own.
    if (control === undefined || shared.has(mesh)) continue;
    // findLitParts leaves this step out for meshes with a control, so it has to happen here or in
    // shareSurface.
    ownMaterials(mesh);
    for (const material of glowingMaterials(mesh)) parts.push({ control, material, look: lookOf(material) });
  }
  // Holds the same Look objects as the parts. lightParts writes the current light into them, and
  // highlight restores the materials from them.
  const looks = new Map(parts.map(({ material, look }) => [material, look]));
  return {
    config,
    root,
    wholes,
    shared,
    parts,
    lights: config.rgb ? findLitParts(meshes, config.rgb, wholes, looks) : [],
    pickBounds: pickBounds(root, config, meshes, wholes, shared),
    anchors: anchorsOf(root, config, url, meshes, wholes),
  };
}

/**
 * Without a glowing material, the result is a light that does nothing, so callers needn't check
 * for one.
 */
function shareSurface(mesh: Mesh, frame: Matrix4, softness: number): RegionLight {
  ownMaterials(mesh);
  const [material] = glowingMaterials(mesh);
  if (!material) return { show() {}, hide() {} };
  // Replaces a possible list of materials, so that the whole mesh is drawn with the one that gets
  // the region light.
  mesh.material = material;
  return addRegionLight(material, frame, softness);
}

function placedMeshes(root: Object3D, toModel: Matrix4): PlacedMesh[] {
  return meshesOf(root).map((mesh) => {
    mesh.geometry.computeBoundingBox();
    const frame = new Matrix4().multiplyMatrices(toModel, mesh.matrixWorld);
    // Cloned because applyMatrix4 changes a box in place, and the geometry's box must stay in the
    // geometry's own coordinates.
    const box = (mesh.geometry.boundingBox ?? new Box3(new Vector3(), new Vector3())).clone();
    return { mesh, box: box.applyMatrix4(frame) };
  });
}
