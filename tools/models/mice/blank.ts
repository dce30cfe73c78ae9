import type { Point } from "../mesh";
import type { Curve } from "../sculpt/curve";
import { common, type Field, plate } from "../sculpt/field";
import { mark } from "../sculpt/mark";
import type { Piece } from "../sculpt/pieces";
import { type PanelStyle, panel } from "../sculpt/seam";
import { tabulated } from "../sculpt/tabulated";
import { type BodyShape, body, plan } from "./body";

/** The shape of a mouse before it is cut into parts. */
export interface Blank {
  readonly form: Field;
  /** Returns the distance from the mouse's outline, as seen from above. */
  readonly plan: (x: number, z: number) => number;
}

/** Space that contains any mouse. */
export const ROOM: readonly [min: Point, max: Point] = [
  [-40, -2, -68],
  [40, 48, 68],
];
/** Height of the top of the base plate. */
export const BASE_TOP = 3;
/** Style of the outer parts: thickness, rounded edges, and the lines between parts. */
const PANEL: PanelStyle = { depth: 1.8, edge: 0.35, gap: 0.22 };

export function blank(shape: BodyShape): Blank {
  return { form: tabulated(body(shape), ...ROOM, 1), plan: plan(shape) };
}

/** Returns a part of the shell: the sheet of material where `area` is negative. */
export function shellPart(
  { form }: Blank,
  area: Field,
  look: Pick<Piece, "name" | "surface">,
  style: Partial<PanelStyle> = {},
): Piece {
  const own = { ...PANEL, ...style };
  return {
    ...look,
    ...outer(form, panel(form, area, own), Math.min(0.7 * own.edge, 0.24)),
    error: errorOf(look.surface),
  };
}

/** Returns how much a surface may differ from its exact shape. Highlights on glossy parts show every dent. */
export function errorOf(surface: string): number {
  return surface === "Shell" ? 0.025 : 0.008;
}

/** Returns a part that is set into the shell and rises `rise` above it. */
export function inlay(
  { form }: Blank,
  area: Field,
  look: Pick<Piece, "name" | "surface">,
  rise: number,
  edge: number,
): Piece {
  const solid: Field = (x, y, z) => {
    const outside = form(x, y, z) - rise;
    return common(Math.max(outside, -outside - 1.4), area(x, y, z), edge);
  };
  return { ...look, ...outer(form, solid, edge < 0.1 ? 0.14 : 0.18) };
}

function outer(form: Field, solid: Field, step: number): Pick<Piece, "solid" | "step" | "unseen"> {
  return { solid, step, unseen: (x, y, z) => form(x, y, z) + 1.2 };
}

/** Returns the area of the main buttons: in front of a curve over the back, and above a line along both sides. */
export function buttonArea(end: number, bow: number, lip: Curve, corner: number): Field {
  return (x, y, z) =>
    common((z - end - bow * (x / 25) ** 2) / Math.hypot(1, (2 * bow * x) / 625), (lip(z) - y) * 0.93, corner);
}

/** Cuts an area into a left and a right half, with rounded corners at the cut. */
export function halves(x: number, place: number): number {
  return common(place, -Math.abs(x), 0.6);
}

/** Returns the opening for the wheel, as seen from above. */
export function wheelSlot(z: number, halfLength = 12.6, halfWidth = 4.7): Field {
  return fromAbove((x, at) => plate(x, at - z, halfWidth, halfLength, halfWidth));
}

/** Returns an area that is drawn on the mouse from above. It doesn't affect the underside. */
export function fromAbove(place: (x: number, z: number) => number): Field {
  return (x, y, z) => Math.max(place(x, z), 10 - y);
}

/** Returns the maker's mark under the palm. */
export function palmMark(z: number, height: number): Field {
  return fromAbove((x, at) => mark(x, at - z, height));
}

/**
 * Returns the dark inside that is visible in every gap. It is open at the cable's port and around the wheel, whose z is
 * given.
 */
export function core({ form }: Blank, slot: Field, wheel: number, port: Field): Piece {
  return {
    name: "CORE",
    surface: "Core",
    solid: (x, y, z) => {
      // The opening gets narrower toward the bottom. Vertical walls would look like specks on the base from below.
      const narrow = 1 + 0.02 * (24 - y);
      const well = (slot(x * narrow, y, wheel + (z - wheel) * narrow) - 0.4) / narrow;
      return common(form(x, y, z) + 1.2, Math.max(-well, -port(x, y, z), 1.4 - y), 0.2);
    },
    step: 0.5,
    error: 0.1,
  };
}
