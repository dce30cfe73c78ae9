import { lettering, pathData } from "../lettering";
import type { Mesh, Place } from "../mesh";
import { webpTexture } from "../texture";
import { materialInk } from "./colors";
import type { Cap } from "./keycap";
import { type Print, prints } from "./legends";
import type { Plan, PlannedKey } from "./plan";

/** Colors of a keycap under the viewers' lights, as #rrggbb. */
export interface CapColors {
  readonly cap: string;
  /** Color of the legend. Without it, nothing is printed. */
  readonly legend?: string;
  readonly second?: string;
}

/** A key with its cap, which has a place in the board's picture. */
export interface PrintedKey {
  readonly key: PlannedKey;
  readonly cap: Cap;
}

const PIXELS_PER_MILLIMETER = 128 / 19;
/** Half the gap between two keys. The picture is plain outside a cap's top face. */
const MARGIN = 0.75;

/**
 * Draws the tops of all caps in one picture that looks like the board from above. Each top face fills its key's
 * rectangle, so that every finish can have its own picture for the same caps.
 */
export function capPicture(
  plan: Plan,
  keys: readonly PrintedKey[],
  colors: (key: PlannedKey) => CapColors,
  sharpness = 1,
): Promise<Uint8Array> {
  const [width, depth] = [plan.width + 2 * MARGIN, plan.depth + 2 * MARGIN];
  const scale = PIXELS_PER_MILLIMETER * sharpness;
  const cells = keys.map(({ key, cap }) => {
    const { cap: color, legend = "", second = legend } = colors(key);
    const [x, y] = [key.left + plan.width / 2 + MARGIN, key.far + plan.depth / 2 + MARGIN];
    const text = (legend ? prints(key, cap) : []).map(
      (print) => `<path fill="${materialInk(print.second ? second : legend)}" d="${outlined(print)}"/>`,
    );
    return [
      `<rect x="${x - MARGIN}" y="${y - MARGIN}" width="${key.width + 2 * MARGIN}" height="${key.depth + 2 * MARGIN}" fill="${materialInk(color)}"/>`,
      `<g transform="translate(${x} ${y}) scale(${key.width / cap.width} ${key.depth / cap.depth})">${text.join("")}</g>`,
    ].join("");
  });
  return webpTexture(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${Math.round(width * scale)}" height="${Math.round(depth * scale)}" viewBox="0 0 ${width} ${depth}">${cells.join("")}</svg>`,
  );
}

function outlined({ text, size, x, y }: Print): string {
  return pathData(lettering(text, size), x, y);
}

/** Assigns a cap's shape to its place in the picture. */
export function printed(plan: Plan, { key, cap }: PrintedKey, shape: Mesh = cap.shape): Mesh {
  const [width, depth] = [plan.width + 2 * MARGIN, plan.depth + 2 * MARGIN];
  const within = (share: number) => Math.min(1.01, Math.max(-0.01, share));
  return {
    ...shape,
    places: shape.points.map(([x, , z]): Place => {
      const across = within(x / cap.width + 0.5);
      const along = within((z - cap.center) / cap.depth + 0.5);
      return [
        (key.left + plan.width / 2 + MARGIN + across * key.width) / width,
        (key.far + plan.depth / 2 + MARGIN + along * key.depth) / depth,
      ];
    }),
  };
}
