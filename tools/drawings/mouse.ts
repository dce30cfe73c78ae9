/*
 * Draws a mouse as an SVG picture from five measurements. Half of its outline is defined once as a
 * path, and every slice uses it twice, the second time mirrored. Slices are painted from the desk
 * upwards, and the buttons' lines, the wheel and a small key go on top.
 */
import { shade } from "./finishes";

export interface MouseShape {
  modelKey: string;
  name: string;
  /** Half widths at the buttons, the waist and the palm, and half the length. */
  front: number;
  waist: number;
  palm: number;
  length: number;
  height: number;
}

export const MICE: readonly MouseShape[] = [
  { modelKey: "PB318", name: "GARROW PRO", front: 37, waist: 35, palm: 41, length: 78, height: 30 },
  { modelKey: "TORMAK_V2", name: "TORMAK V2", front: 34, waist: 32.5, palm: 37, length: 76, height: 33 },
  { modelKey: "SELKA", name: "SELKA", front: 33, waist: 31, palm: 34, length: 70, height: 28 },
];

const LAYERS = 28;
const COLOURS = { black: "#5d5c5a", white: "#fbfaf6" };

/** The mouse as a stack of ever smaller slices, which the light reaches more and more. */
export function mouseDrawing(mouse: MouseShape, finish: keyof typeof COLOURS): string {
  const { front, waist, palm, length, height } = mouse;
  // The right half, from the front at -length to the back at length. Each curve ends at the half
  // width where the next begins: front, waist, palm, then the middle line.
  const outline = [
    `M0 ${-length}`,
    `C${front * 0.75} ${-length} ${front} ${-length * 0.86} ${front} ${-length * 0.55}`,
    `C${front} ${-length * 0.25} ${waist} ${-length * 0.3} ${waist} ${-length * 0.05}`,
    `C${waist} ${length * 0.2} ${palm} ${length * 0.15} ${palm} ${length * 0.4}`,
    `C${palm} ${length * 0.85} ${palm * 0.6} ${length} 0 ${length}`,
  ].join("");
  const colour = COLOURS[finish];
  const slices = Array.from({ length: LAYERS }, (_, layer) => {
    // Runs from 0 at the lowest slice to 1 at the highest. The size shrinks slowly at first and
    // ends at about 0.62, while the light climbs from 0.38 to 1.
    const rise = layer / (LAYERS - 1);
    const size = Math.sqrt(1 - 0.62 * rise ** 3);
    const fill = shade(colour, 0.38 + 0.62 * Math.sin((rise * Math.PI) / 2) ** 1.4);
    // SVG applies the transforms from right to left: a slice is scaled, then turned and laid down,
    // and only then lifted straight up the screen.
    return `<g transform="translate(0 ${round(-rise * height)}) ${LIE} scale(${round(size)} ${round(size * 0.98)})" fill="${fill}"><use href="#half"/><use href="#half" transform="scale(-1 1)"/></g>`;
  });
  const line = shade(colour, finish === "white" ? 0.55 : 0.4);
  // These lie at the height of the top slice but aren't scaled with it, so their positions are
  // fractions of the full length and waist.
  const details = [
    `<g transform="translate(0 ${-height}) ${LIE}" fill="none" stroke="${line}" stroke-width="1">`,
    `<path d="M0 ${-length * 0.74}V${length * 0.02}M${-waist * 0.66} ${length * 0.1}Q0 ${-length * 0.06} ${waist * 0.66} ${length * 0.1}"/>`,
    `<rect x="-5.5" y="${-length * 0.6}" width="11" height="24" rx="5.5" fill="#0b0b0b" stroke="none"/>`,
    `<rect x="-3.2" y="${-length * 0.6 + 4}" width="6.4" height="16" rx="3" fill="#3c3c3d" stroke="none"/>`,
    `<rect x="-4" y="${-length * 0.2}" width="8" height="10" rx="2.5" fill="${colour}"/>`,
    "</g>",
  ];
  return `<svg xmlns="http://www.w3.org/2000/svg" width="200" height="150" viewBox="-92 -102 184 160"><title>${mouse.name}</title><defs><path id="half" d="${outline}V${-length}Z"/></defs>${slices.join("")}${details.join("")}</svg>\n`;
}

/** Turned to the upper left and laid down, as seen from the keyboards' side. */
const LIE = "scale(1 0.78) rotate(-52)";

function round(value: number): number {
  // Three decimals are needed because the slices' scales lie between about 0.6 and 1, where tenths
  // would turn the smooth shape into steps.
  return Math.round(value * 1000) / 1000;
}
