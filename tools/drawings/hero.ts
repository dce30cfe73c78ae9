/*
 * Draws one keyboard in true perspective as an SVG picture. Keys are placed in layout pixels,
 * built up as rings of points in space, joined by walls, and projected to the screen only when a
 * shape is measured or written. SVG has no depth, so the order of the shapes decides what covers
 * what: far case, caps from far to near, near case. Brightness comes from the direction of a face
 * and from its place on the board.
 */
import { layoutFile } from "../layouts/layout-file";
import { LAYOUT_MODELS } from "../layouts/models";
import { type PlacedKey, placeKeys } from "../layouts/plates";

type Point3 = readonly [x: number, y: number, z: number];
type Point = readonly [x: number, y: number];

/** The eye, fitted by hand: layout pixels around the board's middle to pixels of a 1440 by 900 window. */
const EYE = { yaw: 0.2588, pitch: 0.6592, roll: 0.0592, focal: 1348, distance: 686.7 };
/**
 * The board turns about this point, and at height 0 project puts it exactly on CENTRE.
 */
const MIDDLE: Point = [317, 132];
const CENTRE: Point = [1077.1, 582.1];

const PRESSED = "KeyW";
/** 3.2 mm, at 38 layout pixels for 19.05 mm. */
const PRESS_DEPTH = 6.4;

/**
 * Scaled to length 1 so that the product in facing stays between -1 and 1. This runs while the
 * module loads, which works because unit is a hoisted function declaration.
 */
const LIGHT = unit([0.62, -0.3, 0.8]);
/** Rings of a keycap from its foot to its top: height, and how far each lies inside the key's own rectangle. */
const CAP_RINGS = [
  [-3, -0.8, 3],
  [13.4, 3.6, 5.5],
  [14.8, 4.8, 5.5],
] as const;

/** The keyboard of the landing page, in perspective, one key held down. */
export function heroDrawing(): string {
  const model = LAYOUT_MODELS.find(({ key }) => key === "VE75VIRADU");
  if (!model) throw new Error("The landing page's keyboard has no layout.");
  const names = layoutFile(model).keys.map(({ name }) => name);
  // Names belong to keys by their position in the list, so they are paired here, before sorting
  // changes the order.
  const keys = placeKeys(model.plate).map((key, place) => ({ key, name: names[place] ?? "" }));
  const caps = keys
    .toSorted((one, other) => depth(other.key) - depth(one.key))
    .map(({ key, name }) => (key.code === "RotaryKnob" ? knob(key) : cap(key, name)));
  // The part of the 1440 by 900 window that the picture shows; it reaches beyond the window's
  // right and lower edges.
  const [x, y, width, height] = [372, 344, 1400, 650];
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="${x} ${y} ${width} ${height}" stroke-linejoin="round" font-family="sans-serif">${farCase()}${caps.join("")}${nearCase()}</svg>\n`;
}

function cap(key: PlacedKey, name: string): string {
  const pressed = key.code === PRESSED;
  const sink = pressed ? PRESS_DEPTH : 0;
  const colour = pressed ? [255, 90, 31] : [250, 249, 246];
  // The inset is split unevenly from far to near: at the top ring's 4.8 a cap is set back 3.84 on
  // the far side and 5.28 on the near side. The foot's negative inset makes it slightly larger
  // than the key.
  const rings = CAP_RINGS.map(([height, inset, radius]) =>
    ring(
      key.x + inset,
      key.y + inset * 0.8,
      key.width - inset * 2,
      key.height - inset * 1.9,
      radius,
      height - sink,
    ),
  );
  const fade = falloff(key.x + key.width / 2, key.y + key.height / 2);
  // slice drops the first ring, so rings[level] is the ring just below upper.
  const walls = rings.slice(1).flatMap((upper, level) => wall(rings[level] ?? [], upper, colour, fade));
  const top = polygon(rings.at(-1) ?? [], tone(colour, fade), true);
  // 14.8 is the height of the top ring in CAP_RINGS and has to change with it. On the pressed key
  // the legend sinks to 8.4 together with the cap.
  return walls.join("") + top + legend(key, name, 14.8 - sink);
}

function knob(key: PlacedKey): string {
  // The corner radius is half the width, so a square key gives a circle, with 8 steps to a quarter
  // to make it look round.
  const disc = (height: number, inset: number) =>
    ring(
      key.x + inset,
      key.y + inset,
      key.width - inset * 2,
      key.height - inset * 2,
      key.width / 2 - inset,
      height,
      8,
    );
  const fade = falloff(key.x, key.y);
  const colour = [240, 239, 234];
  return (
    wall(disc(-3, 0), disc(17, 0), colour, fade).join("") +
    wall(disc(17, 0), disc(19, 2), colour, fade).join("") +
    polygon(disc(19, 2), tone(colour, fade))
  );
}

/** What lies behind the caps: the rim, and the dark well that they stand in. */
function farCase(): string {
  return polygon(ring(2, 2, 631, 261, 9, 3), "#c9c6bf") + polygon(ring(9, 9, 617, 247, 5, 3), "#171716");
}

/** What covers their feet: the rim and the wall on the near side. */
function nearCase(): string {
  const outer = ring(2, 2, 631, 261, 9, 3);
  const inner = ring(9, 9, 617, 247, 5, 3);
  const below = ring(2, 2, 631, 261, 9, -26);
  // Keeps the two near corners of a ring, three points each. The outer points run from right to
  // left and the reversed inner ones back again, which closes the band of the near rim.
  const near = (points: Point3[]) => points.filter(([, y]) => y > 200);
  return (
    wall(below, outer, [112, 108, 100], 0.85).join("") +
    polygon([...near(outer), ...near(inner).toReversed()], "#8f8b83")
  );
}

function legend(key: PlacedKey, name: string, height: number): string {
  if (!name || name === "Space") return "";
  const size = name.length > 3 ? 6.6 : name.length > 2 ? 7.4 : 9;
  const [x, y] = [key.x + 10, key.y + 8 + size * 0.8];
  // Projects the legend's origin and the points one pixel to the right and one down. The
  // differences are the columns of the matrix, so the text lies on the cap, with the perspective
  // within one legend left out.
  const [originX, originY] = project([x, y, height]);
  const [rightX, rightY] = project([x + 1, y, height]);
  const [downX, downY] = project([x, y + 1, height]);
  const matrix = [rightX - originX, rightY - originY, downX - originX, downY - originY].map((value) =>
    value.toFixed(3),
  );
  // The ampersand must be replaced first, or the one in "&lt;" would be escaped again.
  const text = name.replace(/&/g, "&amp;").replace(/</g, "&lt;");
  return `<text transform="matrix(${matrix.join(" ")} ${round(originX)} ${round(originY)})" font-size="${size}" font-weight="500" fill="#1c1b19">${text}</text>`;
}

/** A rectangle with round corners, level at one height, clockwise from above. */
function ring(
  x: number,
  y: number,
  width: number,
  height: number,
  radius: number,
  z: number,
  steps = 2,
): Point3[] {
  // The centre of each corner and the angle at which its arc starts. As y grows towards the
  // viewer, 180 to 270 degrees is the far left corner; with two steps it gets points at 180, 225
  // and 270.
  const corners: readonly [number, number, number][] = [
    [x + radius, y + radius, 180],
    [x + width - radius, y + radius, 270],
    [x + width - radius, y + height - radius, 0],
    [x + radius, y + height - radius, 90],
  ];
  return corners.flatMap(([cx, cy, from]) =>
    Array.from({ length: steps + 1 }, (_, step): Point3 => {
      const angle = ((from + (90 * step) / steps) * Math.PI) / 180;
      return [cx + radius * Math.cos(angle), cy + radius * Math.sin(angle), z];
    }),
  );
}

/** The faces between two rings that look at the eye. */
function wall(lower: Point3[], upper: Point3[], colour: readonly number[], fade: number): string[] {
  // Points are paired by position, so both rings need the same number of steps.
  return lower.flatMap((foot, place) => {
    const next = (place + 1) % lower.length;
    const face = [upper[place], upper[next], lower[next], foot].filter((point) => point !== undefined);
    // The corners of an outer face that looks at the eye run anticlockwise on the screen, which
    // makes the area negative. Faces turned away or seen edge-on are dropped.
    if (area(face.map(project)) >= 0) return [];
    // A face turned away from the light keeps 0.34 of the brightness, and one that looks straight
    // into it gets 1.04, both times the fade.
    return [polygon(face, tone(colour, fade * (0.34 + 0.7 * Math.max(0, facing(face)))), true)];
  });
}

function facing(face: readonly Point3[]): number {
  const [a, b, , d] = face as [Point3, Point3, Point3, Point3];
  const [u, v] = [minus(b, a), minus(d, a)];
  // The order of the product makes the normal point outwards: on a near wall, u runs left and v
  // down, which gives [0, 1, 0], towards the viewer.
  const normal = unit([u[2] * v[1] - u[1] * v[2], u[0] * v[2] - u[2] * v[0], u[1] * v[0] - u[0] * v[1]]);
  return normal[0] * LIGHT[0] + normal[1] * LIGHT[1] + normal[2] * LIGHT[2];
}

function project([x, y, z]: Point3): Point {
  const { yaw, pitch, roll, focal } = EYE;
  const [across, along] = [x - MIDDLE[0], y - MIDDLE[1]];
  const right = Math.cos(yaw) * across - Math.sin(yaw) * along;
  const near = Math.sin(yaw) * across + Math.cos(yaw) * along;
  const down = near * Math.sin(pitch) - z * Math.cos(pitch);
  // The distance along the line of sight, by which the position is divided. Nearer and higher
  // points get a smaller value and so appear larger; it must stay above 0.
  const away = EYE.distance - near * Math.cos(pitch) - z * Math.sin(pitch);
  return [
    CENTRE[0] + (focal * (Math.cos(roll) * right - Math.sin(roll) * down)) / away,
    CENTRE[1] + (focal * (Math.sin(roll) * right + Math.cos(roll) * down)) / away,
  ];
}

function depth({ x, y, width, height }: PlacedKey): number {
  // Larger means farther away. MIDDLE is left out, since a constant shift doesn't change the
  // order.
  return -(Math.sin(EYE.yaw) * (x + width / 2) + Math.cos(EYE.yaw) * (y + height / 2));
}

/** The lamp stands at the far left corner. */
function falloff(x: number, y: number): number {
  // Gives 1.04 at the layout's origin and about 0.73 at the opposite corner, x 634 and y 264.
  return 1.04 - 0.0002 * x - 0.0007 * y;
}

function tone(colour: readonly number[], light: number): string {
  return `#${colour
    .map((channel) =>
      Math.round(Math.min(255, channel * light))
        .toString(16)
        .padStart(2, "0"),
    )
    .join("")}`;
}

function polygon(points: readonly Point3[], fill: string, seam = false): string {
  let [x, y] = [0, 0];
  const steps = points.map((point) => {
    // Positions are rounded to tenths before the differences are taken, so rounding errors don't
    // add up along the path. After the lower-case m the first pair counts from 0 0 and each later
    // one from the point before.
    const [nextX, nextY] = project(point).map((value) => Math.round(value * 10)) as [number, number];
    const step = `${(nextX - x) / 10} ${(nextY - y) / 10}`;
    [x, y] = [nextX, nextY];
    return step;
  });
  return `<path d="m${steps.join(" ")}z" fill="${fill}"${seam ? ` stroke="${fill}" stroke-width=".9"` : ""}/>`;
}

/** Twice the area of an outline on the screen, positive when it turns clockwise. */
function area(points: readonly Point[]): number {
  return points.reduce((sum, [x, y], place) => {
    const [nextX, nextY] = points[(place + 1) % points.length] ?? [x, y];
    return sum + x * nextY - nextX * y;
  }, 0);
}

function minus(a: Point3, b: Point3): Point3 {
  return [a[0] - b[0], a[1] - b[1], a[2] - b[2]];
}

function unit(vector: Point3): Point3 {
  const length = Math.hypot(...vector);
  return [vector[0] / length, vector[1] / length, vector[2] / length];
}

function round(value: number): number {
  return Math.round(value * 10) / 10;
}
