import type { Point } from "../mesh";
import type { Curve } from "../sculpt/curve";
import { common, type Field, plate } from "../sculpt/field";
import { mark } from "../sculpt/mark";
import type { Piece } from "../sculpt/pieces";
import { type PanelStyle, panel } from "../sculpt/seam";
import { tabulated } from "../sculpt/tabulated";
import { type BodyShape, body, plan } from "./body";

/** A mouse before it is cut into its parts. */
export interface Blank {
  readonly form: Field;
  /** Distance from its outline seen from above. */
  readonly plan: (x: number, z: number) => number;
}

/** All mice fit in here. */
export const ROOM: readonly [min: Point, max: Point] = [
  [-40, -2, -68],
  [40, 48, 68],
];
/** Height at which the base plate ends. */
export const BASE_TOP = 3;
/** How the outer parts are made: thickness, round edges, and the lines between them. */
const PANEL: PanelStyle = { depth: 1.8, edge: 0.35, gap: 0.22 };

export function blank(shape: BodyShape): Blank {
  return { form: tabulated(body(shape), ...ROOM, 1), plan: plan(shape) };
}

/** A part of the shell: the sheet of material where `area` is below zero. */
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

/** Glossy parts show every dent in their highlights. */
export function errorOf(surface: string): number {
  return surface === "Shell" ? 0.025 : 0.008;
}

/** Something let into the shell, `rise` above it. */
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

/** Where the main buttons lie: in front of a bow over the back, and above a line along both sides. */
export function buttonArea(end: number, bow: number, lip: Curve, corner: number): Field {
  return (x, y, z) =>
    common((z - end - bow * (x / 25) ** 2) / Math.hypot(1, (2 * bow * x) / 625), (lip(z) - y) * 0.93, corner);
}

/** Cuts a place into a left and a right half, with round corners at the cut. */
export function halves(x: number, place: number): number {
  return common(place, -Math.abs(x), 0.6);
}

/** The opening for the wheel, seen from above. */
export function wheelSlot(z: number, halfLength = 12.6, halfWidth = 4.7): Field {
  return fromAbove((x, at) => plate(x, at - z, halfWidth, halfLength, halfWidth));
}

/** A place drawn on the mouse from above; the underside stays free of it. */
export function fromAbove(place: (x: number, z: number) => number): Field {
  return (x, y, z) => Math.max(place(x, z), 10 - y);
}

/** The maker's mark on the palm. */
export function palmMark(z: number, height: number): Field {
  return fromAbove((x, at) => mark(x, at - z, height));
}

/** The dark inside that shows in every gap, open at the cable's port and around the wheel, whose z is given. */
export function core({ form }: Blank, slot: Field, wheel: number, port: Field): Piece {
  return {
    name: "CORE",
    surface: "Core",
    solid: (x, y, z) => {
      // The well narrows downwards: walls seen edge-on from below would show as specks on the base.
      const narrow = 1 + 0.02 * (24 - y);
      const well = (slot(x * narrow, y, wheel + (z - wheel) * narrow) - 0.4) / narrow;
      return common(form(x, y, z) + 1.2, Math.max(-well, -port(x, y, z), 1.4 - y), 0.2);
    },
    step: 0.5,
    error: 0.1,
  };
}
