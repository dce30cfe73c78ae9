import type { Part, Surface } from "../gltf";
import type { Mesh } from "../mesh";
import type { Case } from "./case";
import { material, ORANGE } from "./colors";
import { knob } from "./knob";
import { knobPlace, type Plan } from "./plan";
import { switches } from "./switches";

/** Returns the surfaces under the keycaps, which every board has. */
export function innerSurfaces(stem: number): Record<string, Surface> {
  return {
    // As a metal it only reflects its own color, so the gaps between the caps stay dark under any light.
    Plate: { color: 0x17171a, roughness: 0.7, metalness: 0.85 },
    Stem: { color: stem, roughness: 0.5 },
    Rubber: { color: 0x0c0c0c, roughness: 0.95 },
    Socket: { color: 0x8b8d90, roughness: 0.55, metalness: 0.8 },
  };
}

export function part(name: string, surface: string, mesh: Mesh): Part {
  return { name, meshes: [[surface, mesh]] };
}

/** Returns the parts under the keycaps, except the case. */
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

export const KNOB_SURFACES: Readonly<Record<string, Surface>> = {
  "Knob Grip": { color: material("#4b4c50"), roughness: 0.6 },
  "Knob Line": { color: material(ORANGE), roughness: 0.6 },
};

/** Returns the volume knob on the case, at the position of its key in the layout. */
export function knobPart(plan: Plan, name: string, surface: string, { surface: level }: Case): Part {
  const { cap, grip, line } = knob();
  const [x, z] = knobPlace(plan);
  return {
    name,
    at: [x, level(x, z) - 0.6, z],
    // A finish colors the cap through the knob's node, which must have a single surface.
    meshes: [[surface, cap]],
    parts: [part(`${name}_Grip`, "Knob Grip", grip), part(`${name}_Line`, "Knob Line", line)],
  };
}
