/*
 * Builds the 75-key board with its knob and strap, and draws the pictures for its second finish.
 * The plan and the keys are made once and shared by the model and the cap pictures, so the
 * pictures and the caps that show them follow the same layout. The finishes differ only in the
 * color function given to `capPicture` and in the two strap colors.
 */
import type { Model } from "../gltf";
import { type CapColors, capPicture, printed } from "./atlas";
import { innerParts, innerSurfaces, KNOB_SURFACES, knobPart, part } from "./body";
import { boardKeys, capNode } from "./caps";
import { keyboardCase } from "./case";
import { material, ORANGE } from "./colors";
import { underKnob } from "./knob-shadow";
import { isLetter } from "./legends";
import { boardPlan, knobPlace, type PlannedKey } from "./plan";
import { strap, strapPicture } from "./strap";

const plan = boardPlan("VE75VIRADU");
/**
 * Row 0 of this plan uses the first cap profile, the one for the farthest row.
 */
const keys = boardKeys(plan, { firstRow: 0 });

/**
 * Escape and Enter must be tested first, or they would get the dark cap of the other keys that are
 * not letters.
 */
function rilo({ code }: PlannedKey): CapColors {
  if (code === "Escape" || code === "Enter") return { cap: ORANGE, legend: "#ffffff" };
  return isLetter(code)
    ? { cap: "#6d6e71", legend: "#f1efe9", second: "#c9c7c1" }
    : { cap: "#55565a", legend: "#e6e4de" };
}

function calvane({ code }: PlannedKey): CapColors {
  return isLetter(code)
    ? { cap: "#e5e4df", legend: "#2e3a34", second: "#6c7972" }
    : { cap: "#9db0a7", legend: "#ffffff" };
}

/**
 * Caps and strap carry the first finish's pictures inside the model, on white surfaces that leave
 * the pictures' colors as they are. The shadow of the knob is stored as light on the top of the
 * case, and `lampLit` later multiplies it with the lamp's light.
 */
async function he75(): Promise<Model> {
  const shell = keyboardCase(plan, { rim: [23.5, 20], corner: 7, bevel: 1.1, tight: true });
  // Meshes refer to these surfaces by name, so a surface must be renamed in both places.
  return {
    surfaces: {
      "PBT Keycap Black": { color: 0xffffff, roughness: 0.72, texture: await capPicture(plan, keys, rilo) },
      "Case Plastic Black": { color: material("#5b5c5f"), roughness: 0.55 },
      "Case Base": { color: 0x1c1c1d, roughness: 0.7 },
      "Black Knob": { color: 0x3b3e43, roughness: 0.3, metalness: 0.8 },
      Strap_Nylon_Black: {
        color: 0xffffff,
        roughness: 0.9,
        texture: await strapPicture("#48484a", "#5c5c5f"),
      },
      ...KNOB_SURFACES,
      ...innerSurfaces(0xff5a1f),
    },
    parts: [
      {
        name: "Keycaps_Black_GRP",
        parts: keys.map((key) =>
          capNode(`Key_${key.key.code}`, key, [["PBT Keycap Black", printed(plan, key)]]),
        ),
      },
      part("Case_Top_75HE", "Case Plastic Black", underKnob(shell.top, knobPlace(plan))),
      part("Case_Bottom", "Case Base", shell.bottom),
      ...innerParts(plan, shell),
      knobPart(plan, "Knob_Volume", "Black Knob", shell),
      {
        name: "Strap",
        at: [-shell.half[0], 0, -shell.half[1] + 22],
        meshes: [["Strap_Nylon_Black", strap().band]],
      },
    ],
  };
}

export const HE75_MODELS = { "ov75-rilo-textured/ov75-rilo-textured-1-v2-optimized.glb": he75 };

/**
 * These replace the built-in pictures, so they must keep the same plan and keys.
 */
export const HE75_TEXTURES = {
  "ov75-rilo-textured/skins/calvane-keycaps.webp": () => capPicture(plan, keys, calvane),
  "ov75-rilo-textured/skins/calvane-strap.webp": () => strapPicture("#8fa39a", "#a9bab2"),
};
