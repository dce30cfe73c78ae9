/** A point in millimeters: x to the right, y up, z toward the user. */
export type Point = readonly [x: number, y: number, z: number];
/** A position on a texture, from its top left corner. */
export type Place = readonly [u: number, v: number];
/** Numbers of three points, counterclockwise as seen from the outside. */
export type Face = readonly [number, number, number];

export interface Mesh {
  readonly points: readonly Point[];
  readonly faces: readonly Face[];
  /** Position of each point on the material's texture. */
  readonly places?: readonly Place[];
  /** Amount of light that reaches each point, from 0 to 1. The viewers don't draw shadows. */
  readonly light?: readonly number[];
  /** Edges with an angle above this many degrees stay sharp. The default is 40. */
  readonly crease?: number;
  /** Direction of the surface at each point. Leave it out to calculate it from the faces. */
  readonly normals?: readonly Point[];
}

/** Joins several meshes into one. Texture positions or light that some of them don't have are filled in. */
export function join(...meshes: readonly Mesh[]): Mesh {
  let offset = 0;
  const faces: Face[] = [];
  for (const mesh of meshes) {
    for (const [a, b, c] of mesh.faces) faces.push([a + offset, b + offset, c + offset]);
    offset += mesh.points.length;
  }
  const crease = meshes.find((mesh) => mesh.crease !== undefined)?.crease;
  return {
    points: meshes.flatMap((mesh) => mesh.points),
    faces,
    ...(meshes.some((mesh) => mesh.places) && {
      places: meshes.flatMap((mesh) => mesh.places ?? mesh.points.map((): Place => [0, 0])),
    }),
    ...(meshes.some((mesh) => mesh.light) && {
      light: meshes.flatMap((mesh) => mesh.light ?? mesh.points.map(() => 1)),
    }),
    ...(crease !== undefined && { crease }),
    ...(meshes.every((mesh) => mesh.normals) && { normals: meshes.flatMap((mesh) => mesh.normals ?? []) }),
  };
}

export function move(mesh: Mesh, x: number, y: number, z: number): Mesh {
  return { ...mesh, points: mesh.points.map((point) => [point[0] + x, point[1] + y, point[2] + z]) };
}

/** Bends or turns a mesh point by point. A reflection turns it inside out, so `mirrors` also turns the faces. */
export function reshape(mesh: Mesh, shape: (point: Point) => Point, mirrors = false): Mesh {
  return {
    ...mesh,
    points: mesh.points.map(shape),
    faces: mirrors ? mesh.faces.map(([a, b, c]) => [a, c, b]) : mesh.faces,
  };
}

/** Sets how much light reaches each point. */
export function lit(mesh: Mesh, light: (point: Point) => number): Mesh {
  return { ...mesh, light: mesh.points.map(light) };
}

/** Returns the part of a mesh that consists of some of its faces. */
export function pick(mesh: Mesh, isWanted: (face: Face) => boolean): Mesh {
  const faces = mesh.faces.filter(isWanted);
  const kept = [...new Set(faces.flat())];
  const numbers = new Map(kept.map((place, number) => [place, number]));
  const own = <Value>(values: readonly Value[]) => kept.map((place) => values[place] as Value);
  return {
    points: own(mesh.points),
    faces: faces.map((face) => face.map((place) => numbers.get(place) ?? 0) as unknown as Face),
    ...(mesh.places && { places: own(mesh.places) }),
    ...(mesh.light && { light: own(mesh.light) }),
    ...(mesh.normals && { normals: own(mesh.normals) }),
    ...(mesh.crease !== undefined && { crease: mesh.crease }),
  };
}

export function plus(a: Point, b: Point): Point {
  return [a[0] + b[0], a[1] + b[1], a[2] + b[2]];
}

export function minus(a: Point, b: Point): Point {
  return [a[0] - b[0], a[1] - b[1], a[2] - b[2]];
}

export function cross(a: Point, b: Point): Point {
  return [a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]];
}

export function dot(a: Point, b: Point): number {
  return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

export function unit(vector: Point): Point {
  const length = Math.hypot(...vector) || 1;
  return [vector[0] / length, vector[1] / length, vector[2] / length];
}
