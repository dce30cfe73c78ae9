import type { Part, Surface } from "../gltf";
import type { Mesh } from "../mesh";
import { type Case, PLATE_TOP } from "./case";
import { knob } from "./knob";
import { KNOB_CODES, type Plan } from "./plan";
import { switches } from "./switches";

/** Surfaces that every board has below its caps. */
export function innerSurfaces(stem: number, plate = 0x141415): Record<string, Surface> {
  return {
    Plate: { colour: plate, roughness: 0.6 },
    Stem: { colour: stem, roughness: 0.5 },
    Rubber: { colour: 0x0c0c0c, roughness: 0.95 },
    Socket: { colour: 0x8b8d90, roughness: 0.35, metalness: 0.8 },
  };
}

export function part(name: string, surface: string, mesh: Mesh): Part {
  return { name, meshes: [[surface, mesh]] };
}

/** What every board has below its caps, besides the case itself. */
export function innerParts(plan: Plan, shell: Case, suffix = ""): Part[] {
  const { housings, stems } = switches(plan);
  return [
    part(`Plate${suffix}`, "Plate", shell.plate),
    {
      name: `Switches${suffix}`,
      meshes: [
        ["Plate", housings],
        ["Stem", stems],
      ],
    },
    part(`Rubber_Pads${suffix}`, "Rubber", shell.feet),
    part(`Socket${suffix}`, "Socket", shell.port),
  ];
}

/** The volume knob where the layout has its key. */
export function knobPart(plan: Plan, name: string, surface: string, foot = PLATE_TOP, height = 16): Part {
  const key = plan.keys.find(({ code }) => KNOB_CODES.includes(code));
  if (!key) throw new Error("The layout has no knob.");
  return {
    name,
    at: [key.left + key.width / 2, foot, key.far + key.depth / 2 + 1],
    meshes: [[surface, knob(8.6, height)]],
  };
}
