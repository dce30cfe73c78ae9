import type { Color, Material, Mesh, MeshStandardMaterial } from "three";
import { materialsOf } from "./dispose";

/** A material that can glow. */
export type GlowingMaterial = MeshStandardMaterial;

export function glowingMaterials(mesh: Mesh): GlowingMaterial[] {
  return materialsOf(mesh).filter((material): material is GlowingMaterial => "emissive" in material);
}

/** Gives a mesh its own materials, so that changes don't affect other meshes. */
export function ownMaterials(mesh: Mesh): void {
  const copies = materialsOf(mesh).map((material) => material.clone());
  mesh.material = Array.isArray(mesh.material) ? copies : (copies[0] as Material);
}

/** The look that a material returns to when its highlight ends. */
export interface Look {
  /** Null if there is a texture, which is never tinted. */
  readonly color: Color | null;
  readonly emissive: Color;
  emissiveIntensity: number;
}

export function lookOf({ map, color, emissive, emissiveIntensity }: GlowingMaterial): Look {
  return { color: map ? null : color.clone(), emissive: emissive.clone(), emissiveIntensity };
}
