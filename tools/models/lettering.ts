import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { create, type Font, type PathCommand } from "fontkit";
import type { Outline } from "./outlines";

const FACE = "@fontsource-variable/space-grotesk/files/space-grotesk-latin-wght-normal.woff2";
const WEIGHT = 600;
/**
 * Characters that the font doesn't have. Each is replaced by another character that is rotated clockwise by these
 * degrees.
 */
const TURNED: Readonly<Record<string, readonly [sign: string, degrees: number]>> = {
  "→": ["↑", 90],
  "←": ["↑", -90],
};

type Spot = readonly [x: number, y: number];
type Line = readonly Spot[];

export interface Lettering {
  readonly lines: readonly Line[];
  readonly width: number;
}

let face: Font | undefined;

/**
 * Returns the outlines of a text in the studio's font, with x to the right, y down and the start of the baseline at the
 * origin. `size` is the height of a capital letter. Outlines make models and pictures look the same on every computer.
 */
export function lettering(text: string, size: number): Lettering {
  face ??= openFace();
  const scale = size / face.capHeight;
  let pen = 0;
  const lines: Line[] = [];
  for (const sign of text) {
    const [drawn, degrees] = TURNED[sign] ?? [sign, 0];
    const glyph = face.glyphForCodePoint(drawn.codePointAt(0) ?? 0);
    if (!glyph.id) throw new Error(`The face has no "${sign}".`);
    const { minX, maxX, minY, maxY } = glyph.path.bbox;
    const turn = turned(degrees, [(minX + maxX) / 2, (minY + maxY) / 2]);
    for (const line of flattened(glyph.path.commands)) {
      lines.push(line.map(turn).map(([x, y]) => [(pen + x) * scale, -y * scale]));
    }
    pen += glyph.advanceWidth;
  }
  return { lines, width: pen * scale };
}

/** Returns outlines as data for an SVG path, moved to the start of the baseline. */
export function pathData({ lines }: Lettering, x: number, y: number): string {
  return lines
    .map((line) => `M${line.map(([a, b]) => `${(x + a).toFixed(2)} ${(y + b).toFixed(2)}`).join("L")}Z`)
    .join("");
}

/** Returns outlines as filled shapes with their holes, flat on the ground. */
export function letterShapes({ lines }: Lettering): { outline: Outline; holes: Outline[] }[] {
  // Outer lines and holes have opposite directions. The largest line is an outer one.
  const areas = lines.map(area);
  const outer = Math.sign(areas.reduce((best, one) => (Math.abs(one) > Math.abs(best) ? one : best), 0));
  const shapes = lines
    .filter((_, place) => (areas[place] ?? 0) * outer > 0)
    .map((outline) => ({ outline, holes: [] as Outline[] }));
  for (const hole of lines.filter((_, place) => (areas[place] ?? 0) * outer < 0)) {
    shapes.find(({ outline }) => hole[0] && inside(hole[0], outline))?.holes.push(hole);
  }
  return shapes;
}

function openFace(): Font {
  const file = createRequire(import.meta.url).resolve(FACE);
  return (create(readFileSync(file)) as Font).getVariation({ wght: WEIGHT });
}

const CURVE_PIECES = 4;

function flattened(commands: readonly PathCommand[]): Line[] {
  const lines: Spot[][] = [];
  let last: Spot = [0, 0];
  for (const { command, args } of commands) {
    const [a = 0, b = 0, x = 0, y = 0] = args;
    const line = lines.at(-1);
    if (command === "moveTo") lines.push([[a, b]]);
    else if (command === "lineTo") line?.push([a, b]);
    else if (command === "quadraticCurveTo") {
      const from = last;
      for (let piece = 1; piece <= CURVE_PIECES; piece++) {
        const t = piece / CURVE_PIECES;
        const [start, bend, end] = [(1 - t) ** 2, 2 * t * (1 - t), t * t];
        line?.push([start * from[0] + bend * a + end * x, start * from[1] + bend * b + end * y]);
      }
    } else if (command !== "closePath") throw new Error(`Unexpected curve in the face: ${command}.`);
    last = line?.at(-1) ?? [a, b];
    if (command === "moveTo") last = [a, b];
  }
  return lines.map(withoutRepeats).filter((line) => line.length > 2);
}

function withoutRepeats(line: Line): Line {
  return line.filter(([x, y], place) => {
    const [nextX, nextY] = line[(place + 1) % line.length] ?? [x, y];
    return Math.hypot(nextX - x, nextY - y) > 0.5;
  });
}

function turned(degrees: number, [middleX, middleY]: Spot): (spot: Spot) => Spot {
  const [cosine, sine] = [Math.cos((degrees * Math.PI) / 180), Math.sin((degrees * Math.PI) / 180)];
  return ([x, y]) => [
    middleX + (x - middleX) * cosine + (y - middleY) * sine,
    middleY - (x - middleX) * sine + (y - middleY) * cosine,
  ];
}

function area(line: Line): number {
  return line.reduce((sum, [x, y], place) => {
    const [nextX, nextY] = line[(place + 1) % line.length] ?? [x, y];
    return sum + x * nextY - nextX * y;
  }, 0);
}

function inside([x, y]: Spot, line: Line): boolean {
  return line.reduce((within, [ax, ay], place) => {
    const [bx, by] = line[(place + 1) % line.length] ?? [ax, ay];
    return ay > y !== by > y && x < ((bx - ax) * (y - ay)) / (by - ay) + ax ? !within : within;
  }, false);
}
