import type { Model, Part } from "../gltf";
import type { Mesh, Place } from "../mesh";
import { webpTexture } from "../texture";
import { type CapColours, capPicture, printed } from "./atlas";
import { innerParts, innerSurfaces, part } from "./body";
import { type BoardKey, boardKeys, capNode } from "./caps";
import { type Case, type CaseStyle, keyboardCase } from "./case";
import { glyphs } from "./glyphs";
import { isLetter, prints } from "./legends";
import { boardPlan, type Plan, type PlannedKey } from "./plan";

interface Look {
  readonly shell: string;
  readonly letters: string;
  readonly others: string;
  readonly legend: number;
}

export const LOOKS = {
  black: { shell: "#3a3b3e", letters: "#4b4c50", others: "#37383b", legend: 0x9ba3ad },
  white: { shell: "#e9e8e4", letters: "#f6f5f1", others: "#cfd1d2", legend: 0x555d67 },
  pink: { shell: "#f3c9d3", letters: "#fbe9ed", others: "#eba9ba", legend: 0x68545d },
} as const satisfies Record<string, Look>;

const STYLE: CaseStyle = { rim: [23.5, 19], corner: 9, bevel: 1.8 };

interface Names {
  readonly group: string;
  readonly top: string;
  readonly bottom: string;
  readonly shell: string;
  readonly base: string;
  readonly caps: string;
  /** A hidden cap that lies on another one. */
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

export type Size = keyof typeof SIZES;

export async function rSeries(size: Size, look: Look = LOOKS.black): Promise<Model> {
  const names: Names = SIZES[size];
  const { plan, keys } = board(size);
  const shell = keyboardCase(plan, STYLE);
  const caps = keys.map((key, place) =>
    capNode(numbered("Keycap", place), key, [[names.caps, printed(plan, key)]]),
  );
  const legends = keys.flatMap((key, place): Part[] => {
    const signs = prints(key.key, key.cap);
    return signs.length
      ? [capNode(numbered("KeyLightPass", place), key, [["Legend", glyphs(key, signs)]])]
      : [];
  });
  return {
    surfaces: {
      [names.caps]: { colour: 0xffffff, roughness: 0.76, texture: await rSeriesCaps(size, look) },
      [names.shell]: { colour: 0xffffff, roughness: 0.68, texture: await rSeriesCase(look) },
      [names.base]: { colour: 0x030405, roughness: 0.82 },
      Legend: { colour: look.legend, roughness: 0.42 },
      ...innerSurfaces(0xdedcd6),
    },
    parts: [
      {
        name: names.group,
        parts: [...caps, ...legends, ...(names.spare && caps[0] ? [{ ...caps[0], name: names.spare }] : [])],
      },
      part(names.top, names.shell, pictured(shell)),
      part(names.bottom, names.base, shell.bottom),
      ...innerParts(plan, shell),
    ],
  };
}

export function rSeriesCaps(size: Size, { letters, others }: Look): Promise<Uint8Array> {
  const { plan, keys } = board(size);
  const colours = ({ code }: PlannedKey): CapColours => ({
    cap: isLetter(code) ? letters : others,
  });
  return capPicture(plan, keys, colours, 0.25);
}

/** The case has a picture only so that a finish can change its colour. */
export function rSeriesCase({ shell }: Look): Promise<Uint8Array> {
  return webpTexture(
    `<svg xmlns="http://www.w3.org/2000/svg" width="16" height="16"><rect width="16" height="16" fill="${shell}"/></svg>`,
  );
}

function board(size: Size): { plan: Plan; keys: BoardKey[] } {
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
  return `${name}${String(place + 1).padStart(3, "0")}`;
}
