import type { Curve } from "../sculpt/curve";
import type { Field } from "../sculpt/field";
import { rounded } from "../sculpt/rounded";

/** The outer form of a mouse in millimetres: front at -z, top at +y, standing on y = 0. */
export interface BodyShape {
  /** Height of the ridge, from front to back. */
  readonly top: Curve;
  /** How much the top falls from the ridge to 25 mm beside it, from front to back. */
  readonly crown: Curve;
  /** How deep the hollows for the fingers are, from front to back. */
  readonly hollow?: Curve;
  /** Half the width where it is widest, from front to back. */
  readonly side: Curve;
  /** How far the sides draw in towards the ground. */
  readonly tuck: Curve;
  readonly front: number;
  readonly back: number;
  /** How far front and back stand back 25 mm beside the middle. */
  readonly bow: readonly [front: number, back: number];
  /** How far from each face its edges begin to round. */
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
/** How far beside the middle a finger lies. */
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

/** The mouse's outline seen from above as a distance, the same at every height. */
export function plan(shape: BodyShape): (x: number, z: number) => number {
  const flat = () => 0;
  const pillar = body({ ...shape, top: () => 1000, crown: flat, tuck: flat, hollow: flat });
  return (x, z) => pillar(x, 500, z);
}
