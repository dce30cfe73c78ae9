import { eased } from "../sculpt/curve";
import { common, drum, ellipse, type Field, plate } from "../sculpt/field";
import { rounded } from "../sculpt/rounded";
import { tabulated } from "../sculpt/tabulated";

/**
 * Size of an ear cup in millimeters. x points away from the head, y up and z to the front, all from the center of the
 * plane with the cushion.
 */
export const [HALF_HEIGHT, HALF_DEPTH, THICKNESS] = [49, 40, 26];
const SQUARENESS = 2.6;
/** Position where the shell meets the ring that holds the cushion. */
const SEAM = 7.5;
/** Distance of the lid from the outline. */
const RIM = 9;
/** Distance of the lid below the rim around it. */
const LID_DEPTH = 0.35;
/** Position of the two screws that the cup turns on. */
const PIVOT = { x: 12, y: 13 } as const;

/** Returns the distance from the cup's outline, as seen from the side. */
export function outline(y: number, z: number): number {
  return ellipse(y, z, HALF_HEIGHT, HALF_DEPTH, SQUARENESS);
}

/** Returns the height of the cup near its center, where the rounded edges don't matter. */
function crown(y: number, z: number): number {
  return THICKNESS - 0.0014 * (y * y + z * z);
}

/** Returns the height of the lid. */
export function lidHeight(y: number, z: number): number {
  return crown(y, z) - LID_DEPTH;
}

/** Returns the cup's outer shape before it is cut into parts. */
export function cupForm(): Field {
  const form = rounded(
    (x, y, z) => [
      [outline(y, z), 9],
      [x - crown(y, z), 9],
      [-x - 1, 3],
    ],
    2.3,
  );
  return tabulated(
    form,
    [-4, -HALF_HEIGHT - 3, -HALF_DEPTH - 3],
    [THICKNESS + 3, HALF_HEIGHT + 3, HALF_DEPTH + 3],
    1,
  );
}

export function housing(form: Field, holes: Field): Field {
  return (x, y, z) => {
    const outside = form(x, y, z);
    const recess = Math.max(outline(y, z) + RIM, THICKNESS - 9 - x);
    const pocket = Math.max(holes(x, y, z), -outside - 2.5);
    return common(outside, Math.max(SEAM + 0.2 - x, -recess, -pocket), 0.4);
  };
}

export function ring(form: Field): Field {
  return (x, y, z) => common(form(x, y, z) + 0.7, x - SEAM + 0.2, 0.4);
}

/** Returns the lid on the outside, a little below the rim around it. */
export function lid(form: Field): Field {
  return (x, y, z) =>
    common(Math.max(form(x, y, z) + LID_DEPTH, THICKNESS - 8 - x), outline(y, z) + RIM + 0.45, 0.5);
}

/** Returns the soft cushion. It is thicker behind the ear and has a seam around it. */
export function cushion(): Field {
  const soft = rounded((x, y, z) => {
    const across = Math.abs(outline(y, z) + 10.7);
    return [
      [across - 10.9, 9.8],
      [-x - 19 + 0.05 * z, 9.5],
      [x + 0.6, 4],
    ];
  }, 2.15);
  const box = [
    [-26, -HALF_HEIGHT - 3, -HALF_DEPTH - 3],
    [3, HALF_HEIGHT + 3, HALF_DEPTH + 3],
  ] as const;
  const form = tabulated(soft, ...box, 1);
  return (x, y, z) => {
    const outside = form(x, y, z);
    const strength = eased(-5, -11, x);
    if (strength === 0 || Math.abs(outside) > 3) return outside;
    const from = outline(y, z) + 4.2;
    const seam = 0.75 * Math.exp(-((from / 0.55) ** 2));
    const around = Math.atan2(y / HALF_HEIGHT, z / HALF_DEPTH);
    const folds = 0.14 * Math.cos(around * 48) * Math.exp(-((from / 3.2) ** 2));
    return outside + strength * (seam + folds);
  };
}

/** The cloth in front of the speaker. */
export const cloth: Field = (x, y, z) =>
  common(outline(y, z) + 15, Math.abs(x + 2.2 + 0.0012 * (y * y + z * z)) - 1.4, 0.5);

/** The fork that holds the cup in front and behind, and its joint with the arm. */
export const yoke: Field = (x, y, z) => {
  const across = Math.abs(outline(y, z) - 3.2) - 1.7;
  const narrowing = 4.9 - 0.02 * Math.max(0, HALF_HEIGHT - y);
  const fork = common(across, Math.max(Math.abs(x - PIVOT.x) - narrowing, PIVOT.y - y), 0.9);
  const eye = common(across, Math.hypot(x - PIVOT.x, y - PIVOT.y) - 6, 0.9);
  const joint = common(
    plate(x - PIVOT.x, z, 4.8, 9 - 0.12 * (y - HALF_HEIGHT), 3.5),
    Math.abs(y - HALF_HEIGHT - 7) - 5.5,
    1.6,
  );
  return -common(-Math.min(fork, eye), -joint, 4.5);
};

/** The screws that the cup turns on. */
export const screws: Field = (x, y, z) => {
  const out = Math.abs(z) - HALF_DEPTH - 4.6;
  const head = drum("z", 3.2, 1.2, 0.4)(x - PIVOT.x, y - PIVOT.y, out);
  return Math.max(head, -Math.max(Math.abs(y - PIVOT.y) - 0.45, 0.6 - out));
};
