import { MeshoptSimplifier } from "meshoptimizer";
import type { Face, Mesh, Point } from "../mesh";
import type { Field } from "./field";
import { sampled } from "./samples";

export interface Sampling {
  /** Distance of the samples in millimetres, about half the smallest rounding. */
  readonly step: number;
  /** How far the finished surface may lie beside the true one. */
  readonly error?: number;
  /** Below zero where nobody will ever look, so that a rough surface will do. */
  readonly unseen?: Field;
}

/** How much the direction in which a surface looks counts beside its place: highlights show the smallest dent. */
const TURN_WEIGHT = 0.5;
/** How far an unseen surface may lie beside its place. */
const ROUGH = 0.3;

/** The surface of a solid somewhere in a room as a mesh: sampled evenly, then thinned out where it is flat. */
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

/** 1 for every point that must stay where it is. */
function seen(points: readonly number[], unseen: Field): Uint8Array {
  return Uint8Array.from({ length: points.length / 3 }, (_, place) => {
    const [x, y, z] = points.slice(place * 3, place * 3 + 3) as [number, number, number];
    return unseen(x, y, z) < 0 ? 0 : 1;
  });
}
