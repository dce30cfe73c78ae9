import type { Part, Surface } from "../gltf";
import { lettering, letterShapes, pathData } from "../lettering";
import { join, reshape } from "../mesh";
import { rectangle, rounded } from "../outlines";
import { slab } from "../solids";
import { webpTexture } from "../texture";

/**
 * Returns a word printed on the underside, around the center of its baseline. It is upright when the front points up.
 */
export function printed(name: string, text: string, [x, z]: readonly [number, number], ground: number): Part {
  const letters = lettering(text, 1.3);
  const shapes = letterShapes(letters).map(({ outline, holes }) =>
    slab(
      outline,
      holes,
      () => ground - 0.02,
      () => ground + 0.1,
    ),
  );
  const word = reshape(join(...shapes), ([u, y, v]) => [x + letters.width / 2 - u, y, z + v], true);
  return { name, meshes: [["Print", word]] };
}

export interface Sticker {
  readonly name: string;
  readonly lines: readonly string[];
  readonly paper: Surface;
  readonly ink: Surface;
}

const [WIDTH, DEPTH] = [27, 14];
const DOTS = 18; // per millimeter

/** Returns the surface of the type label on the underside. */
export async function stickerSurface({ name, lines, paper, ink }: Sticker): Promise<Surface> {
  const text = (words: string, size: number, x: number, y: number) =>
    `<path d="${pathData(lettering(words, size), x, y)}"/>`;
  const picture = [
    `<svg xmlns="http://www.w3.org/2000/svg" width="${WIDTH * DOTS}" height="${DEPTH * DOTS}" viewBox="0 0 ${WIDTH} ${DEPTH}">`,
    `<rect width="${WIDTH}" height="${DEPTH}" fill="${hex(paper)}"/><g fill="${hex(ink)}" fill-rule="evenodd">`,
    `<circle cx="3.6" cy="3.3" r="1.18" fill="none" stroke="${hex(ink)}" stroke-width=".62"/><path d="M2.08 5.3h3.04v.62H2.08z"/>`,
    text(name, 1.7, 7, 4.4),
    ...lines.map((line, place) => text(line, 0.82, 7, 6.9 + 1.75 * place)),
    "</g></svg>",
  ].join("");
  return { ...paper, color: 0xffffff, texture: await webpTexture(picture) };
}

function hex({ color }: Surface): string {
  return `#${color.toString(16).padStart(6, "0")}`;
}

/** Returns the label, centered at a position on the center line. */
export function stickerPart(surface: string, at: number, ground: number): Part {
  const shape = slab(
    rounded({ spots: rectangle(-WIDTH / 2, at - DEPTH / 2, WIDTH / 2, at + DEPTH / 2), radius: 1.6 }),
    [],
    () => ground - 0.04,
    () => ground + 0.2,
  );
  const places = shape.points.map(([x, , z]) => [0.5 - x / WIDTH, (z - at) / DEPTH + 0.5] as const);
  // Its thin edge gets the same shading as its face. Otherwise it would look like a line.
  return { name: "LABEL", meshes: [[surface, { ...shape, places, crease: 180 }]] };
}
