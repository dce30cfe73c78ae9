import type { Curve } from "../sculpt/curve";
import type { Field } from "../sculpt/field";
import { rounded } from "../sculpt/rounded";

/** The outer shape of a mouse in millimeters, with the front at -z, the top at +y and the ground at y = 0. */
export interface BodyShape {
  /** Height of the ridge, from front to back. */
  readonly top: Curve;
  /** Drop from the ridge to 25 mm next to it, from front to back. */
  readonly crown: Curve;
  /** Depth of the hollows for the fingers, from front to back. */
  readonly hollow?: Curve;
  /** Half the width at the widest height, from front to back. */
  readonly side: Curve;
  /** Distance that the sides move inward toward the ground. */
  readonly tuck: Curve;
  readonly front: number;
  readonly back: number;
  /** Distance that front and back are set back, 25 mm next to the center. */
  readonly bow: readonly [front: number, back: number];
  /** Distance from each face at which its edges start to round. */
  readonly rounding: {
    readonly top: number;
    readonly side: Curve;
    readonly front: number;
    readonly back: number;
    readonly ground: number;
  };
  readonly fullness?: number;
}

const TUCK_HEIGHT = 20;
/** Distance of a finger from the center. */
const FINGER = 15;

export function body(shape: BodyShape): Field {
  const { rounding } = shape;
  return rounded((x, y, z) => {
    const beside = (x / 25) ** 2;
    const finger = (Math.abs(x) - FINGER) / 6.5;
    const hollow = shape.hollow ? shape.hollow(z) / (1 + finger ** 4) : 0;
    const low = Math.max(0, 1 - y / TUCK_HEIGHT);
    return [
      [y - shape.top(z) + shape.crown(z) * beside + hollow, rounding.top],
      [Math.abs(x) - shape.side(z) + shape.tuck(z) * low * low, rounding.side(z)],
      [shape.front + shape.bow[0] * beside - z, rounding.front],
      [z - shape.back + shape.bow[1] * beside, rounding.back],
      [-y, rounding.ground],
    ];
  }, shape.fullness ?? 2.5);
}

/** Returns the distance from the mouse's outline, as seen from above. It is the same at every height. */
export function plan(shape: BodyShape): (x: number, z: number) => number {
  const flat = () => 0;
  const pillar = body({ ...shape, top: () => 1000, crown: flat, tuck: flat, hollow: flat });
  return (x, z) => pillar(x, 500, z);
}
