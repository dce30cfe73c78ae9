import { common, drum, type Field, moved, plate } from "../sculpt/field";
import type { Piece } from "../sculpt/pieces";
import { BASE_TOP, type Blank } from "./blank";

type Spot = readonly [x: number, z: number];

export interface Underside extends Blank {
  /** Height of the base plate. The feet are at 0. */
  readonly ground: number;
  readonly sensor: number; // its z position
  readonly button?: { readonly name: string; readonly at: Spot };
  readonly slider?: Spot;
  /** Positions where the front foot ends and the rear one starts. */
  readonly feet: readonly [front: number, back: number];
}

const BUTTON = 3.6;

/** Returns everything that is visible when the mouse is upside down. */
export function undersidePieces(mouse: Underside): Piece[] {
  const { ground, sensor, button, slider } = mouse;
  return [
    { name: "BASE", surface: "Base", solid: base(mouse), step: 0.24 },
    { name: "FEET", surface: "Feet", solid: feet(mouse), step: 0.3, error: 0.05 },
    { name: "SENSOR", surface: "Glass", solid: lens, step: 0.15, at: [0, ground + 1.4, sensor] },
    ...(button
      ? [
          {
            name: button.name,
            surface: "Key",
            solid: cap,
            step: 0.18,
            at: [button.at[0], ground, button.at[1]] as const,
          },
        ]
      : []),
    ...(slider
      ? [
          {
            name: "MODE-SWITCH",
            surface: "Key",
            solid: knob,
            step: 0.15,
            at: [slider[0], ground, slider[1]] as const,
          },
        ]
      : []),
  ];
}

function base({ form, ground, sensor, button, slider }: Underside): Field {
  const holes: Field[] = [moved(drum("y", 4.4, 1.4, 0.2), 0, ground, sensor)];
  if (button) holes.push(moved(drum("y", BUTTON + 0.25, 2), button.at[0], ground, button.at[1]));
  if (slider) holes.push(track(slider, ground));
  return (x, y, z) => {
    const flat = common(form(x, y, z) + 0.15, Math.max(y - BASE_TOP, ground - y), 0.35);
    let open = Number.POSITIVE_INFINITY;
    for (const hole of holes) open = Math.min(open, hole(x, y, z));
    return common(flat, -open, 0.3);
  };
}

/** A button that is slightly curved for a fingertip. */
const cap: Field = (x, y, z) =>
  common(Math.hypot(x, z) - BUTTON, Math.max(-y + 0.25 - 0.02 * (x * x + z * z), y - 2.4), 0.3);

/** A ribbed slider at the front end of its track. */
const knob: Field = (x, y, z) =>
  common(plate(x, z + 2.6, 1.9, 1.9, 0.5), Math.max(-y + 0.15 + 0.16 * Math.cos(5.2 * z), y - 1.5), 0.2);

function track([x, z]: Spot, ground: number): Field {
  return (a, y, c) => Math.max(plate(a - x, c - z, 2.3, 5, 0.9), Math.abs(y - ground) - 1.3);
}

/** Returns the feet: two along the outline in front and behind, and one around the sensor. */
function feet({ plan, feet: [front, back], sensor }: Underside): Field {
  return (x, y, z) => {
    if (y > 4) return y - 1;
    const inset = plan(x, z);
    const band = Math.max(inset + 4.5, -inset - 10.5);
    const ends = Math.min(common(band, z - front, 2.2), common(band, back - z, 2.2));
    const eye = Math.abs(Math.hypot(x, z - sensor) - 7.3) - 1.7;
    return common(Math.min(ends, eye), Math.max(-y, y - 0.9), 0.3);
  };
}

/** A black disc with a small lens next to its center. */
const lens: Field = (x, y, z) => {
  const disc = Math.max(Math.hypot(x, z) - 4.6, Math.abs(y) - 0.5);
  return Math.min(disc, Math.hypot(x, y + 0.1, z - 0.6) - 1.3);
};
