import { productPicture } from "../../renderer/registry/product-picture";
import type { Picture } from "./files";
import type { Shot } from "./shot";

/**
 * The products' real colors. The lights here are softer than those of the 3D views, whose finishes have other colors.
 */
const COLORS: Readonly<Record<string, Readonly<Record<string, number>>>> = {
  black: { Shell: 0x313132, "Side keys": 0x1f1f20, Lid: 0x29292a },
  white: { Shell: 0xdedcd6, "Side keys": 0xcfcdc5, Base: 0xc4c2bb, Lid: 0xcac8c2 },
};
const SOFT_PARTS = { Leather: 0x2c2c2c, Cloth: 0x292929, Dark: 0x303031, Foam: 0x262626 };

/** Returns the pictures for a product's cards, one for each finish with its own model file. */
export function twoFinishes(
  modelKey: string,
  models: Readonly<Record<string, { readonly url: string }>>,
  shot: Omit<Shot, "model" | "finish">,
): Picture[] {
  return Object.entries(models).map(([finish, { url }]) => {
    const materials = Object.entries({ ...SOFT_PARTS, ...COLORS[finish] }).map(([name, color]) => [
      name,
      { color },
    ]);
    return {
      shot: () => ({ ...shot, model: url, finish: { materials: Object.fromEntries(materials) } }),
      files: [{ path: productPicture(modelKey, finish), mostBytes: 60_000 }],
    };
  });
}
