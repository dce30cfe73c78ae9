import type { Model, Part } from "../gltf";
import { dot, type Mesh, type Point, plus, unit } from "../mesh";
import { shaded } from "../normals";

/** Share of the lamp's light that reaches the corner farthest from it. */
const FARTHEST = 0.78;
/** Share of the light that a side loses if it faces straight away from the lamp. */
const TURNED_AWAY = 0.16;
/** Level direction from the board to the lamp. */
export const TO_LAMP = unit([-1, 0, -0.8]);

/** Shades a board as if one large lamp stood beyond its far left corner: the viewers' own lamps light all of it alike. */
export function lampLit(model: Model): Model {
  const corner = reach(model.parts, [0, 0, 0]);
  const light = ([x, , z]: Point, [nx, , nz]: Point) => {
    const away = (1 - (x * TO_LAMP[0] + z * TO_LAMP[2]) / corner) / 2;
    const turned = Math.max(0, -dot([nx, 0, nz], TO_LAMP));
    return (1 - (1 - FARTHEST) * Math.min(1, Math.max(0, away))) * (1 - TURNED_AWAY * turned);
  };
  const lit = (part: Part, at: Point): Part => {
    const place = plus(at, part.at ?? [0, 0, 0]);
    return {
      ...part,
      ...(part.meshes && {
        meshes: part.meshes.map(([surface, mesh]) => [surface, dimmed(mesh, place, light)]),
      }),
      ...(part.parts && { parts: part.parts.map((inner) => lit(inner, place)) }),
    };
  };
  return { ...model, parts: model.parts.map((part) => lit(part, [0, 0, 0])) };
}

function dimmed(mesh: Mesh, place: Point, light: (point: Point, normal: Point) => number): Mesh {
  const shape = shaded(mesh);
  return {
    ...shape,
    light: shape.points.map(
      (point, at) => (shape.light?.[at] ?? 1) * light(plus(point, place), shape.normals[at] as Point),
    ),
  };
}

/** Returns how far the board extends toward the lamp. */
function reach(parts: readonly Part[], at: Point): number {
  return Math.max(
    0,
    ...parts.map((part) => {
      const place = plus(at, part.at ?? [0, 0, 0]);
      const own = (part.meshes ?? []).flatMap(([, { points }]) =>
        points.map((point) => dot(plus(point, place), TO_LAMP)),
      );
      return Math.max(
        reach(part.parts ?? [], place),
        own.reduce((most, value) => Math.max(most, value), 0),
      );
    }),
  );
}
