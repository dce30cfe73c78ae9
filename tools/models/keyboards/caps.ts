import type { Part } from "../gltf";
import type { Mesh } from "../mesh";
import { type Cap, type CapStyle, keycap } from "./keycap";
import { KNOB_CODES, type Plan, type PlannedKey, UNIT } from "./plan";

/** Height of every cap's foot; a cap's node stands there, and the viewers take it from there. */
const FOOT = 16.5;

export interface BoardKey {
  readonly key: PlannedKey;
  readonly cap: Cap;
  /** Where the cap's node stands. */
  readonly at: readonly [x: number, y: number, z: number];
}

/** All keys that have a cap, in drawing order. */
export function boardKeys(plan: Plan, style: CapStyle): BoardKey[] {
  return plan.keys
    .filter(({ code }) => !KNOB_CODES.includes(code))
    .map((key) => ({
      key,
      cap: keycap(key, style),
      at: [key.left + key.width / 2, FOOT, key.far + Math.min(key.depth, UNIT - 1.5) / 2],
    }));
}

/** The node of a keycap. A cap two rows high hangs down from the middle of its upper row, which is its row. */
export function capNode(
  name: string,
  { key, at }: BoardKey,
  meshes: readonly (readonly [surface: string, mesh: Mesh])[],
): Part {
  const below = Math.max(0, key.depth - (UNIT - 1.5)) / 2;
  const hung = ([surface, mesh]: readonly [string, Mesh]) =>
    [
      surface,
      below ? { ...mesh, points: mesh.points.map(([x, y, z]) => [x, y, z + below] as const) } : mesh,
    ] as const;
  return { name, at, meshes: meshes.map(hung) };
}
