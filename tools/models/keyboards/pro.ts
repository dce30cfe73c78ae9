/*
 * Builds the models of two boards, each in two finishes. Both builders take the key positions from
 * `boardPlan`, derive the caps and the case from that plan, and return surfaces by name together
 * with parts that refer to those names. Light covers and foam are shaped from the finished case,
 * so they fit if its size changes. The names of nodes and surfaces differ between finishes and
 * must match what the viewers look up.
 */
import type { Model, Part } from "../gltf";
import { type Mesh, move } from "../mesh";
import { type Outline, rectangle, rounded } from "../outlines";
import { loft, ring, slab } from "../solids";
import { type CapColors, capPicture, printed } from "./atlas";
import { innerParts, innerSurfaces, KNOB_SURFACES, knobPart, part } from "./body";
import { boardKeys, capNode } from "./caps";
import { type Case, keyboardCase } from "./case";
import { material, ORANGE } from "./colors";
import { underKnob } from "./knob-shadow";
import { isLetter } from "./legends";
import { lens, lensPart } from "./lens";
import { lidMeshes } from "./lid";
import { boardPlan, knobPlace, type PlannedKey } from "./plan";

/** Returns the 75-size board. Its case closes around each group of keys, and a curved light is next to the knob. */
async function pro75(white: boolean): Promise<Model> {
  // The caps, the case, the picture and the knob must all come from this one plan, or they would
  // no longer line up.
  const plan = boardPlan("OV75PROV2");
  const keys = boardKeys(plan, { firstRow: 0 });
  const shell = keyboardCase(plan, { rim: [23.5, 20.5], corner: 8, bevel: 1.2, tight: true });
  const suffix = white ? "001" : "";
  const dial = knobPlace(plan);
  const [caps, top, bottom] = white
    ? ["WHT_Keycap", "OV75PRO_White_Case_Top", "OV75PRO_White_Case_Bot"]
    : ["BLK_Keycap_Dark", "OV75PRO_Black_Case_Top", "OV75PRO_Black_Case_Bot"];
  // Escape is tested first, so it is orange in both finishes. The other keys differ by `isLetter`.
  const colors = ({ code }: PlannedKey): CapColors => {
    if (code === "Escape") return { cap: ORANGE, legend: "#ffffff" };
    if (white) return { cap: isLetter(code) ? "#ebeae6" : "#cfd2d5", legend: "#2c2f33", second: "#70757c" };
    return { cap: isLetter(code) ? "#66676a" : "#505154", legend: "#f0eee9", second: "#b7b5b0" };
  };
  // The caps' surface is white because its color multiplies the picture. Any other value would
  // tint all the colors chosen above.
  return {
    surfaces: {
      [caps]: { color: 0xffffff, roughness: 0.72, texture: await capPicture(plan, keys, colors) },
      [top]: { color: material(white ? "#dddedd" : "#4c4d50"), roughness: 0.5 },
      [bottom]: { color: white ? 0x08090b : 0x151618, roughness: 0.8 },
      "Foam Silicone": { color: 0x080809, roughness: 0.92 },
      Knob: { color: white ? 0xbcc1c8 : 0x55585e, roughness: 0.28, metalness: 0.8 },
      Lens: await lens(),
      ...KNOB_SURFACES,
      ...innerSurfaces(0xff5a1f),
    },
    parts: [
      {
        name: white ? "Keycaps_GRP004" : "Keycaps_GRP003",
        parts: keys.map((key) => capNode(`Key_${key.key.code}`, key, [[caps, printed(plan, key)]])),
      },
      part(`Case_Top_ProV2${suffix}`, top, underKnob(shell.top, dial)),
      part(`Case_Bottom${suffix}`, bottom, shell.bottom),
      part(`Foam${suffix}`, "Foam Silicone", foam(shell)),
      ...innerParts(plan, shell),
      knobPart(plan, `Knob_ProV2${suffix}`, "Knob", shell),
      lensPart(`Lens_Top${suffix}`, crescent(shell, dial)),
      ...innards(suffix),
    ],
  };
}

/** Returns a thin sheet on the plate that reduces the sound. */
function foam(shell: Case): Mesh {
  // `half` is measured from the center, so the sheet ends 4 mm inside the case on each side. It is
  // 0.4 mm thick.
  const [x, z] = shell.half;
  return slab(rectangle(-x + 4, -z + 4, x - 4, z - 4), [], 11.4, 11.8);
}

/** Returns a narrow light to the right of the knob, at the height of the case. */
function crescent(shell: Case, [x, z]: readonly [x: number, z: number]): Mesh {
  const arc = (radius: number, turned: boolean) => {
    const spots = Array.from({ length: 13 }, (_, step) => {
      // The 13 steps run from -0.66 to 0.66 radians, about 38 degrees to each side. Step 6 gives
      // 0, which points right from the knob.
      const angle = ((step - 6) / 6) * 0.66;
      return [x + radius * Math.cos(angle), z + radius * Math.sin(angle)] as const;
    });
    // One arc must run backward so that the two join into a single loop. With both in the same
    // direction, the outline would cross itself.
    return turned ? spots.toReversed() : spots;
  };
  // The radii 11.7 and 10.2 make the light 1.5 mm wide.
  const outline: Outline = [...arc(11.7, true), ...arc(10.2, false)];
  // The light follows the case's surface, from 1 mm below it to 0.15 mm above, so no gap shows at
  // its edge.
  return slab(
    outline,
    [],
    (a, b) => shell.surface(a, b) - 1,
    (a, b) => shell.surface(a, b) + 0.15,
  );
}

/** Returns the parts inside the case. The viewers hide them. They are there for a view of the opened board. */
function innards(suffix: string): Part[] {
  // Each box is outlined around the origin and then moved, so `x` and `z` are its center. It
  // reaches from 5 to 6.5 mm in height. It reuses the foam's surface, so no other surface is
  // needed.
  const box = (name: string, x: number, z: number, width: number, depth: number): Part =>
    part(
      `${name}${suffix}`,
      "Foam Silicone",
      move(
        loft([
          ring(rectangle(-width / 2, -depth / 2, width / 2, depth / 2), 0),
          ring(rectangle(-width / 2, -depth / 2, width / 2, depth / 2), 1.5),
        ]),
        x,
        5,
        z,
      ),
    );
  // These places are fixed numbers and don't follow the plan, so check them if the size of the
  // board changes.
  return [
    box("Pad_1", -120, -40, 12, 12),
    box("Pad_2", 120, -40, 12, 12),
    box("Pad_3", -120, 40, 12, 12),
    box("Pad_4", 120, 40, 12, 12),
    box("Foot_1", -90, -50, 24, 8),
    box("Foot_2", 90, -50, 24, 8),
    box("Battery", 0, 20, 90, 34),
    box("Receiver", 60, -20, 18, 12),
    box("Board", 0, -20, 100, 30),
  ];
}

/**
 * Maps a key's code to the surface of its colored cap. The surfaces and the caps' meshes both read
 * the names from here, so they can't drift apart.
 */
const EMBRIN_KEYS: Readonly<Record<string, string>> = {
  Slash: "Embrin_SLASH_Translucent_Keycap",
  MetaLeft: "Embrin_WIN_Translucent_Keycap",
};
const WASD = ["KeyW", "KeyA", "KeyS", "KeyD"];

/** Returns the 61-size board, with a line of light along its left edge. */
async function pro61(finish: "embrin" | "larkhen"): Promise<Model> {
  const plan = boardPlan("VO61PRO");
  const keys = boardKeys(plan, { firstRow: 1 });
  const shell = keyboardCase(plan, { rim: [23.5, 20], corner: 6, bevel: 1.3, border: 7 });
  const larkhen = finish === "larkhen";
  const suffix = larkhen ? "001" : "";
  const [caps, top, inner] = larkhen
    ? ["Larkhen Keycap", "Larkhen Shell", "Case Plastic White Larkhen"]
    : ["Embrin Keycap", "Embrin Shell", "Embrin Base"];
  // Decides which caps get a lid. The picture's colors and the parts below both use it, because a
  // colored cap has its legends on the lid and not in the picture.
  const isColored = ({ code }: Pick<PlannedKey, "code">) =>
    larkhen ? WASD.includes(code) : Boolean(EMBRIN_KEYS[code]);
  const colors = ({ code }: PlannedKey): CapColors => {
    // The finish colors both by multiplying the picture.
    if (isColored({ code })) return { cap: "#ffffff" };
    if (larkhen) return { cap: isLetter(code) ? "#e9edf0" : "#ccd4db", legend: "#2d3841", second: "#6d7a86" };
    return { cap: isLetter(code) ? "#5f5f61" : "#4a4a4c", legend: "#f1eee6", second: "#ffe23c" };
  };
  const picture = await capPicture(plan, keys, colors);
  const cap = { color: 0xffffff, roughness: 0.7, texture: picture };
  // Only "embrin" adds surfaces for colored caps: copies of `cap` with another color that share
  // its picture. In "larkhen" all caps use one surface. The numbers in the caps' names also depend
  // on the finish: the first cap is 001 in "embrin" and 062 in "larkhen".
  return {
    surfaces: {
      [caps]: cap,
      ...(!larkhen &&
        Object.fromEntries(Object.values(EMBRIN_KEYS).map((name) => [name, { ...cap, color: 0xffc400 }]))),
      [top]: { color: material(larkhen ? "#dfe3e6" : "#47474a"), roughness: 0.55 },
      [inner]: { color: larkhen ? 0x050608 : 0x141416, roughness: 0.8 },
      Lid: { color: larkhen ? material("#86d7ee") : 0xc89400, roughness: 0.7 },
      "Lid Legend": { color: material("#2c3136"), roughness: 0.7 },
      Lens: await lens(),
      ...innerSurfaces(0x242527), // it is visible through the colored caps
    },
    parts: [
      {
        name: `Keycaps_Embrin_GRP${suffix}`,
        parts: keys.map((key, place) => ({
          ...capNode(`Keycap_Embrin${String(place + (larkhen ? 62 : 1)).padStart(3, "0")}`, key, [
            [(!larkhen && EMBRIN_KEYS[key.key.code]) || caps, printed(plan, key)],
          ]),
          // A separate part, because the finish colors a cap through its node, which must have a single surface.
          ...(isColored(key.key) && {
            parts: [{ name: `Lid_${key.key.code}`, meshes: lidMeshes(key, "Lid", "Lid Legend") }],
          }),
        })),
      },
      part(`Case_Embrin_Top${suffix}`, top, shell.top),
      part(`Case_Embrin_Bottom${suffix}`, inner, shell.bottom),
      lensPart(`Case_Translucent_Line${suffix}`, lightLine(shell)),
      ...innerParts(plan, shell),
    ],
  };
}

function lightLine(shell: Case): Mesh {
  const [x, z] = shell.half;
  // The strip is 4.6 - 2.2 = 2.4 mm wide. A radius of 1.15 is just under half of that, so the ends
  // are almost round. A larger one than 1.2 wouldn't fit.
  const outline = rounded({ spots: rectangle(-x + 2.2, -z + 12, -x + 4.6, z - 12), radius: 1.15, pieces: 4 });
  return slab(
    outline,
    [],
    (a, b) => shell.surface(a, b) - 1,
    (a, b) => shell.surface(a, b) + 0.2,
  );
}

/**
 * The values are functions, so a board is built only when its entry is called, and again with each
 * call.
 */
export const PRO_MODELS = {
  "assets/models/pro/ov75-pro-v2-black.glb": () => pro75(false),
  "assets/models/pro/ov75-pro-v2-white.glb": () => pro75(true),
  "assets/models/pro/vo61-pro-embrin.glb": () => pro61("embrin"),
  "assets/models/pro/vo61-pro-larkhen.glb": () => pro61("larkhen"),
};
