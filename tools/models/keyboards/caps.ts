import type { Part } from "../gltf";
import type { Mesh } from "../mesh";
import { type Cap, type CapStyle, keycap } from "./keycap";
import { KNOB_CODES, type Plan, type PlannedKey, UNIT } from "./plan";

/** Height of the lower edge of every keycap. Its node is there, and the viewers use its position. */
const FOOT = 16.5;

export interface BoardKey {
  readonly key: PlannedKey;
  readonly cap: Cap;
  /** Position of the cap's node. */
  readonly at: readonly [x: number, y: number, z: number];
}

/** Returns all keys with a cap, in drawing order. */
export function boardKeys(plan: Plan, style: CapStyle): BoardKey[] {
  return plan.keys
    .filter(({ code }) => !KNOB_CODES.includes(code))
    .map((key) => ({
      key,
      cap: keycap(key, style),
      at: [key.left + key.width / 2, FOOT, key.far + Math.min(key.depth, UNIT - 1.5) / 2],
    }));
}

/** Returns the node of a keycap. A cap with the height of two rows belongs to the upper one, and its node is there. */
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
