import type { Point } from "../mesh";
import { common, type Field } from "../sculpt/field";
import type { Piece } from "../sculpt/pieces";

/** A wheel that turns around the x axis. */
export interface Wheel {
  readonly at: Point;
  readonly radius: number;
  readonly width: number;
  readonly ribs: number;
}

/** Returns a rubber tire with a tread. */
export function tyre({ radius, width, ribs }: Wheel): Field {
  const pitch = (2 * Math.PI) / ribs;
  return (x, y, z) => {
    const round = Math.hypot(y, z);
    const turn = Math.atan2(y, z) / pitch;
    const beside = Math.abs(turn - Math.round(turn)) * pitch * radius;
    const bulge = round - radius + 0.045 * x * x;
    const side = Math.abs(x) - width / 2 + 0.06 * (round - radius + 3.4);
    const disc = common(Math.max(bulge, radius - 3.4 - round), side, 0.8);
    const groove = Math.max(beside - 0.5, radius - 0.75 - round);
    return common(disc, -groove, 0.22);
  };
}

/** Returns the inside of the wheel, which is visible next to the tire. */
export function hub({ radius, width }: Wheel): Field {
  return (x, y, z) => {
    const round = Math.hypot(y, z);
    const dish = 0.9 * Math.max(0, 1 - (round / (radius - 2.6)) ** 4);
    return common(round - radius + 2.2, Math.abs(x) - width / 2 - 0.35 + dish, 0.3);
  };
}

/** Returns a thin ring of light on both sides of the hub. */
export function glowRing({ radius, width }: Wheel): Field {
  return (x, y, z) =>
    common(Math.abs(Math.hypot(y, z) - radius + 3.1) - 0.42, Math.abs(x) - width / 2 - 0.45, 0.15);
}

export function wheelPiece({ at }: Wheel, look: Pick<Piece, "name" | "surface">, solid: Field): Piece {
  return { ...look, solid, step: 0.18, at };
}
