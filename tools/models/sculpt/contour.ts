import { MeshoptSimplifier } from "meshoptimizer";
import type { Face, Mesh, Point } from "../mesh";
import type { Field } from "./field";
import { sampled } from "./samples";

export interface Sampling {
  /** Distance between samples in millimeters, about half the smallest rounding. */
  readonly step: number;
  /** Largest distance between the finished surface and the exact one. */
  readonly error?: number;
  /** Negative where the surface can't be seen, so that less detail is enough. */
  readonly unseen?: Field;
}

/** Weight of a surface's direction compared to its position. Highlights show the smallest dent. */
const TURN_WEIGHT = 0.5;
/** Largest distance between a hidden surface and the exact one. */
const ROUGH = 0.3;

/** Returns the surface of a solid in a space as a mesh. It is sampled evenly and then simplified where it is flat. */
export async function contoured(
  solid: Field,
  room: readonly [min: Point, max: Point],
  { step, error = 0.025, unseen }: Sampling,
): Promise<Mesh> {
  await MeshoptSimplifier.ready;
  const { points, normals, corners } = sampled(solid, room, step);
  const places = Float32Array.from(points);
  const directions = Float32Array.from(normals);
  const thinned = (from: Uint32Array, most: number, kept: Uint8Array | null) =>
    MeshoptSimplifier.simplifyWithAttributes(
      from,
      places,
      3,
      directions,
      3,
      [TURN_WEIGHT, TURN_WEIGHT, TURN_WEIGHT],
      kept,
      0,
      most,
      ["ErrorAbsolute"],
    )[0];
  const fine = thinned(Uint32Array.from(corners), error, null);
  const kept = unseen ? thinned(fine, ROUGH, seen(points, unseen)) : fine;

  const numbers = new Map<number, number>();
  const faces: Face[] = [];
  for (let at = 0; at < kept.length; at += 3) {
    const face = [0, 1, 2].map((corner) => {
      const old = kept[at + corner] as number;
      const number = numbers.get(old) ?? numbers.size;
      numbers.set(old, number);
      return number;
    });
    faces.push(face as unknown as Face);
  }
  const triple = (from: readonly number[], place: number) =>
    from.slice(place * 3, place * 3 + 3) as unknown as Point;
  return {
    points: [...numbers.keys()].map((place) => triple(points, place)),
    normals: [...numbers.keys()].map((place) => triple(normals, place)),
    faces,
  };
}

/** Returns 1 for every point that must stay at its position. */
function seen(points: readonly number[], unseen: Field): Uint8Array {
  return Uint8Array.from({ length: points.length / 3 }, (_, place) => {
    const [x, y, z] = points.slice(place * 3, place * 3 + 3) as [number, number, number];
    return unseen(x, y, z) < 0 ? 0 : 1;
  });
}
