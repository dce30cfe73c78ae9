import type { Curve } from "../sculpt/curve";
import { common, type Field } from "../sculpt/field";
import type { Piece } from "../sculpt/pieces";
import { type Blank, errorOf } from "./blank";

/** The two buttons on the thumb side, seen from there: one band with a cut through it. */
export interface SideKeys {
  readonly low: Curve;
  readonly high: Curve;
  readonly ends: readonly [front: number, cut: number, back: number];
  /** How much the ends lean back for each millimetre of height. */
  readonly lean: number;
  readonly corner: number;
  /** How far the caps stand out, from front to back. */
  readonly rise: Curve;
}

const CUT = 0.5;

/** One of the buttons as a column through the thumb side. */
export function sideKey(keys: SideKeys, which: "forward" | "back"): Field {
  const [front, cut, back] = keys.ends;
  return which === "forward" ? column(keys, front, cut - CUT / 2) : column(keys, cut + CUT / 2, back);
}

/** Both of them. */
export function sideKeys(keys: SideKeys): Field {
  const [forward, back] = [sideKey(keys, "forward"), sideKey(keys, "back")];
  return (x, y, z) => Math.min(forward(x, y, z), back(x, y, z));
}

/** The one opening in the shell for both. */
export function sideOpening(keys: SideKeys): Field {
  return column(keys, keys.ends[0], keys.ends[2]);
}

function column({ low, high, lean, corner }: SideKeys, from: number, to: number): Field {
  return (x, y, z) => {
    if (x > -5) return x + 10;
    const [bottom, top] = [low(z), high(z)];
    const leaned = z - lean * (y - (bottom + top) / 2);
    const along = Math.max(from - leaned, leaned - to) / Math.hypot(1, lean);
    return common(along, Math.max(bottom - y, y - top), corner);
  };
}

/** The caps of one or both buttons. */
export function sideKeyParts({ form }: Blank, { rise }: SideKeys, keys: Field): Omit<Piece, "name"> {
  return {
    surface: "Side keys",
    solid: (x, y, z) => {
      const outside = form(x, y, z) - rise(z);
      return common(Math.max(outside, -outside - 4), keys(x, y, z) + 0.12, 0.75);
    },
    step: 0.22,
    error: errorOf("Side keys"),
    unseen: (x, y, z) => form(x, y, z) + 1.2,
  };
}
