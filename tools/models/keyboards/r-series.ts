/*
 * Builds a family of boards in three sizes, and separate pictures that recolor a finished model.
 * Caps and case get their colors from pictures on white surfaces, so a finish can replace a
 * picture and keep the shapes. `rSeriesCaps` and `rSeriesCase` serve both the models and the
 * separate pictures. `board` gives the model and the picture of its caps the same plan and keys,
 * which they need to fit together.
 */
import type { Model, Part } from "../gltf";
import type { Mesh, Place } from "../mesh";
import { webpTexture } from "../texture";
import { type CapColors, capPicture, printed } from "./atlas";
import { badge } from "./badge";
import { innerParts, innerSurfaces, part } from "./body";
import { type BoardKey, boardKeys, capNode } from "./caps";
import { type Case, type CaseStyle, keyboardCase } from "./case";
import { material, materialInk } from "./colors";
import { glyphs } from "./glyphs";
import { isLetter, prints } from "./legends";
import { aboveArrows, boardPlan, type Plan, type PlannedKey } from "./plan";

interface Look {
  /**
   * The colors given as text pass through `material` or `materialInk` before use. `legend` is a
   * number because it goes into the surface unchanged.
   */
  readonly shell: string;
  readonly letters: string;
  readonly others: string;
  /**
   * Only size 87 has a badge, so this color shows on no other board.
   */
  readonly badge: string;
  readonly legend: number;
  /** Factor that darkens the legends, because the viewers' lights would make dark ones pale. */
  readonly ink: number;
}

const LOOKS = {
  black: {
    shell: "#545558",
    letters: "#68696c",
    others: "#505154",
    badge: "#96999e",
    legend: 0x9ba3ad,
    ink: 0.7,
  },
  white: {
    shell: "#dcdbd7",
    letters: "#ecebe7",
    others: "#c3c6c8",
    badge: "#8f9398",
    legend: 0x555d67,
    ink: 0.4,
  },
  pink: {
    shell: "#eec3ce",
    letters: "#f4dfe4",
    others: "#e3a3b3",
    badge: "#c47f92",
    legend: 0x68545d,
    ink: 0.4,
  },
} as const satisfies Record<string, Look>;

const STYLE: CaseStyle = { rim: [23.5, 19], corner: 9, bevel: 1.8, tight: true };

interface Names {
  readonly group: string;
  readonly top: string;
  readonly bottom: string;
  readonly shell: string;
  readonly base: string;
  /**
   * `rSeries` adds the first cap a second time under this name, at the same place. The
   * configuration must hide it, or it would count as one cap too many.
   */
  readonly caps: string;
  /** Name of a hidden cap that is on top of another one. */
  readonly spare?: string;
}

const SIZES = {
  61: {
    group: "Keycaps_GRP",
    top: "Case_Top",
    bottom: "Case_Bot",
    shell: "White Case",
    base: "Case Plastic Black.old",
    caps: "PBT Keycap",
    spare: "Keycap139",
  },
  87: {
    group: "Keycaps_GRP001",
    top: "Case_Top001",
    bottom: "Case_Bot001",
    shell: "Case Plastic Top",
    base: "Case Plastic Base",
    caps: "PBT Keycap R87",
  },
  100: {
    group: "Keycaps_GRP002",
    top: "Case_Top002",
    bottom: "Case_Bot002",
    shell: "Case Plastic Black Top",
    base: "Case Plastic Black.001",
    caps: "PBT Keycap R100",
  },
} as const satisfies Record<number, Names>;

type Size = keyof typeof SIZES;

async function rSeries(size: Size, look: Look = LOOKS.black): Promise<Model> {
  // The wider type makes `spare` readable for the sizes that don't have it.
  const names: Names = SIZES[size];
  const { plan, keys } = board(size);
  const shell = keyboardCase(plan, STYLE);
  const caps = keys.map((key, place) =>
    capNode(numbered("Keycap", place), key, [[names.caps, printed(plan, key)]]),
  );
  // The legends are parts of their own, next to the caps in the same group. `place` still counts
  // keys without legends, so "KeyLightPass005" always belongs to "Keycap005", and there are gaps
  // in the numbers.
  const legends = keys.flatMap((key, place): Part[] => {
    const signs = prints(key.key, key.cap);
    return signs.length
      ? [capNode(numbered("KeyLightPass", place), key, [["Legend", glyphs(key, signs, look.ink)]])]
      : [];
  });
  return {
    surfaces: {
      [names.caps]: { color: 0xffffff, roughness: 0.76, texture: await rSeriesCaps(size, look) },
      [names.shell]: { color: 0xffffff, roughness: 0.68, texture: await rSeriesCase(look) },
      [names.base]: { color: 0x030405, roughness: 0.82 },
      Badge: { color: material(look.badge), roughness: 0.35 },
      Legend: { color: look.legend, roughness: 0.42 },
      ...innerSurfaces(0xdedcd6),
    },
    parts: [
      {
        name: names.group,
        parts: [...caps, ...legends, ...(names.spare && caps[0] ? [{ ...caps[0], name: names.spare }] : [])],
      },
      part(names.top, names.shell, pictured(shell)),
      part(names.bottom, names.base, shell.bottom),
      ...(size === 87 ? [part("Badge", "Badge", badge(shell, aboveArrows(plan)))] : []),
      ...innerParts(plan, shell),
    ],
  };
}

function rSeriesCaps(size: Size, { letters, others }: Look): Promise<Uint8Array> {
  const { plan, keys } = board(size);
  // No legend colors are given, because the legends are separate meshes. A replaced picture
  // therefore leaves them as they are.
  const colors = ({ code }: PlannedKey): CapColors => ({
    cap: isLetter(code) ? letters : others,
  });
  return capPicture(plan, keys, colors, 0.25);
}

/** Returns the picture of the case. It has one so that finishes can change its color. */
function rSeriesCase({ shell }: Look): Promise<Uint8Array> {
  // The picture has a single color, so 16 pixels are enough.
  return webpTexture(
    `<svg xmlns="http://www.w3.org/2000/svg" width="16" height="16"><rect width="16" height="16" fill="${materialInk(shell)}"/></svg>`,
  );
}

function board(size: Size): { plan: Plan; keys: BoardKey[] } {
  // The layout's name is made from the size, as in "OVR87". `boardPlan` throws if there is no such
  // layout.
  const plan = boardPlan(`OVR${size}`);
  return { plan, keys: boardKeys(plan, { firstRow: size === 61 ? 1 : 0 }) };
}

function pictured({ top, half }: Case): Mesh {
  return {
    ...top,
    places: top.points.map(([x, , z]): Place => [x / half[0] / 2 + 0.5, z / half[1] / 2 + 0.5]),
  };
}

function numbered(name: string, place: number): string {
  // Counts from one and fills up to three digits: place 0 becomes "001" and place 11 becomes
  // "012".
  return `${name}${String(place + 1).padStart(3, "0")}`;
}

/**
 * Sizes 61 and 100 have only the black model here. Their white finishes come from the pictures
 * below.
 */
export const R_SERIES_MODELS = {
  "assets/models/r-series/ovr61.glb": () => rSeries(61),
  "assets/models/r-series/ovr87-black.glb": () => rSeries(87),
  "assets/models/r-series/ovr87-white.glb": () => rSeries(87, LOOKS.white),
  "assets/models/r-series/ovr87-pink.glb": () => rSeries(87, LOOKS.pink),
  "assets/models/r-series/ovr100.glb": () => rSeries(100),
};

/**
 * Each picture of keycaps must be made for the size of its model, because the places of the caps
 * in it depend on the layout. The picture of the case is the same for both sizes.
 */
export const R_SERIES_TEXTURES = {
  "assets/models/r-series/skins/r61-white-case.webp": () => rSeriesCase(LOOKS.white),
  "assets/models/r-series/skins/r61-white-keycaps.webp": () => rSeriesCaps(61, LOOKS.white),
  "assets/models/r-series/skins/r100-white-case.webp": () => rSeriesCase(LOOKS.white),
  "assets/models/r-series/skins/r100-white-keycaps.webp": () => rSeriesCaps(100, LOOKS.white),
};
