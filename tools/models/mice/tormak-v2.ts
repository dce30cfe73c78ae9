/*
 * Describes a mouse with separate main buttons, a ridge behind the wheel and lit strips, again as
 * fields that are negative inside. `pieces` derives variants of one blank, with grip dots or a
 * raised surface, and cuts them with shared areas: a field that opens the shell also shapes the
 * part that goes there. `surfaces` draws one color gradient for the lit parts, and `places`
 * decides which point of a part gets which color of it. The surface names in the three must match.
 */
import type { Surface } from "../gltf";
import { curve, eased } from "../sculpt/curve";
import { common, type Field, plate } from "../sculpt/field";
import type { Piece } from "../sculpt/pieces";
import { webpTexture } from "../texture";
import {
  BASE_TOP,
  blank,
  buttonArea,
  core,
  fromAbove,
  halves,
  inlay,
  palmMark,
  shellPart,
  wheelSlot,
} from "./blank";
import type { BodyShape } from "./body";
import type { Mouse } from "./mouse";
import { portHole, portPiece } from "./port";
import { sideKeyParts, sideKeys, sideOpening } from "./side-keys";
import { undersidePieces } from "./underside";
import { glowRing, hub, tyre, wheelPiece } from "./wheel";

const SHAPE: BodyShape = {
  top: curve([-63, 19.5], [-45, 26.5], [-25, 34.6], [-5, 40.6], [12, 42.8], [30, 40.2], [48, 31], [63, 18]),
  crown: curve([-63, 3], [-20, 4.4], [20, 5.6], [63, 7]),
  hollow: curve([-75, 1.5], [-50, 1.3], [-25, 0.7], [-5, 0], [30, 0]),
  side: curve([-63, 30.5], [-45, 31.6], [-22, 30.6], [0, 30.8], [20, 33], [38, 34.3], [52, 33], [63, 30]),
  tuck: curve([-63, 2], [-10, 4.5], [20, 4], [63, 3]),
  front: -63.5,
  back: 63,
  bow: [3.5, 8],
  rounding: { top: 15, side: curve([-63, 10], [0, 12], [63, 22]), front: 8, back: 42, ground: 4 },
  fullness: 2.4,
};
const LIP = curve([-68, 12], [-52, 17], [-38, 23.5], [-25, 30], [-10, 34.2], [8, 35.8], [24, 35.5]);
/**
 * The negative `lean` tilts the ends toward the front as they rise: 4 above the middle they are
 * 1.4 farther forward.
 */
const KEYS = {
  low: curve([-24, 25.2], [-6, 25.4], [15, 26.2], [28, 27.2]),
  high: curve([-24, 28.6], [-6, 31.6], [15, 33], [28, 32]),
  ends: [-22.5, 4.5, 26],
  lean: -0.35,
  corner: 1.3,
  rise: curve([-24, 0.5], [-8, 1.3], [14, 1.4], [28, 0.6]),
} as const;
const WHEEL = { at: [0, 22.6, -39], radius: 12, width: 6.6, ribs: 30 } as const;
const PORT = [7, SHAPE.front] as const;
/** Small raised dots where the thumb and the ring finger hold the mouse. */
const GRIP = {
  low: curve([-30, 15], [0, 11.5], [34, 15]),
  high: curve([-30, 19], [0, 22.4], [34, 21]),
  pitch: 2.5,
};
/** Position of the cut between the two buttons on the ridge behind the wheel. */
const RIDGE_CUT = -9.5;
const GROUND = 0.6;

/**
 * Returns how far the surface is raised at this height and depth, or 0 outside the grip area and
 * between the dots. x isn't needed, so both sides get the same dots.
 */
function grip(y: number, z: number): number {
  // The distance to the nearest border. Dividing by 3 makes the dots grow more slowly along z:
  // they reach full size 12 from the front and back ends, but 4 from the lower and upper ones.
  const edge = Math.min(y - GRIP.low(z), GRIP.high(z) - y, (z + 27) / 3, (33 - z) / 3);
  if (edge <= 0) return 0;
  // Rows are 2.5 * 0.87 = 2.175 apart, and every second one is shifted by half a pitch, so the
  // dots are staggered. Row 7 is at height 15.225 and has a dot at z 1.25, where `along` is
  // exactly 1.
  const row = Math.round(y / (GRIP.pitch * 0.87));
  const across = y - row * GRIP.pitch * 0.87;
  const along = z / GRIP.pitch + (row % 2) / 2;
  const away = Math.hypot(across, (along - Math.round(along)) * GRIP.pitch);
  const size = 0.35 + 0.5 * eased(0, 4, edge); // smaller near the edge
  // A rounded cap that falls to 0 at the distance `size`. The largest dots have a radius of 0.85
  // and a height of 0.34. With a pitch of 2.5 they don't touch.
  return 0.4 * size * Math.max(0, 1 - (away / size) ** 2);
}

function pieces(): Piece[] {
  const mouse = blank(SHAPE);
  const dotted = { ...mouse, form: (x: number, y: number, z: number) => mouse.form(x, y, z) - grip(y, z) };
  const buttons = buttonArea(10, 5, LIP, 2);
  const slot = wheelSlot(WHEEL.at[2], 13);
  // Reaches from z -28 to 2 and narrows toward the back: half the width is 6.05 at the front end
  // and 5.15 at the rear one.
  const ridge = fromAbove((x, z) => plate(x, z + 13, 5.6 - 0.03 * (z + 13), 15, 2.4));
  const opening = sideOpening(KEYS);
  const port = portHole(...PORT);
  /** The band around the lower end of the palm, from one side to the other. */
  const band: Field = (_x, y, z) => common(Math.abs(y - 8.6 + 0.04 * Math.max(0, 60 - z)) - 1.5, 22 - z, 1.4);
  // The strip rises toward the back: its middle is at height 5.6 at z -56 and at 12 at z -24.
  const strip: Field = (_x, y, z) =>
    common(Math.abs(y - 10.8 - 0.2 * (z + 30)) - 1.4, Math.max(-56 - z, z + 24), 1.3);
  // Shrinks an area by 0.95 on each side. The strip, 2.8 high, gets a light 0.9 high behind its
  // frosted cover.
  const inner =
    (area: Field): Field =>
    (x, y, z) =>
      area(x, y, z) + 0.95;
  const clicks: Field = (x, y, z) =>
    halves(x, Math.max(buttons(x, y, z), common(-slot(x, y, z), -ridge(x, y, z), 0.8)));
  // Everything outside the joined openings. The added 0.15 makes the openings for the band and the
  // strip smaller than the fields of their covers, so the two overlap at the edge.
  const shell: Field = (x, y, z) =>
    -Math.min(
      buttons(x, y, z),
      y - BASE_TOP,
      opening(x, y, z),
      port(x, y, z),
      band(x, y, z) + 0.15,
      strip(x, y, z) + 0.15,
      ridge(x, y, z),
    );
  const raised = { ...mouse, form: (x: number, y: number, z: number) => mouse.form(x, y, z) - 0.7 };
  // The second value is 0 at the cut and negative everywhere else, so the cut has no width of its
  // own. The notch comes from the rounding of 0.8.
  const dpi: Field = (x, y, z) => common(ridge(x, y, z), -Math.abs(z - RIDGE_CUT), 0.8);
  return [
    shellPart(mouse, clicks, { name: "CLICKS_BJ", surface: "Shell" }),
    shellPart(dotted, shell, { name: "SHELL", surface: "Shell" }),
    shellPart(
      raised,
      dpi,
      { name: "CASE_BUTTONS_TOP", surface: "Side keys" },
      { depth: 3, edge: 0.6, gap: 0.25 },
    ),
    { name: "BUTTONS_SIDE", ...sideKeyParts(mouse, KEYS, sideKeys(KEYS)) },
    inlay(mouse, palmMark(36, 13), { name: "CASE_BACK_RGB", surface: "Logo" }, 0.03, 0.03),
    inlay(mouse, inner(band), { name: "CASE_EDGE_BACK_RGB", surface: "Light" }, 0.12, 0.2),
    inlay(mouse, band, { name: "CASE_EDGE_BACK", surface: "Frost" }, -0.1, 0.2),
    inlay(mouse, inner(strip), { name: "LED_FRONT_SIDE_RGB", surface: "Light" }, 0.12, 0.2),
    inlay(mouse, strip, { name: "LED_FRONT_SIDE", surface: "Frost" }, -0.1, 0.2),
    core(mouse, slot, WHEEL.at[2], port),
    wheelPiece(WHEEL, { name: "WHEEL_RUBBER", surface: "Rubber" }, tyre(WHEEL)),
    wheelPiece(WHEEL, { name: "WHEEL_MT", surface: "Frost" }, hub(WHEEL)),
    wheelPiece(WHEEL, { name: "WHEEL_RGB", surface: "Light" }, glowRing(WHEEL)),
    portPiece(...PORT),
    ...undersidePieces({ ...mouse, ground: GROUND, sensor: -4, feet: [-42, 42] }),
  ];
}

/** Colors from the front to the back if no lighting is set. */
const COLORS = ["#ff5a1f", "#ff2d6f", "#8a3dff", "#2f7bff"];

async function surfaces(): Promise<Record<string, Surface>> {
  // The four colors get the offsets 0, 1/3, 2/3 and 1. At least two colors are needed, because one
  // would divide by 0.
  const stops = COLORS.map(
    (color, place) => `<stop offset="${place / (COLORS.length - 1)}" stop-color="${color}"/>`,
  );
  const glowTexture = await webpTexture(
    `<svg xmlns="http://www.w3.org/2000/svg" width="256" height="8"><linearGradient id="a">${stops.join("")}</linearGradient><rect width="256" height="8" fill="url(#a)"/></svg>`,
  );
  const light: Surface = { color: 0x222222, roughness: 0.4, glow: 0xffffff, glowTexture };
  return {
    Light: light,
    Logo: light,
    Frost: { color: 0x3a3a3b, roughness: 0.5 },
  };
}

export const TORMAK_V2: Mouse = {
  pieces,
  sticker: { name: "TORMAK V2", lines: ["Wired gaming mouse", "5 V  500 mA"], at: 24, ground: GROUND },
  surfaces,
  places: {
    // Spreads the gradient over the length of the mouse: z -63 gives 0, 0 gives 0.5 and 63 gives
    // 1. The front strip, from -56 to -24, therefore shows only about 0.06 to 0.31 of it.
    Light: ([, , z]) => [(z + 63) / 126, 0.5],
    // Fits the whole gradient into 22 millimeters, at a slant: 5 to the side change the color as
    // much as 3 to the back. At x 0 it runs from z 25 to 47.
    Logo: ([x, , z]) => [(z + 0.6 * x - 25) / 22, 0.5],
  },
};
