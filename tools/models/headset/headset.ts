import type { Part, Surface } from "../gltf";
import { type Point, reshape } from "../mesh";
import { baked } from "../sculpt/bake";
import type { Field } from "../sculpt/field";
import { carved, type Piece } from "../sculpt/pieces";
import { arm, band, pad } from "./band";
import { cap, G_BUTTON, MIC_SWITCH, openings, POWER, WHEEL, wheel } from "./controls";
import { cloth, cupForm, cushion, housing, lid, ring, screws, yoke } from "./cup";
import { emblem } from "./emblem";
import { sideLetter } from "./letters";
import { boom, head, socket } from "./microphone";

export type HeadsetFinish = "black" | "white";

/** Space that contains the headset. The user's left is +x, and the front is +z. */
const ROOM: readonly [min: Point, max: Point] = [
  [-106, -54, -54],
  [122, 118, 100],
];
/** Distance of the cups from the center. */
const CUP = 72;
/**
 * Angle of the cups. Their back is turned slightly inward, so that the headset fits a narrow window when seen from
 * behind.
 */
const TURN = (-6 * Math.PI) / 180;
const [COS, SIN] = [Math.cos(TURN), Math.sin(TURN)];

/** Moves a solid from a cup to its position on the headset. */
function worn(solid: Field, side: 1 | -1): Field {
  return (x, y, z) => {
    const out = side * x - CUP;
    return solid(out * COS + z * SIN, y, z * COS - out * SIN);
  };
}

/** Returns a function that converts positions on a cup to positions on the headset. */
function place(side: 1 | -1): (spot: Point) => Point {
  return ([x, y, z]) => [side * (CUP + x * COS - z * SIN), y, z * COS + x * SIN];
}

/** Returns the parts. The 3D view finds the controls and the microphone by their names. */
function pieces(): Piece[] {
  const form = cupForm();
  const left = (name: string, surface: string, solid: Field, step: number): Piece => ({
    name,
    surface,
    solid: worn(solid, 1),
    step,
  });
  return [
    { name: "BAND", surface: "Shell", solid: band, step: 0.5 },
    { name: "PAD", surface: "Cloth", solid: pad, step: 0.6 },
    { name: "ARMS", surface: "Metal", solid: arm, step: 0.25 },
    left("HOUSING_LEFT", "Shell", housing(form, openings(WHEEL, MIC_SWITCH, POWER)), 0.3),
    {
      name: "HOUSING_RIGHT",
      surface: "Shell",
      solid: worn(housing(form, openings(G_BUTTON)), -1),
      step: 0.3,
    },
    left("RING_LEFT", "Dark", ring(form), 0.4),
    left("LID_LEFT", "Lid", lid(form), 0.35),
    left("CUSHION_LEFT", "Leather", cushion(), 0.4),
    left("CLOTH_LEFT", "Cloth", cloth, 0.5),
    left("YOKE_LEFT", "Dark", yoke, 0.3),
    left("SCREWS_LEFT", "Metal", screws, 0.2),
    left("PCBA_ALL_1209_3", "Wheel", wheel, 0.18),
    left("ANJIAN_L613", "Key", cap(form, MIC_SWITCH), 0.18),
    left("ANJIAN-POW", "Key", cap(form, POWER), 0.18),
    { name: "ANJIAN_G", surface: "Key", solid: worn(cap(form, G_BUTTON), -1), step: 0.18 },
    left("MICZUO313", "Dark", socket, 0.25),
    left("MIGUAN313", "Dark", boom, 0.25),
    left("MICKE313", "Foam", head, 0.35),
  ];
}

export function headsetSurfaces(finish: HeadsetFinish): Record<string, Surface> {
  const white = finish === "white";
  return {
    Shell: white ? { color: 0xa6a49e, roughness: 0.5 } : { color: 0x1f1f20, roughness: 0.5 },
    Lid: white ? { color: 0x969490, roughness: 0.42 } : { color: 0x171718, roughness: 0.38 },
    Dark: { color: 0x1c1c1d, roughness: 0.6 },
    Leather: { color: 0x171717, roughness: 0.62 },
    Cloth: { color: 0x1a1a1a, roughness: 0.95 },
    Foam: { color: 0x141414, roughness: 1 },
    Metal: { color: 0x8d8d90, roughness: 0.35, metalness: 0.35 },
    Key: { color: 0x2c2c2d, roughness: 0.5 },
    Wheel: { color: 0xd8430f, roughness: 0.5 },
    Print: white ? { color: 0x55534f, roughness: 0.6 } : { color: 0x6c6c6c, roughness: 0.6 },
  };
}

/** Parts of the left side that are mirrored to the right side. */
const MIRRORED = /^(RING|LID|EMBLEM|CUSHION|CLOTH|YOKE|SCREWS)_LEFT$/;

function mirrored({ name, meshes = [] }: Part): Part {
  const turned = ([x, y, z]: Point): Point => [-x, y, z];
  return {
    name: name.replace("LEFT", "RIGHT"),
    meshes: meshes.map(([surface, mesh]) => [
      surface,
      { ...reshape(mesh, turned, true), ...(mesh.normals && { normals: mesh.normals.map(turned) }) },
    ]),
  };
}

export async function headsetParts(): Promise<Part[]> {
  const solids = pieces().map((piece) => ({ error: 0.05, ...piece }));
  const parts = await carved(solids, ROOM);
  const both = [...parts, emblem(place(1))];
  const right = both.filter(({ name }) => MIRRORED.test(name)).map(mirrored);
  const prints = [sideLetter("L", place(1)), sideLetter("R", place(-1))];
  return baked([...both, ...right, ...prints], ["EMBLEM_LEFT", "EMBLEM_RIGHT", "SIDE_L", "SIDE_R"]);
}
