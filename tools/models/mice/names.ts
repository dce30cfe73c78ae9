/*
 * Compares a model file with the viewer configuration of a mouse and returns each mismatch as a
 * sentence. `mouseNames` wraps two checks of the parsed document: one looks for the names of the
 * lights, the other sends a ray at the hotspot of each control and looks at what it meets first.
 * The second check rebuilds the mesh nodes as three.js meshes. Their position in that list
 * identifies a part in all later lookups, so the order must stay the same.
 */
import type { Document } from "@gltf-transform/core";
import {
  Box3,
  BufferAttribute,
  BufferGeometry,
  DoubleSide,
  Mesh,
  MeshBasicMaterial,
  Raycaster,
  Vector3,
} from "three";
import {
  type MouseControl,
  type MouseViewerConfig,
  UP,
  type Vector,
} from "../../../renderer/devices/mouse/viewer-config";
import {
  hasPrefix,
  regionAt,
  sharedMeshes,
  wholeMeshes,
} from "../../../renderer/devices/mouse/viewer-controls";
import type { ModelNames } from "../check";

/** Returns the names and checks for everything that the 3D view needs in a mouse's model file. */
export function mouseNames(config: MouseViewerConfig): ModelNames {
  return { further: (document) => [...lightFaults(document, config), ...controlFaults(document, config)] };
}

/**
 * A configuration without `rgb` has no prefixes to look for and gives no faults.
 */
function lightFaults(document: Document, { rgb }: MouseViewerConfig): string[] {
  const names = meshNodes(document).map((node) => node.getName());
  return [...(rgb?.emitters ?? []), ...(rgb?.diffusers ?? [])]
    .filter((prefix) => !names.some((name) => hasPrefix(name, prefix)))
    .map((prefix) => `nothing lights up as "${prefix}"`);
}

/** Returns buttons that aren't at the position of their hotspot or are covered by another part. */
function controlFaults(document: Document, config: MouseViewerConfig): string[] {
  const solids = meshNodes(document).map(solid);
  const boxes = solids.map((mesh) => new Box3().setFromObject(mesh));
  const meshes = solids.map(({ name }, place) => ({
    name,
    z: boxes[place]?.getCenter(new Vector3()).z ?? 0,
  }));
  const whole = wholeMeshes(config, meshes);
  const shared = sharedMeshes(config, meshes);
  // `solid` reads just the first surface of a node, so a ray would miss the others. Such nodes are
  // reported.
  const groups = meshNodes(document).filter((node) => (node.getMesh()?.listPrimitives().length ?? 0) > 1);

  const controlAt = (point: Vector3, towards: Vector3): string | undefined => {
    // The ray starts 0.08 in front of the point, not on it, so that it meets a part that covers
    // the control first. `towards` must have length 1 for this distance to hold.
    const ray = new Raycaster(point.clone().addScaledVector(towards, -0.08), towards);
    const [hit] = ray.intersectObjects(solids, false);
    const place = hit ? solids.indexOf(hit.object as Mesh) : -1;
    const controls = shared.get(place);
    // If nothing is hit, `place` is -1, which is no key in either map, and the result is
    // undefined.
    if (!hit || !controls) return whole.get(place);
    return regionAt(config, controls, hit.point.toArray(), hit.face?.normal.toArray());
  };
  return [
    ...groups.map((node) => `"${node.getName()}" must have one surface`),
    ...Object.entries(config.controls).flatMap(([id, control]) => {
      // A control without an anchor needs a whole mesh of its own. Otherwise it has no point and
      // is reported as having no parts.
      const own = boxes.filter((_, place) => whole.get(place) === id);
      const point = hotspot(control, own);
      if (!point) return [`nothing belongs to the control "${id}"`];
      const found = controlAt(point, new Vector3(...(control.normal ?? UP)).negate());
      return found === id ? [] : [`the hotspot of "${id}" is on ${found ? `"${found}"` : "no control"}`];
    }),
  ];
}

/** Returns the control's own point, or the center of its parts on the side that it faces. */
function hotspot({ anchor, normal = UP }: MouseControl, boxes: readonly Box3[]): Vector3 | undefined {
  if (anchor) return new Vector3(...anchor);
  if (!boxes.length) return undefined;
  const box = boxes.reduce((joined, own) => joined.union(own), new Box3());
  // Half the size times the normal leads from the center to the side. A box from [0, 0, 0] to [4,
  // 2, 6] with the normal [0, 1, 0] gives [2, 1, 3] + [0, 1, 0] = [2, 2, 3], the middle of its
  // top.
  const half = box.getSize(new Vector3()).multiplyScalar(0.5);
  return box.getCenter(new Vector3()).add(half.multiply(new Vector3(...(normal as Vector))));
}

function meshNodes(document: Document) {
  return document
    .getRoot()
    .listNodes()
    .filter((node) => node.getMesh());
}

function solid(node: ReturnType<typeof meshNodes>[number]): Mesh {
  const geometry = new BufferGeometry();
  const [primitive] = node.getMesh()?.listPrimitives() ?? [];
  const points = primitive?.getAttribute("POSITION")?.getArray() ?? new Float32Array();
  geometry.setAttribute("position", new BufferAttribute(Float32Array.from(points), 3));
  geometry.setIndex([...(primitive?.getIndices()?.getArray() ?? [])]);
  const mesh = new Mesh(geometry, new MeshBasicMaterial({ side: DoubleSide }));
  mesh.name = node.getName();
  // The mesh gets a translation only, so the face normals that `regionAt` receives are the same in
  // the mesh and in the world.
  mesh.position.set(...node.getWorldTranslation());
  mesh.updateMatrixWorld();
  return mesh;
}
