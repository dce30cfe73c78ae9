import type { Mesh, Place, Point } from "../mesh";
import { rectangle, rounded } from "../outlines";
import { loft, ring, swept, turned } from "../solids";
import { webpTexture } from "../texture";
import { materialInk } from "./colors";

const WIDTH = 13;
const THICK = 1.3;
const REACH = 17;
const LOW = 10.6;
const HIGH = 14.6;

/** Returns a nylon loop on the left side of the case, from the wall at x 0 and centered at z 0. */
export function strap(): { band: Mesh; patch: Mesh; bolt: Mesh } {
  const radius = (HIGH - LOW) / 2;
  const turn = Array.from({ length: 9 }, (_, step): Point => {
    const angle = -Math.PI / 2 - (Math.PI * step) / 8;
    return [-REACH + radius * Math.cos(angle), LOW + radius + radius * Math.sin(angle), 0];
  });
  const path: Point[] = [
    [3, LOW, 0],
    [-REACH / 2, LOW - 0.25, 0],
    ...turn,
    [-REACH / 2, HIGH + 0.35, 0],
    [3, HIGH, 0],
  ];
  const section = rounded({
    spots: rectangle(-THICK / 2, -WIDTH / 2, THICK / 2, WIDTH / 2),
    radius: 0.5,
    pieces: 2,
  });
  const band = swept(path, section);
  const patch = loft(
    [
      [0, 0.4],
      [0, 0],
      [0.5, 0],
      [0.9, 0.4],
    ].map(([height = 0, inset = 0]) =>
      ring(
        rounded(
          { spots: rectangle(-REACH + 1.5, -WIDTH / 2 + 1.2, -3.5, WIDTH / 2 - 1.2), radius: 1.2, pieces: 3 },
          inset,
        ),
        HIGH + 0.55 + height,
      ),
    ),
  );
  return {
    band: { ...band, crease: 50, places: places(band.points) },
    patch,
    bolt: turned(
      [
        [1.9, 0],
        [1.9, 0.5],
        [1.6, 0.8],
        [0.9, 0.8],
        [0.8, 0.4],
      ],
      20,
    ),
  };
}

/** Returns texture positions that make the weave follow the band, over its outside and back along its inside. */
function places(points: readonly Point[]): Place[] {
  return points.map(([x, y, z]) => {
    const along = (x + REACH + 4) / (2 * REACH + 12);
    return [y > (LOW + HIGH) / 2 ? 1 - along : along, z / WIDTH + 0.5];
  });
}

/** Draws a woven band in two shades of a color, with a stitched edge. */
export function strapPicture(darker: string, lighter: string): Promise<Uint8Array> {
  const [dark, light] = [materialInk(darker), materialInk(lighter)];
  const weave = Array.from({ length: 64 }, (_, column) =>
    Array.from({ length: 12 }, (_, row) =>
      (column + row) % 2 ? `<rect x="${column * 8}" y="${16 + row * 8}" width="8" height="8" rx="2.5"/>` : "",
    ).join(""),
  ).join("");
  const edge = `<path d="M0 7h512M0 121h512" stroke="${light}" stroke-width="6" stroke-dasharray="10 4"/>`;
  return webpTexture(
    `<svg xmlns="http://www.w3.org/2000/svg" width="512" height="128"><rect width="512" height="128" fill="${dark}"/><g fill="${light}">${weave}</g>${edge}</svg>`,
  );
}
