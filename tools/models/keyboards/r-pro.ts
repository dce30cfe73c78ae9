/*
 * Builds one family of boards in three sizes and two finishes with a single function. `SIZES`
 * holds the names and optional parts of a size, `LOOKS` the colors of a finish, and `rPro`
 * combines them. Legends are raised meshes here and not part of a picture: the Shift characters
 * belong to the caps, while the main characters are parts of their own. Only Escape has a picture.
 */
import type { Model, Part } from "../gltf";
import type { Mesh, Place } from "../mesh";
import { type Outline, rounded } from "../outlines";
import { slab } from "../solids";
import { webpTexture } from "../texture";
import { innerParts, innerSurfaces } from "./body";
import { type BoardKey, boardKeys, capNode } from "./caps";
import { type Case, keyboardCase } from "./case";
import { material, materialInk, ORANGE } from "./colors";
import { glyphs } from "./glyphs";
import { isLetter, prints } from "./legends";
import { lens, lensPart } from "./lens";
import { aboveArrows, boardPlan, type Plan } from "./plan";

interface Names {
  readonly layout: string;
  /**
   * The order is fixed, black before white, because `rPro` picks by index.
   */
  readonly groups: readonly [black: string, white: string];
  /**
   * Beginning of each cap's node name. The key's code and the finish's suffix follow, as in
   * "ORG-KeyA001".
   */
  readonly cap: string;
  /** Name of the upper shell. Without it, the upper shell belongs to the lower one. */
  readonly top?: string;
  readonly bottom: string;
  /** True if the group of keycaps contains the whole board. */
  readonly whole?: boolean;
  /**
   * Without this name, the board gets no light above the arrow keys.
   */
  readonly lens?: string;
}

const SIZES = {
  61: {
    layout: "VO61RPRO",
    groups: ["R61Pro_Black_GRP", "R61Pro_White_GRP"],
    cap: "R61-KEY-",
    bottom: "R61-CASE-BOTTOM",
    whole: true,
  },
  87: {
    layout: "OV87RPRO",
    groups: ["Keycaps_GRP005", "Keycaps_GRP006"],
    cap: "ORG-",
    top: "R87-CASE-TOP",
    bottom: "R87-CASE-BOTTOM",
    lens: "R87-LOGO-LENS",
  },
  100: {
    layout: "OV100RPRO",
    groups: ["Keycaps_GRP008", "Keycaps_GRP007"],
    cap: "ORG-",
    top: "Case_Top_GEO",
    bottom: "Case_Bottom_GEO",
  },
} as const satisfies Record<number, Names>;

/** Colors of the finishes. `ink` darkens the legends, because the viewers' lights would make dark ones pale. */
const LOOKS = {
  black: {
    shell: "#4d4e52",
    base: "#38393c",
    letters: "#66676c",
    others: "#4f5055",
    legend: 0xaeb6c5,
    ink: 0.8,
  },
  white: {
    shell: "#dadbda",
    base: "#c3c5c8",
    letters: "#ecebe8",
    others: "#cfd1d4",
    legend: 0x515765,
    ink: 0.4,
  },
} as const;

async function rPro(size: keyof typeof SIZES, finish: keyof typeof LOOKS): Promise<Model> {
  // The wider type lets the code read `top`, `whole` and `lens`, which some sizes leave out.
  const names: Names = SIZES[size];
  const look = LOOKS[finish];
  const suffix = finish === "white" ? "001" : "";
  const plan = boardPlan(names.layout);
  const keys = boardKeys(plan, { firstRow: size === 61 ? 1 : 0, corner: 2.2 });
  const shell = keyboardCase(plan, { rim: [23.5, 20.5], corner: 4.5, bevel: 1, tight: size !== 61 });
  const caps = keys.map((key) =>
    capNode(`${names.cap}${key.key.code}${suffix}`, key, capMeshes(key, look.ink)),
  );
  // Keeps only the main characters, since `capMeshes` has already put the second ones on the caps.
  // Keys without a main character get no part, and neither does Escape, whose picture replaces its
  // legend.
  const legends = keys.flatMap((key): Part[] => {
    const main = prints(key.key, key.cap).filter(({ second }) => !second);
    if (!main.length || key.key.code === "Escape") return [];
    return [capNode(`RPro-Legend-${key.key.code}${suffix}`, key, [["Legend", glyphs(key, main, look.ink)]])];
  });
  const body = [
    ...shellParts(names, shell, suffix),
    ...innerParts(plan, shell, suffix),
    ...(names.lens ? [lensPart(`${names.lens}${suffix}`, triangle(plan, shell))] : []),
  ];
  const group = finish === "white" ? names.groups[1] : names.groups[0];
  // "Keycaps_Emission" and "Legend" look the same but stay separate surfaces, so that the second
  // characters can glow independently of the main ones.
  return {
    surfaces: {
      "Keycap Letters": { color: material(look.letters), roughness: 0.62 },
      "Keycap Others": { color: material(look.others), roughness: 0.62 },
      Keycap_OV_DECAL: { color: 0xffffff, roughness: 0.62, texture: await decal() },
      Keycaps_Emission: { color: look.legend, roughness: 0.42 },
      Legend: { color: look.legend, roughness: 0.42 },
      "Case Plastic": { color: material(look.shell), roughness: 0.5 },
      "Case Base": { color: material(look.base), roughness: 0.75 },
      Lens: await lens(),
      ...innerSurfaces(0xff5a1f),
    },
    parts: names.whole
      ? [{ name: group, parts: [...caps, ...legends, ...body] }]
      : [{ name: group, parts: [...caps, ...legends] }, ...body],
  };
}

/**
 * Without a `top` name, both shells become two meshes of one node, called by the lower shell's
 * name.
 */
function shellParts({ top, bottom }: Names, shell: Case, suffix: string): Part[] {
  const upper = ["Case Plastic", shell.top] as const;
  const lower = ["Case Base", shell.bottom] as const;
  if (!top) return [{ name: `${bottom}${suffix}`, meshes: [upper, lower] }];
  return [
    { name: `${top}${suffix}`, meshes: [upper] },
    { name: `${bottom}${suffix}`, meshes: [lower] },
  ];
}

/** Returns a cap with its second character, which glows on its own. Escape has the maker's mark instead. */
function capMeshes(key: BoardKey, ink: number): [surface: string, mesh: Mesh][] {
  // This must come before the legends are added, or Escape would get both the mark and its text.
  if (key.key.code === "Escape") return [["Keycap_OV_DECAL", marked(key)]];
  const second = prints(key.key, key.cap).filter((print) => print.second);
  return [
    [isLetter(key.key.code) ? "Keycap Letters" : "Keycap Others", key.cap.shape],
    ...(second.length ? [["Keycaps_Emission", glyphs(key, second, ink)] as [string, Mesh]] : []),
  ];
}

/** Puts the whole picture on the top face. The skirt continues the colors of its edge. */
function marked({ cap }: BoardKey): Mesh {
  // Points on the skirt lie outside the top face and would get shares below 0 or above 1. The
  // limits keep them just inside the picture's edge: with a width of 13.3, x = 8 gives 1.1 and
  // becomes 0.98.
  const within = (share: number) => Math.min(0.98, Math.max(0.02, share));
  return {
    ...cap.shape,
    places: cap.shape.points.map(
      ([x, , z]): Place => [within(x / cap.width + 0.5), within((z - cap.center) / cap.depth + 0.5)],
    ),
  };
}

function decal(): Promise<Uint8Array> {
  // The ring and the bar stay well away from the border. The skirt repeats the colors there, so it
  // is plain orange.
  return webpTexture(
    `<svg xmlns="http://www.w3.org/2000/svg" width="128" height="128" viewBox="0 0 40 40"><rect width="40" height="40" fill="${materialInk(ORANGE)}"/><circle cx="20" cy="17.2" r="5.9" fill="none" stroke="#fff6f0" stroke-width="3.1"/><path fill="#fff6f0" d="M12.4 27.1h15.2v3.1H12.4z"/></svg>`,
  );
}

/** Returns a light in the free space above the arrow keys. */
function triangle(plan: Plan, shell: Case): Mesh {
  // `aboveArrows` throws if the layout has no arrow up key, so a size may only have a `lens` name
  // if its layout has one.
  const [x, z] = aboveArrows(plan);
  // Smaller z is farther away, so the tip points away from the typist. The triangle is 11.2 mm
  // wide and 9.4 mm deep before its corners are rounded.
  const corners: Outline = [
    [x + 5.6, z + 4.2],
    [x, z - 5.2],
    [x - 5.6, z + 4.2],
  ];
  const outline = rounded({ spots: corners, radius: 0.9, pieces: 4 });
  return slab(
    outline,
    [],
    (a, b) => shell.surface(a, b) - 1,
    (a, b) => shell.surface(a, b) + 0.2,
  );
}

/**
 * Each path is paired with its own size and finish. The model is built when the function is
 * called.
 */
export const R_PRO_MODELS = {
  "assets/models/r-pro/r61-pro-black.glb": () => rPro(61, "black"),
  "assets/models/r-pro/r61-pro-white.glb": () => rPro(61, "white"),
  "assets/models/r-pro/r87-pro-black.glb": () => rPro(87, "black"),
  "assets/models/r-pro/r87-pro-white.glb": () => rPro(87, "white"),
  "assets/models/r-pro/r100-pro-black.glb": () => rPro(100, "black"),
  "assets/models/r-pro/r100-pro-white.glb": () => rPro(100, "white"),
};
