import type { Material, Mesh, Object3D } from "three";

interface Original {
  readonly material: Mesh["material"];
  readonly parent: Object3D | null;
}

// The state of meshes before keys were assigned to them, so that the next assignment starts with the model as loaded.
const originals = new WeakMap<Mesh, Original>();

export function meshesOf(root: Object3D): Mesh[] {
  const meshes: Mesh[] = [];
  root.traverse((object) => {
    if ((object as Mesh).isMesh) meshes.push(object as Mesh);
  });
  return meshes;
}

/** Gives a mesh other materials until `restoreMesh` is called. */
export function replaceMaterials(mesh: Mesh, replace: (material: Material, slot: number) => Material): void {
  const { material, parent } = mesh;
  if (!originals.has(mesh)) originals.set(mesh, { material, parent });
  mesh.material = Array.isArray(material) ? material.map(replace) : replace(material, 0);
}

/** Restores a mesh's own materials and position, and frees the others. */
export function restoreMesh(mesh: Mesh): void {
  const original = originals.get(mesh);
  if (!original) return;
  const own = [original.material].flat();
  for (const material of [mesh.material].flat()) if (!own.includes(material)) material.dispose();
  mesh.material = original.material;
  if (mesh.parent !== original.parent) original.parent?.attach(mesh);
  originals.delete(mesh);
}
