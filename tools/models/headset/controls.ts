import { common, type Field, plate } from "../sculpt/field";
import { HALF_DEPTH } from "./cup";

/** An upright button with round ends on the rear edge of a cup. */
interface Button {
  readonly y: number;
  readonly height: number;
  readonly width: number;
}

/** Distance of the buttons from the cushion's plane. */
const LINE = 14;

export const WHEEL: Button = { y: -6, height: 14, width: 6.4 };
export const MIC_SWITCH: Button = { y: -20, height: 8.5, width: 5.2 };
export const POWER: Button = { y: -30.5, height: 5.6, width: 5.6 };
export const G_BUTTON: Button = { y: -9, height: 13, width: 5.6 };

function area({ y: middle, height, width }: Button, space: number): Field {
  return (x, y, z) =>
    z > 0 ? 20 : plate(x - LINE, y - middle, width / 2 + space, height / 2 + space, width / 2 + space);
}

/** Returns the openings for buttons. */
export function openings(...buttons: readonly Button[]): Field {
  const areas = buttons.map((button) => area(button, 0.3));
  return (x, y, z) => Math.min(...areas.map((own) => own(x, y, z)));
}

export function cap(form: Field, button: Button): Field {
  const own = area(button, 0);
  return (x, y, z) => {
    const outside = form(x, y, z) - 0.9;
    return common(Math.max(outside, -outside - 4), own(x, y, z), 0.45);
  };
}

const TEETH = 44;

/** The volume wheel. Only a part as wide as a fingertip is visible. */
export const wheel: Field = (x, y, z) => {
  const [a, b] = [y - WHEEL.y, z + HALF_DEPTH - 6.2];
  const tooth = Math.cos(TEETH * Math.atan2(a, b));
  return common(Math.hypot(a, b) - 8.85 + 0.15 * tooth, Math.abs(x - LINE) - 2.6, 0.5);
};
