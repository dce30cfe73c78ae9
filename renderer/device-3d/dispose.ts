/*
 * Releases geometries, materials and textures, which three.js keeps in graphics memory until they
 * are disposed.
 */
import type { Material, Mesh, Object3D, Texture } from "three";
import { meshesOf } from "../keyboard-3d/originals";

/** Frees the graphics memory of an object and all its children. */
export function disposeObject(root: Object3D): void {
  // Materials can share a texture, so the set makes sure that it is disposed once.
  const textures = new Set<Texture>();
  for (const mesh of meshesOf(root)) {
    mesh.geometry.dispose();
    for (const material of materialsOf(mesh)) {
      for (const value of Object.values(material)) if (value?.isTexture) textures.add(value);
      material.dispose();
    }
  }
  for (const texture of textures) texture.dispose();
}

/**
 * Accepts both forms of a mesh's material, a single one or an array.
 */
export function materialsOf({ material }: Mesh): Material[] {
  return [material].flat();
}
