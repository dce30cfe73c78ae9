import { landingPicture } from "../../renderer/registry/product-picture";
import { capPicture } from "../models/keyboards/atlas";
import { boardKeys } from "../models/keyboards/caps";
import { boardPlan } from "../models/keyboards/plan";
import type { Picture } from "./files";
import { keyboardShot } from "./keyboards";
import type { Camera, Shot } from "./shot";

/** Size in pixels in a window of 1440 by 900. The style sheet scales the picture from there. */
const SIZE = [1400, 650] as const;
/** Position of the camera: the board starts under the headline and continues past the right edge. */
const CAMERA: Camera = {
  right: 14.83,
  up: 37.77,
  roll: 3.39,
  angle: 27.14,
  distance: 0.34335,
  aim: [0, 0.018, 0],
  shift: [-5.1 / SIZE[0], 86.9 / SIZE[1]],
};

/** Returns the keyboard of the landing page. It is white, and one key is pressed 3.2 mm. */
async function shot(): Promise<Shot> {
  const plan = boardPlan("VE75VIRADU");
  const caps = await capPicture(
    plan,
    boardKeys(plan, { firstRow: 0 }),
    () => ({ cap: "#edecea", legend: "#1a1a19", second: "#5f5d59" }),
    3,
  );
  const { finish, ...rest } = keyboardShot("VE75VIRADU", "calvane");
  return {
    ...rest,
    finish: {
      textures: { "PBT Keycap Black": `data:image/webp;base64,${Buffer.from(caps).toString("base64")}` },
      materials: { ...finish?.materials, "Case Plastic Black": { color: 0xeeede9, roughness: 0.8 } },
    },
    hidden: ["Strap"],
    poses: [{ node: "Key_KeyW", move: [0, -0.0032, 0], color: 0xff4400 }],
    camera: CAMERA,
    light: "stage",
    exposure: 1,
    size: [SIZE[0] * 2, SIZE[1] * 2],
  };
}

export const HERO: Picture = {
  shot,
  files: [
    { path: landingPicture("large"), quality: 82 },
    { path: landingPicture("small"), quality: 84, scale: 0.5 },
    { path: landingPicture("narrow"), quality: 82, left: 0.6 },
  ],
};
