import type { Model } from "../gltf";
import { type Face, move, type Point, pick } from "../mesh";
import { type CapColors, capPicture, printed } from "./atlas";
import { innerParts, innerSurfaces, part } from "./body";
import { boardKeys, capNode } from "./caps";
import { keyboardCase } from "./case";
import { blended, material, ORANGE } from "./colors";
import { isLetter } from "./legends";
import { lidMeshes } from "./lid";
import { boardPlan, type PlannedKey } from "./plan";
import { strap, strapPicture } from "./strap";

const plan = boardPlan("DT61USQMHMHEARGB");
const keys = boardKeys(plan, { firstRow: 1 });

/** Keys of the plastic board with orange caps in every finish. */
const ORANGE_KEYS = ["Escape", "Enter"];

/** Returns the plastic board. Its caps let light through: they have a matte top and a glossy skirt. */
async function plastic61(): Promise<Model> {
  const shell = keyboardCase(plan, { rim: [23.5, 19.5], corner: 5, bevel: 0.9 });
  // The wall around the caps is dark in every finish, because a light one would be visible through the far row.
  const isWall = (face: Face) =>
    face.every((place) => {
      const [x, , z] = shell.top.points[place] as Point;
      return Math.abs(x) < plan.width / 2 + 1 && Math.abs(z) < plan.depth / 2 + 1;
    });
  const cap = { roughness: 0.7, opacity: 0.8 };
  return {
    surfaces: {
      "Keycap Translucent Matte Black": { ...cap, color: 0x555c67 },
      "Keycap Translucent Glossy Black": { ...cap, color: 0x414750 },
      "Keycap Translucent Matte Orange": { ...cap, color: 0xff5a1f },
      "Keycap Translucent Glossy Orange": { ...cap, color: 0xff5a1f },
      "Case Plastic Matte Black": { color: 0x1b1c1e, roughness: 0.78 },
      "Orange Lid": { color: material(ORANGE), roughness: 0.7 },
      "White Legend": { color: material("#ffffff"), roughness: 0.7 },
      Legend: { color: material("#8d939c"), roughness: 0.7 },
      ...innerSurfaces(0x242527), // it is visible through the caps
    },
    parts: [
      {
        name: "Keycaps_GRP",
        parts: keys.map((key) => {
          const isOrange = ORANGE_KEYS.includes(key.key.code);
          const color = isOrange ? "Orange" : "Black";
          const { top, skirt } = key.cap.parts;
          return capNode(`Key_${key.key.code}`, key, [
            [`Keycap Translucent Matte ${color}`, printed(plan, key, top)],
            [`Keycap Translucent Glossy ${color}`, printed(plan, key, skirt)],
            ...(isOrange
              ? lidMeshes(key, "Orange Lid", "White Legend")
              : lidMeshes(key, "Case Plastic Matte Black", "Legend")),
          ]);
        }),
      },
      {
        name: "Frame_Top_GRP",
        meshes: [
          ["Case Plastic Matte Black", pick(shell.top, (face) => !isWall(face))],
          ["Plate", pick(shell.top, isWall)],
        ],
      },
      part("DT61-BOTTOM-CASE_60", "Case Plastic Matte Black", shell.bottom),
      ...innerParts(plan, shell),
    ],
  };
}

/** Returns the aluminum board with its strap. */
async function aluminium61(): Promise<Model> {
  const shell = keyboardCase(plan, { rim: [23.5, 21.5], corner: 4, bevel: 2 });
  const { band, patch, bolt } = strap();
  return {
    surfaces: {
      "A Black Keycaps": { color: 0xffffff, roughness: 0.4 },
      Frame_Aluminium_Black: { color: 0x111216, roughness: 0.42, metalness: 0.7 },
      "Black Plastic Rough Smooth": { color: 0x08090a, roughness: 0.86 },
      // The edge is bright in both finishes. It makes the dark board stand out from a dark page.
      "Polished Edge": { color: material("#a9adb3"), roughness: 0.3, metalness: 0.3 },
      Strap_Nylon_White: { color: 0xffffff, roughness: 0.9 },
      "Strap_Patch.002": { color: 0x0a0a0a, roughness: 0.78 },
      "Strap_Bolt.002": { color: 0x1f2023, roughness: 0.34, metalness: 0.6 },
      ...innerSurfaces(0xb9c4da),
    },
    parts: [
      {
        name: "Keycaps_GRP",
        parts: keys.map((key) =>
          capNode(`Key_${key.key.code}`, key, [["A Black Keycaps", printed(plan, key)]]),
        ),
      },
      {
        name: "Case_Aluminium",
        meshes: [
          ["Frame_Aluminium_Black", pick(shell.top, (face) => !shell.isBevel(face))],
          ["Polished Edge", pick(shell.top, shell.isBevel)],
        ],
      },
      part("Case_Base", "Black Plastic Rough Smooth", shell.bottom),
      ...innerParts(plan, shell),
      {
        name: "Strap",
        at: [-shell.half[0], 0, -shell.half[1] + 20],
        parts: [
          part("Strap_Band", "Strap_Nylon_White", band),
          part("Strap_Patch", "Strap_Patch.002", patch),
          part("Strap_Bolt", "Strap_Bolt.002", move(bolt, -7, 16, 0)),
        ],
      },
    ],
  };
}

/**
 * Returns colors for caps without legends. The caps are visible around the lids, which have the legends. They are drawn
 * light, because the finishes multiply them.
 */
function plain(cap: string): () => CapColors {
  return () => ({ cap });
}

/** Returns the colors of an evening sky, from the left of the board to its right. */
function dusmere({ left, width, row }: PlannedKey): CapColors {
  const share = (left + width / 2) / plan.width + 0.5;
  return {
    cap: blended("#5d6a88", "#9ba8c3", share * 0.8 + (4 - row) * 0.05),
    legend: "#eef1f7",
    second: "#c3cbdc",
  };
}

function pellam({ code }: PlannedKey): CapColors {
  return isLetter(code)
    ? { cap: "#efe6d3", legend: "#463b2a", second: "#8a7a5e" }
    : { cap: "#dccba8", legend: "#463b2a" };
}

export const HE61_MODELS = {
  "vo61he-pl/vo61he-pl-optimized.glb": plastic61,
  "vo61he-al/vo61he-al-optimized.glb": aluminium61,
};

export const HE61_TEXTURES = {
  "vo61he-pl/skins/black-keycaps.webp": () => capPicture(plan, keys, plain("#d2d5da"), 0.1),
  "vo61he-pl/skins/white-keycaps.webp": () => capPicture(plan, keys, plain("#ffffff"), 0.1),
  "vo61he-pl/skins/orange-keycaps.webp": () => capPicture(plan, keys, plain("#ffa35a"), 0.1),
  "vo61he-al/skins/dusmere-keycaps.webp": () => capPicture(plan, keys, dusmere),
  "vo61he-al/skins/dusmere-strap.webp": () => strapPicture("#474d5c", "#5b6478"),
  "vo61he-al/skins/pellam-keycaps.webp": () => capPicture(plan, keys, pellam),
  "vo61he-al/skins/pellam-strap.webp": () => strapPicture("#d6c7aa", "#ebe0ca"),
};
