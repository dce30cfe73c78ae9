import { type Mesh, unit } from "../mesh";
import { shaded } from "../normals";
import { type Plane, sliced } from "../slice";
import { KNOB } from "./knob";
import { TO_LAMP } from "./lamp";

/** Distances from the knob's center, to the right and toward the user, at which the case has points for the shadow. */
const STEPS = Array.from({ length: 24 }, (_, step) => 1.3 * step - 13);
/** Length of the shadow on the case. */
const LENGTH = 6.5;
/** Width of the shadow's soft edge, next to the knob and at the shadow's end. */
const SOFT = [1.6, 6] as const;
const SHADOW = 0.5;
/** Share of the light that the knob takes from the case right next to it, and how far that goes. */
const CONTACT = 0.42;
const NEAR = 2.2;

/** Returns a part of the case with the shadow of a knob at [x, z], and the points that it needs. */
export function underKnob(part: Mesh, [x, z]: readonly [x: number, z: number]): Mesh {
  const planes = STEPS.flatMap((away): Plane[] => [
    [0, x + away],
    [2, z + away],
  ]);
  const mesh = sliced(shaded(part), planes);
  return {
    ...mesh,
    light: mesh.points.map(([a, , b], place) => (mesh.light?.[place] ?? 1) * lightAt(a - x, b - z)),
  };
}

const [AWAY_X, , AWAY_Z] = unit([-TO_LAMP[0], 0, -TO_LAMP[2]]);

/** Returns how much light reaches the case at a distance from the knob's center. */
function lightAt(x: number, z: number): number {
  // The shadow is the knob's circle, drawn along the direction of the light.
  const along = Math.min(LENGTH, Math.max(0, x * AWAY_X + z * AWAY_Z));
  const outside = Math.hypot(x - along * AWAY_X, z - along * AWAY_Z) - KNOB.radius;
  const soft = SOFT[0] + ((SOFT[1] - SOFT[0]) * along) / LENGTH;
  const share = Math.min(1, Math.max(0, 0.5 - outside / soft));
  const shadow = SHADOW * share ** 2 * (3 - 2 * share);
  const contact = CONTACT * Math.exp(-Math.max(0, Math.hypot(x, z) - KNOB.radius) / NEAR);
  return (1 - shadow) * (1 - contact);
}
