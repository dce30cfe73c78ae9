/*
 * Applies a shot's changes to a loaded model in place, before its parts are merged. Parts are
 * found by name, and an unknown name throws instead of giving a wrong picture.
 */
import { type BufferGeometry, Mesh, MeshStandardMaterial, type Object3D, Vector3 } from "three";
import { radians } from "./light";
import type { Shot } from "./shot";

/** Turns the model, and hides, moves, turns or colors single parts. */
export function pose(model: Object3D, { turn = 0, poses = [], hidden = [], isolated = {} }: Shot): void {
  model.rotation.y = radians(turn);
  for (const name of hidden) named(model, name).visible = false;
  for (const { node, move, turn, color } of poses) {
    const part = named(model, node);
    // Moves are in meters and add to the part's own position: -0.0032 lowers a key by 3.2 mm. A
    // turn replaces the rotation instead.
    if (move) part.position.add(new Vector3(...move));
    if (turn) part.rotation.set(...(turn.map(radians) as [number, number, number]));
    if (color === undefined) continue;
    for (const mesh of meshes(part)) {
      // Parts can share a material, so without a copy the color would spread to the others.
      mesh.material = mesh.material.clone();
      mesh.material.color.set(color);
    }
  }
  for (const [node, name] of Object.entries(isolated)) {
    // The part itself is visited before its children, so the first mesh is its own if it has one.
    const [mesh] = meshes(named(model, node)); // without the parts on it
    if (!mesh) continue;
    mesh.material = mesh.material.clone();
    mesh.material.name = name;
  }
}

function named(model: Object3D, name: string): Object3D {
  const part = model.getObjectByName(name);
  if (!part) throw new Error(`The model has no part called "${name}".`);
  return part;
}

function meshes(part: Object3D): Mesh<BufferGeometry, MeshStandardMaterial>[] {
  const found: Mesh<BufferGeometry, MeshStandardMaterial>[] = [];
  part.traverse((mesh) => {
    // Meshes with a list of materials are left out too.
    if (mesh instanceof Mesh && mesh.material instanceof MeshStandardMaterial) found.push(mesh);
  });
  return found;
}
