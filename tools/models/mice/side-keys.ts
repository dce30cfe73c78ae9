import type { Curve } from "../sculpt/curve";
import { common, type Field } from "../sculpt/field";
import type { Piece } from "../sculpt/pieces";
import { type Blank, errorOf } from "./blank";

/** The two buttons on the thumb side, as seen from there: one band that is cut in two. */
export interface SideKeys {
  readonly low: Curve;
  readonly high: Curve;
  readonly ends: readonly [front: number, cut: number, back: number];
  /** Distance that the ends lean backward for each millimeter of height. */
  readonly lean: number;
  readonly corner: number;
  /** Height of the caps above the shell, from front to back. */
  readonly rise: Curve;
}

const CUT = 0.5;

/** Returns one of the buttons as a column through the thumb side. */
export function sideKey(keys: SideKeys, which: "forward" | "back"): Field {
  const [front, cut, back] = keys.ends;
  return which === "forward" ? column(keys, front, cut - CUT / 2) : column(keys, cut + CUT / 2, back);
}

/** Returns both buttons. */
export function sideKeys(keys: SideKeys): Field {
  const [forward, back] = [sideKey(keys, "forward"), sideKey(keys, "back")];
  return (x, y, z) => Math.min(forward(x, y, z), back(x, y, z));
}

/** Returns the opening in the shell, which both buttons share. */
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

/** Returns the caps of one or both buttons. */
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
