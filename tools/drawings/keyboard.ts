/*
 * Draws any keyboard of the layout table as an SVG picture in a slanted parallel projection,
 * without perspective. The plate's keys give the outline of the case; case, caps and legends are
 * then painted over each other in that order. Shapes pass through project for their position and
 * through shade for their light, so the picture depends only on the layout and the finish.
 */
import { layoutFile } from "../layouts/layout-file";
import { LAYOUT_MODELS } from "../layouts/models";
import { type PlacedKey, placeKeys } from "../layouts/plates";
import { type Finish, shade } from "./finishes";

type Point = readonly [x: number, y: number];

const RIM = 9;
const CASE_HEIGHT = 26;
const CAP_HEIGHT = 13;
const CAP_FOOT = 4; // how far a cap's top is set back from its foot

/** Layout pixels, and a height above the board, to the picture. */
function project(x: number, y: number, height = 0): Point {
  // Height moves a point only upwards: a cap's top at 13 lies 8.06 above its foot. A step of 100
  // to the right also rises by 19, which gives the board its slant.
  return [x + 0.2 * y, -0.19 * x + 0.72 * y - 0.62 * height];
}

/** The keyboard seen from above and a little from the left, always at the same angle and scale. */
export function keyboardDrawing(modelKey: string, finish: Finish): string {
  const model = LAYOUT_MODELS.find(({ key }) => key === modelKey);
  if (!model) throw new Error(`No layout is called "${modelKey}".`);
  const keys = placeKeys(model.plate);
  const left = model.plate.left - RIM;
  const top = Math.min(...keys.map((key) => key.y)) - RIM;
  const right = Math.max(...keys.map((key) => key.x + key.width)) + RIM;
  const bottom = Math.max(...keys.map((key) => key.y + key.height)) + RIM;

  // Painted from the bottom up. Only the near and the left side are drawn, because the other two
  // face away from this viewpoint.
  const board = [
    face(frame(left, top, right, bottom, -CASE_HEIGHT), finish.body, 0.42, 9),
    side([left, bottom], [right, bottom], finish.body, 0.62),
    side([left, top], [left, bottom], finish.body, 0.5),
    face(frame(left, top, right, bottom, 0), finish.body, 1, 9),
    face(frame(left + 6, top + 6, right - 6, bottom - 6, -1), finish.plate, 1, 4),
  ];
  const caps = keys
    .toSorted((one, other) => one.y - other.y || other.x - one.x)
    .map((key) => (key.code === "RotaryKnob" ? knob(key, finish) : cap(key, finish)));
  const names = layoutFile(model).keys.map((key) => key.name);
  const legends = keys.map((key, place) => legend(key, names[place] ?? "", finish));
  return picture([...board, ...caps, ...legendGroup(legends)], frame(left, top, right, bottom, 0), finish);
}

function cap(key: PlacedKey, finish: Finish): string {
  const colour = capColour(key, finish);
  const [left, top, right, bottom] = [key.x, key.y, key.x + key.width, key.y + key.height];
  const foot = frame(left, top, right, bottom, 0);
  // The top is set back by 4 at the sides, 2 at the far edge and 4.8 at the near edge, so more of
  // the near slope shows.
  const [farLeft, farRight, nearRight, nearLeft] = frame(
    left + CAP_FOOT,
    top + CAP_FOOT * 0.5,
    right - CAP_FOOT,
    bottom - CAP_FOOT * 1.2,
    CAP_HEIGHT,
  ) as [Point, Point, Point, Point];
  const [footFarLeft, , footNearRight, footNearLeft] = foot as [Point, Point, Point, Point];
  // The foot lies under everything; then follow the left slope, the near slope and the top, each
  // lighter than the one before.
  return [
    face(foot, colour, 0.55, 4),
    face([farLeft, nearLeft, footNearLeft, footFarLeft], colour, 0.66, 2),
    face([nearLeft, nearRight, footNearRight, footNearLeft], colour, 0.74, 2),
    face([farLeft, farRight, nearRight, nearLeft], colour, 1, 5),
  ].join("");
}

/** The legends lie flat on the caps: one transform puts the whole layer there. */
function legendGroup(legends: string[]): string[] {
  // The matrix repeats the factors of project, and the origin adds the lift of CAP_HEIGHT. A
  // change to project must be made here too, or the legends leave their caps.
  const [originX, originY] = project(0, 0, CAP_HEIGHT);
  return [
    `<g transform="matrix(1 -0.19 0.2 0.72 ${originX} ${round(originY)})" font-family="sans-serif">`,
    ...legends,
    "</g>",
  ];
}

function legend(key: PlacedKey, name: string, finish: Finish): string {
  if (!name || name === "Space" || key.code === "RotaryKnob") return "";
  // Names such as "A" or "1!" count as single and show just their first character in large type.
  // "F1" starts with a capital and a word character, so it is written out in small type.
  const single = name.length <= 2 && !/^[A-Z]\w/.test(name);
  const text = single ? name.slice(0, 1).replace("<", "&lt;") : name.replace(/^[LR]-/, "");
  const [x, y] = [key.x + CAP_FOOT + 4, key.y + (single ? 15 : 13)];
  // Judges the cap by its red channel alone: "#f6f5f1" has 0xf6 and gets dark text, "#686765" has
  // 0x68 and gets light text.
  const light = Number.parseInt(capColour(key, finish).slice(1, 3), 16) > 0x90;
  return `<text x="${x}" y="${y}" font-size="${single ? 10 : 7}" fill="${light ? "#3a3a3a" : "#d8d8d8"}">${text}</text>`;
}

function capColour(key: PlacedKey, finish: Finish): string {
  return finish.keys?.[key.code] ?? finish.caps(key);
}

function knob(key: PlacedKey, finish: Finish): string {
  const [x, y] = [key.x + key.width / 2, key.y + key.height / 2];
  const radius = key.width / 2 + 1;
  // Discs stacked at growing heights, each lighter than the one below, look like a solid cylinder.
  const disc = (height: number, colour: string) => {
    const [cx, cy] = project(x, y, height);
    return `<ellipse cx="${round(cx)}" cy="${round(cy)}" rx="${radius}" ry="${round(radius * 0.76)}" transform="rotate(-9 ${round(cx)} ${round(cy)})" fill="${colour}"/>`;
  };
  const colour = finish.knob ?? finish.body;
  return (
    disc(0, shade(colour, 0.45)) +
    disc(8, shade(colour, 0.62)) +
    disc(16, shade(colour, 0.78)) +
    disc(22, colour)
  );
}

/**
 * The order is far left, far right, near right, near left; cap takes the corners apart by these
 * positions.
 */
function frame(left: number, top: number, right: number, bottom: number, height: number): Point[] {
  return [
    project(left, top, height),
    project(right, top, height),
    project(right, bottom, height),
    project(left, bottom, height),
  ];
}

function side([x1, y1]: Point, [x2, y2]: Point, colour: string, light: number): string {
  return face(
    [project(x1, y1), project(x2, y2), project(x2, y2, -CASE_HEIGHT), project(x1, y1, -CASE_HEIGHT)],
    colour,
    light,
    0,
  );
}

/** A filled outline whose corners are rounded by a stroke of the same colour. */
function face(points: readonly Point[], colour: string, light: number, corner: number): string {
  // A stroke reaches half its width beyond the path. Moving the corners inwards by that half, 4.5
  // for a corner of 9, keeps the painted shape close to the given outline.
  const inner = corner ? inset(points, corner / 2) : points;
  const fill = shade(colour, light);
  const path = inner.map(([x, y]) => `${round(x)} ${round(y)}`).join("L");
  return `<path d="M${path}Z" fill="${fill}"${corner ? ` stroke="${fill}" stroke-width="${corner}"` : ""}/>`;
}

function inset(points: readonly Point[], by: number): Point[] {
  const centre = [0, 1].map(
    (axis) => points.reduce((sum, point) => sum + (point[axis] ?? 0), 0) / points.length,
  );
  // Each coordinate moves towards the average of all corners on its own axis, which suits the
  // four-cornered shapes here.
  return points.map(([x, y]) => [
    x - Math.sign(x - (centre[0] ?? 0)) * by,
    y - Math.sign(y - (centre[1] ?? 0)) * by,
  ]);
}

function picture(shapes: string[], outline: Point[], finish: Finish): string {
  const xs = outline.map(([x]) => x);
  const ys = outline.map(([, y]) => y);
  // The outline is that of the case's top, so room is added above for what stands on it, a knob's
  // 22 being 13.64 in the picture, and below for the case, 26 * 0.62 = 16.12.
  const [x, y] = [Math.min(...xs) - 4, Math.min(...ys) - 14];
  const [width, height] = [Math.max(...xs) + 4 - x, Math.max(...ys) + CASE_HEIGHT * 0.62 + 6 - y];
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${Math.round(width)}" height="${Math.round(height)}" viewBox="${[x, y, width, height].map(round).join(" ")}" stroke-linejoin="round"><title>${finish.name}</title>${shapes.join("")}</svg>\n`;
}

function round(value: number): number {
  return Math.round(value * 10) / 10;
}
