import {
  type MouseControl,
  type MouseRegion,
  type MouseViewerConfig,
  UP,
  type Vector,
} from "./viewer-config";

/** A mesh of a loaded model, in scene order. */
export interface ModelMesh {
  readonly name: string;
  /** Middle of the mesh's box, from front to back. */
  readonly z: number;
}

/**
 * Smallest cosine between a surface and a region's direction. Surfaces that lean further away don't belong to the
 * region.
 */
export const LEAST_FACING = 0.42;

/**
 * Returns whether a mesh name begins with `prefix`. Ignores punctuation and case, which exporters change, and the
 * numbers that they add.
 */
export function hasPrefix(name: string, prefix: string): boolean {
  return plain(name).startsWith(plain(prefix));
}

function plain(name: string): string {
  return name.replace(/[^a-z0-9]/gi, "").toUpperCase();
}

/** Returns the meshes that are whole buttons, by their index in the list, with their control. */
export function wholeMeshes(config: MouseViewerConfig, meshes: readonly ModelMesh[]): Map<number, string> {
  const found = new Map<number, string>();
  const take = (place: number | undefined, control: string) => {
    if (place !== undefined && !found.has(place)) found.set(place, control);
  };
  const controls = Object.entries(config.controls).map(
    ([id, control]) => [id, control, matching(control, meshes)] as const,
  );
  for (const [id, { pick }, places] of controls) {
    if (!pick) continue;
    const inOrder = places.toSorted((one, other) => (meshes[one]?.z ?? 0) - (meshes[other]?.z ?? 0));
    take(inOrder.at(pick === "rear" ? -1 : 0), id);
  }
  for (const [id, { pick }, places] of controls) {
    if (!pick) for (const place of places) take(place, id);
  }
  return found;
}

function matching({ meshPrefixes = [] }: MouseControl, meshes: readonly ModelMesh[]): number[] {
  return meshes.flatMap(({ name }, place) =>
    meshPrefixes.some((prefix) => hasPrefix(name, prefix)) ? [place] : [],
  );
}

/** Returns the meshes that several buttons share, by their index in the list, with their controls. */
export function sharedMeshes(
  config: MouseViewerConfig,
  meshes: readonly ModelMesh[],
): Map<number, readonly string[]> {
  const found = new Map<number, string[]>();
  for (const [id, { region }] of Object.entries(config.controls)) {
    const prefix = region && (region.mesh ?? config.shellMeshPrefix);
    const place = prefix ? meshes.findIndex(({ name }) => hasPrefix(name, prefix)) : -1;
    if (place >= 0) found.set(place, [...(found.get(place) ?? []), id]);
  }
  return found;
}

/**
 * Returns the button at a point of a shared mesh whose surface faces along `normal`. If regions overlap, the smaller
 * one wins.
 */
export function regionAt(
  config: MouseViewerConfig,
  controls: readonly string[],
  point: Vector,
  normal?: Vector,
): string | undefined {
  let best: string | undefined;
  let least = Number.POSITIVE_INFINITY;
  for (const id of controls) {
    const region = config.controls[id]?.region;
    if (!region || !contains(region, point) || (normal && !faces(region, normal))) continue;
    const size = volume(region);
    if (size < least) [best, least] = [id, size];
  }
  return best;
}

function contains({ min, max }: MouseRegion, point: Vector): boolean {
  return point.every((at, axis) => at >= (min[axis] ?? 0) && at <= (max[axis] ?? 0));
}

function faces({ facing = UP, minFacing = LEAST_FACING }: MouseRegion, normal: Vector): boolean {
  const [x, y, z] = facing;
  const along = x * normal[0] + y * normal[1] + z * normal[2];
  return along / (Math.hypot(x, y, z) || 1) >= minFacing;
}

function volume({ min, max }: MouseRegion): number {
  return (max[0] - min[0]) * (max[1] - min[1]) * (max[2] - min[2]);
}
