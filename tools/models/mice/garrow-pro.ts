/*
 * Defines one mouse as measurements and as solids cut from a single blank. Constants that several
 * parts share keep an opening and what sits in it together. The areas built from them are negative
 * inside, and each one selects the material of a part. Prints and the sticker add the text on the
 * underside.
 */
import { curve } from "../sculpt/curve";
import { type Field, plate } from "../sculpt/field";
import type { Piece } from "../sculpt/pieces";
import { BASE_TOP, blank, buttonArea, core, halves, inlay, palmMark, shellPart, wheelSlot } from "./blank";
import type { BodyShape } from "./body";
import { printed } from "./label";
import type { Mouse } from "./mouse";
import { portHole, portPiece } from "./port";
import { sideKeyParts, sideKeys, sideOpening } from "./side-keys";
import { undersidePieces } from "./underside";
import { hub, tyre, wheelPiece } from "./wheel";

/**
 * Curve points are pairs of z and value. The body must fit in ROOM, where it is tabulated. A bow
 * of 4 moves the front from z -62.5 to -58.5 at x 25.
 */
const SHAPE: BodyShape = {
  top: curve([-62, 17.5], [-45, 23.3], [-25, 30.8], [-5, 37], [12, 39.3], [30, 36.8], [48, 28], [62, 16]),
  crown: curve([-62, 2.6], [-20, 4.4], [20, 6], [62, 7]),
  hollow: curve([-75, 1.3], [-50, 1.1], [-25, 0.5], [-5, 0], [30, 0]),
  side: curve([-62, 28.6], [-45, 29.8], [-22, 28.9], [0, 28.5], [20, 30.3], [38, 31.8], [52, 31], [62, 29]),
  tuck: curve([-62, 2], [-10, 5], [20, 4], [62, 3]),
  front: -62.5,
  back: 62,
  bow: [4, 7],
  rounding: { top: 20, side: curve([-62, 13], [0, 17], [62, 24]), front: 9, back: 42, ground: 4 },
};
const LIP = curve([-66, 10.6], [-52, 14.5], [-38, 20.5], [-25, 26.3], [-10, 30], [8, 31.6], [20, 32]);
const KEYS = {
  low: curve([-30, 18.2], [-19, 18.9], [-0.5, 20.9], [10, 22.6]),
  high: curve([-30, 22.6], [-19, 25.2], [-0.5, 28], [10, 28.7]),
  ends: [-28, -10, 9],
  lean: 0.28,
  corner: 1.5,
  rise: curve([-30, 0.5], [-19, 1.2], [0, 1.3], [12, 0.6]),
} as const;
const WHEEL = { at: [0, 20, -36.5], radius: 11.6, width: 6.6, ribs: 28 } as const;
const PORT = [6.6, SHAPE.front] as const;
const GROUND = 0.6;
const [BUTTON, SLIDER] = [
  [-14.5, -5.6],
  [14.5, -5.6],
] as const;

function pieces(): Piece[] {
  const mouse = blank(SHAPE);
  // The back edge curves forward at the sides: z is 8.5 at the center and 8.5 - 4.2 = 4.3 at x 25.
  const buttons = buttonArea(8.5, -4.2, LIP, 3);
  const slot = wheelSlot(WHEEL.at[2]);
  const opening = sideOpening(KEYS);
  const port = portHole(...PORT);
  // The constant 9 counts as outside, which keeps the lamp off the right side.
  const lamp: Field = (x, y, z) => (x > 0 ? 9 : plate(z + 47, y - 11.5, 3.6, 0.7, 0.7));
  const clicks: Field = (x, y, z) => halves(x, Math.max(buttons(x, y, z), -slot(x, y, z)));
  // The minus sign selects what is left around all the cutouts. The whole button area is cut, not
  // clicks, so the shell doesn't fill the wheel slot. Adding 0.17 shrinks the lamp's cutout: a
  // lamp distance of -0.1 gives -0.07, which is still shell.
  const shell: Field = (x, y, z) =>
    -Math.min(buttons(x, y, z), y - BASE_TOP, opening(x, y, z), port(x, y, z), lamp(x, y, z) + 0.17);
  return [
    shellPart(mouse, clicks, { name: "CLICK-BUTTONS", surface: "Shell" }),
    shellPart(mouse, shell, { name: "SHELL", surface: "Shell" }),
    { name: "BUTTONS-SIDE", ...sideKeyParts(mouse, KEYS, sideKeys(KEYS)) },
    inlay(mouse, lamp, { name: "BUTTON-SWAP-CLICK", surface: "Lamp" }, -0.1, 0.2),
    inlay(mouse, palmMark(37, 8), { name: "LOGO", surface: "Print" }, 0.03, 0.03),
    core(mouse, slot, WHEEL.at[2], port),
    wheelPiece(WHEEL, { name: "WHEEL-RUBBER", surface: "Rubber" }, tyre(WHEEL)),
    wheelPiece(WHEEL, { name: "WHEEL-SKL", surface: "Metal" }, hub(WHEEL)),
    portPiece(...PORT),
    ...undersidePieces({
      ...mouse,
      ground: GROUND,
      sensor: -5.6,
      button: { name: "DPI-BUTTON", at: BUTTON },
      slider: SLIDER,
      feet: [-42, 41],
    }),
  ];
}

export const GARROW_PRO: Mouse = {
  pieces,
  // A smaller z is nearer the front, so ON at -5.6 - 6 = -11.6 is before the slider.
  prints: () => [
    printed("DPI-WORD", "DPI", [BUTTON[0], BUTTON[1] - 5.6], GROUND),
    printed("ON-WORD", "ON", [SLIDER[0], SLIDER[1] - 6], GROUND),
    printed("OFF-WORD", "OFF", [SLIDER[0], SLIDER[1] + 7], GROUND),
  ],
  sticker: {
    name: "GARROW PRO",
    lines: ["Wireless gaming mouse  PB318", "5 V  300 mA  2.4 GHz"],
    at: 22,
    ground: GROUND,
  },
};
