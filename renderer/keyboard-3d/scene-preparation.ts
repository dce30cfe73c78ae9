/*
 * Adjusts a loaded model for drawing and later frees its resources. Preparation hides unwanted
 * objects, separates materials that need their own style, and then sets up the materials of all
 * meshes.
 */
import { FrontSide, type Mesh, type Object3D, Texture } from "three";
import { type ModelMaterial, materialSkinBase } from "./keycap-materials";
import { reflectStudio } from "./metal";
import { meshesOf } from "./originals";
import { anisotropy, isSkinTexture } from "./skin-textures";
import type { ViewerState } from "./viewer-state";

/** Prepares a model that was just loaded for drawing. */
export function optimizeScene(viewer: ViewerState, root: Object3D): void {
  const { hiddenObjectNames = [], isolatedMaterialNames = {} } = viewer.modelConfig ?? {};
  root.traverse((object) => {
    // An invisible object also hides its children.
    if (hiddenObjectNames.includes(object.name)) object.visible = false;
  });
  for (const mesh of meshesOf(root)) {
    const ownName = isolatedMaterialNames[mesh.name];
    // Must come before the loop below, so that the copies are prepared and not the materials they
    // came from. Other meshes that share the source keep it unchanged.
    if (ownName) isolateMaterials(mesh, ownName);
    for (const material of meshMaterials(mesh)) {
      materialSkinBase(material);
      reflectStudio(material);
      material.side = FrontSide;
      const { map, normalMap, roughnessMap, metalnessMap, emissiveMap } = material;
      for (const texture of [map, normalMap, roughnessMap, metalnessMap, emissiveMap]) {
        if (texture) texture.anisotropy = anisotropy(viewer);
      }
    }
  }
}

/** Gives a mesh its own material, so that a finish can style it separately. */
function isolateMaterials(mesh: Mesh, name: string): void {
  const copies = meshMaterials(mesh).map((material) => material.clone());
  copies.forEach((copy, place) => {
    // A single copy gets the plain name. Two copies get the endings _1 and _2, so that they can be
    // told apart.
    copy.name = copies.length > 1 ? `${name}_${place + 1}` : name;
  });
  mesh.material = Array.isArray(mesh.material) ? copies : (copies[0] as ModelMaterial);
}

/** Frees everything that belongs to a model. The finishes' textures are kept for the next one. */
export function disposeModelTree(root: Object3D): void {
  for (const mesh of meshesOf(root)) {
    mesh.geometry.dispose();
    for (const material of meshMaterials(mesh)) {
      // The base map is listed separately because the material may currently show another one. The
      // rest are found by looking through the material's own properties.
      for (const texture of [materialSkinBase(material).map, ...Object.values(material)]) {
        if (texture instanceof Texture && !isSkinTexture(texture)) texture.dispose();
      }
      material.dispose();
    }
  }
}

export function meshMaterials({ material }: Mesh): ModelMaterial[] {
  // A mesh has either one material or an array of them, and this returns an array for both.
  return [material].flat();
}
