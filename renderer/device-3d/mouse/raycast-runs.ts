import {
  Box3,
  type BufferGeometry,
  type Intersection,
  Matrix4,
  Mesh,
  Ray,
  type Raycaster,
  Vector3,
} from "three";

/** Number of corners in 64 triangles. Consecutive triangles in a model file are usually neighbors. */
const RUN = 3 * 64;

interface Run {
  readonly start: number;
  readonly box: Box3;
}

const known = new WeakMap<BufferGeometry, readonly Run[]>();
const toMesh = new Matrix4();
const ray = new Ray();
const corner = new Vector3();

/** Makes rays test only nearby triangles of a mesh. A mouse's shell has tens of thousands. */
export function raycastInRuns(mesh: Mesh): void {
  // Other meshes move their corners, or are drawn in several places.
  if (mesh.raycast !== Mesh.prototype.raycast || mesh.morphTargetInfluences?.length) return;
  mesh.raycast = (raycaster: Raycaster, hits: Intersection[]) => {
    const { geometry } = mesh;
    ray.copy(raycaster.ray).applyMatrix4(toMesh.copy(mesh.matrixWorld).invert());
    if (geometry.boundingBox && !ray.intersectsBox(geometry.boundingBox)) return;
    const { start, count } = geometry.drawRange;
    for (const run of runsOf(geometry)) {
      if (!ray.intersectsBox(run.box)) continue;
      geometry.setDrawRange(run.start, RUN);
      Mesh.prototype.raycast.call(mesh, raycaster, hits);
    }
    geometry.setDrawRange(start, count);
  };
}

function runsOf(geometry: BufferGeometry): readonly Run[] {
  const runs = known.get(geometry) ?? findRuns(geometry);
  known.set(geometry, runs);
  return runs;
}

function findRuns({ index, attributes: { position } }: BufferGeometry): Run[] {
  if (!position) return [];
  const corners = index?.count ?? position.count;
  return Array.from({ length: Math.ceil(corners / RUN) }, (_, place) => {
    const start = place * RUN;
    const box = new Box3();
    for (let at = start; at < Math.min(start + RUN, corners); at++) {
      box.expandByPoint(corner.fromBufferAttribute(position, index ? index.getX(at) : at));
    }
    return { start, box };
  });
}
