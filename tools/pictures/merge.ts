import {
  BufferAttribute,
  BufferGeometry,
  Group,
  type Material,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
} from "three";
import { mergeGeometries } from "three/addons/utils/BufferGeometryUtils.js";

/** Returns the visible parts of a model, with one mesh for each material, because it is drawn hundreds of times. */
export function merged(model: Object3D): Group {
  const shapes = new Map<Material, BufferGeometry[]>();
  model.updateMatrixWorld(true);
  model.traverseVisible((part) => {
    if (!(part instanceof Mesh)) return;
    const shape = bare(part.geometry, part.material.vertexColors).applyMatrix4(part.matrixWorld);
    shapes.set(part.material, [...(shapes.get(part.material) ?? []), shape]);
  });
  const group = new Group();
  for (const [material, parts] of shapes) {
    const mesh = new Mesh(mergeGeometries(parts), material);
    mesh.castShadow = mesh.receiveShadow = true;
    // Materials arrive in any order. A fixed order makes surfaces that touch look the same each time.
    mesh.renderOrder = group.children.length;
    group.add(mesh);
    if (material.transparent) group.add(veil(mesh));
  }
  return group;
}

/** Returns the geometry with only the position, normal, texture position and, if wanted, the shade of each point. */
function bare(geometry: BufferGeometry, shaded: boolean): BufferGeometry {
  const shape = new BufferGeometry().setIndex(geometry.getIndex());
  for (const name of ["position", "normal", ...(shaded ? ["color"] : [])])
    shape.setAttribute(name, geometry.getAttribute(name).clone());
  const count = geometry.getAttribute("position").count;
  const places = geometry.getAttribute("uv") ?? new BufferAttribute(new Float32Array(count * 2), 2);
  return shape.setAttribute("uv", places.clone());
}

/** Hides the keycap behind a part of milky plastic, but not what is inside the part. */
function veil(mesh: Mesh): Mesh {
  const hiding = new Mesh(mesh.geometry, new MeshBasicMaterial({ colorWrite: false }));
  hiding.renderOrder = 1000;
  return hiding;
}
