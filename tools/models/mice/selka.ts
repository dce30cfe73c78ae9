/*
 * Describes a mouse as fields, which are functions of a position that are negative inside a solid
 * and positive outside. `pieces` makes a blank from `SHAPE`, defines the openings as fields of
 * their own, and combines both into named parts. Openings and the parts that fill them come from
 * the same constants, so a changed number moves both. Lengths are in millimeters, y is the height,
 * and z grows from the front to the back.
 */
import { curve, eased } from "../sculpt/curve";
import { common, type Field } from "../sculpt/field";
import type { Piece } from "../sculpt/pieces";
import { BASE_TOP, blank, core, inlay, palmMark, shellPart, wheelSlot } from "./blank";
import type { BodyShape } from "./body";
import { printed } from "./label";
import type { Mouse } from "./mouse";
import { portHole, portPiece } from "./port";
import { sideKey, sideKeyParts, sideOpening } from "./side-keys";
import { undersidePieces } from "./underside";
import { hub, tyre, wheelPiece } from "./wheel";

const SHAPE: BodyShape = {
  top: curve([-58, 16.5], [-42, 22.8], [-24, 30], [-6, 35.8], [10, 37.8], [28, 35], [44, 27], [58, 15.5]),
  crown: curve([-58, 3.4], [-20, 5.4], [20, 7], [58, 8]),
  hollow: curve([-75, 0.8], [-50, 0.7], [-25, 0.3], [-5, 0], [30, 0]),
  side: curve([-58, 28.6], [-42, 29.8], [-20, 28.6], [0, 28.2], [20, 30], [36, 31], [48, 30], [58, 27]),
  tuck: curve([-58, 2], [-10, 5], [20, 4], [58, 3]),
  front: -59,
  back: 58,
  bow: [6, 9],
  rounding: { top: 20, side: curve([-58, 11], [0, 17], [58, 26]), front: 10, back: 42, ground: 5 },
  fullness: 2.35,
};
/**
 * Pairs of z and height for the slits below the main buttons. The round hole at the end of each
 * slit also takes its height from here.
 */
const LIP = curve([-66, 10], [-50, 12.6], [-38, 17.2], [-25, 24.2], [-14, 27.4], [-5, 28.6], [8, 29]);
/**
 * The cut at -7 is 0.5 wide, so at middle height the front button ends at -7.25 and the rear one
 * starts at -6.75.
 */
const KEYS = {
  low: curve([-26, 17.6], [-12, 18.6], [4, 20.4], [14, 21.6]),
  high: curve([-26, 22.2], [-12, 24.8], [4, 26.6], [14, 26.2]),
  ends: [-25, -7, 11],
  lean: 0.2,
  corner: 2.2,
  rise: curve([-26, 0.5], [-12, 1.2], [2, 1.3], [14, 0.6]),
} as const;
const WHEEL = { at: [0, 19.2, -33.5], radius: 11.2, width: 6.4, ribs: 26 } as const;
/**
 * Height and front, in the order of the parameters of `portHole` and `portPiece`. Both get the
 * same values, so the sleeve stays in its opening.
 */
const PORT = [6.7, SHAPE.front] as const;
/** Position where the main buttons bend. They are part of the shell. */
const HINGE = -5.8;
const GROUND = 1;
/**
 * Both are [x, z]. The underside, the printed words and the status light use them, so these move
 * together.
 */
const [BUTTON, SLIDER] = [
  [15, -6.4],
  [-15, -6.4],
] as const;

function pieces(): Piece[] {
  const mouse = blank(SHAPE);
  const slot = wheelSlot(WHEEL.at[2], 12.4);
  /** Returns half the width of the dark band that runs from the front over the wheel to the back. */
  const halfBand = (z: number) => 2.6 + 4.2 * eased(-61, -46, z) - 5 * eased(-24, 6, z);
  const band: Field = (x, y, z) => common(Math.abs(x) - halfBand(z), Math.max(z - 8, 10 - y), 1.7);
  /** The slits along the buttons. They end in round holes, so that the shell doesn't tear. */
  const slit: Field = (_x, y, z) =>
    Math.min(
      Math.max(Math.abs(y - LIP(z)) * 0.93 - 0.05, z - HINGE),
      Math.hypot(y - LIP(HINGE), z - HINGE) - 0.4,
    );
  // The three factors keep the groove close to the hinge, above the end of the slit and away from
  // the middle. It is at most 0.55 deep.
  const groove = (x: number, y: number, z: number) =>
    0.55 * eased(0.62, 0, Math.abs(z - HINGE)) * eased(-0.4, 0.2, y - LIP(HINGE)) * eased(1, 2, Math.abs(x));
  const grooved = {
    ...mouse,
    // Adding to `form` moves the surface inward. The groove is a dent and not one of the openings,
    // so the buttons stay joined to the shell.
    form: (x: number, y: number, z: number) => mouse.form(x, y, z) + groove(x, y, z),
  };
  const opening = sideOpening(KEYS);
  const port = portHole(...PORT);
  // The minimum joins all openings, and the minus sign keeps what is outside them. `y - BASE_TOP`
  // is negative below the base's top, so the shell ends there.
  const shell: Field = (x, y, z) =>
    -Math.min(band(x, y, z), slot(x, y, z), slit(x, y, z), y - BASE_TOP, opening(x, y, z), port(x, y, z));
  const sunk = { ...mouse, form: (x: number, y: number, z: number) => mouse.form(x, y, z) + 0.25 };
  // Fills the band that the shell leaves open, except for the wheel slot. `sunk` puts it 0.25
  // lower than the blank's surface.
  const spine: Field = (x, y, z) => Math.max(band(x, y, z), -slot(x, y, z));
  return [
    shellPart(grooved, shell, { name: "SHELL-MAIN", surface: "Shell" }),
    shellPart(sunk, spine, { name: "SPINE", surface: "Gloss" }, { gap: 0.1, edge: 0.25 }),
    { name: "SIDE-KEY-1", ...sideKeyParts(mouse, KEYS, sideKey(KEYS, "forward")) },
    { name: "SIDE-KEY-2", ...sideKeyParts(mouse, KEYS, sideKey(KEYS, "back")) },
    inlay(mouse, palmMark(33, 7.5), { name: "LOGO", surface: "Print" }, 0.03, 0.03),
    core(mouse, slot, WHEEL.at[2], port),
    wheelPiece(WHEEL, { name: "198-PIQUAN", surface: "Rubber" }, tyre(WHEEL)),
    wheelPiece(WHEEL, { name: "310-LUNZHOU", surface: "Metal" }, hub(WHEEL)),
    portPiece(...PORT),
    ...undersidePieces({
      ...mouse,
      ground: GROUND,
      sensor: -6.4,
      button: { name: "1-5_8_6_5_4", at: BUTTON },
      slider: SLIDER,
      feet: [-39, 37],
    }),
    {
      name: "STATUS-LIGHT",
      surface: "Lamp",
      // The center is at height 1.3, so the lamp reaches from 0.9 to 1.7 and sticks out 0.1 under
      // the base plate, which starts at 1.
      solid: (x, y, z) => common(Math.hypot(x, z) - 0.8, Math.abs(y) - 0.4, 0.2),
      step: 0.1,
      at: [BUTTON[0], GROUND + 0.3, BUTTON[1] + 6.2],
    },
  ];
}

export const SELKA: Mouse = {
  pieces,
  // The slider's track runs from z -11.4 to -1.4. "ON" at -12.4 and "OFF" at 0.6 are beyond its
  // two ends, and the knob is drawn at the "ON" end.
  prints: () => [
    printed("DPI-WORD", "DPI", [BUTTON[0], BUTTON[1] - 5.6], GROUND),
    printed("ON-WORD", "ON", [SLIDER[0], SLIDER[1] - 6], GROUND),
    printed("OFF-WORD", "OFF", [SLIDER[0], SLIDER[1] + 7], GROUND),
  ],
  sticker: {
    name: "SELKA",
    lines: ["Wireless gaming mouse", "5 V  300 mA  2.4 GHz"],
    at: 20,
    ground: GROUND,
  },
  // Only `Gloss` depends on the finish here. Every finish other than white gets the darker color.
  surfaces: (finish) => ({ Gloss: { color: finish === "white" ? 0x1b1b1c : 0x0d0d0e, roughness: 0.28 } }),
};
