import { lit, type Mesh, type Point } from "../mesh";
import { type Outline, rectangle, rounded } from "../outlines";
import { loft, ring, slab } from "../solids";

/** Size of the volume knob in millimeters. */
export const KNOB = { radius: 8.6, height: 9.4 } as const;
const FLUTES = 40;
/** Height of the metal cap on the knob. */
const CAP = 1.9;
/** Angle of the line from the far left, where the lamp stands, to the near right. */
const BRIGHT_RAY = Math.atan2(0.8, 1);

export interface Knob {
  readonly cap: Mesh;
  readonly grip: Mesh;
  /** The line that shows the knob's direction. */
  readonly line: Mesh;
}

/** Returns a volume knob with a curved metal cap and a grooved grip. Its bottom is at height 0. */
export function knob({ radius, height } = KNOB): Knob {
  const outline = (size: number, depth = 0): Outline =>
    Array.from({ length: FLUTES * 3 }, (_, step) => {
      const angle = (-2 * Math.PI * step) / (FLUTES * 3);
      const own = size - (step % 3 ? 0 : depth);
      return [own * Math.cos(angle), own * Math.sin(angle)] as const;
    });
  const level = (size: number, at: number) => ring(outline(size), at);
  const grip = loft([
    level(radius - 0.5, 0),
    level(radius - 0.1, 0.5),
    level(radius, 1.4),
    ring(outline(radius, 0.4), 1.8),
    ring(outline(radius, 0.4), height - CAP),
  ]);
  const cap = loft([
    level(radius - 0.7, height - CAP - 0.2),
    level(radius - 0.7, height - CAP + 0.2),
    level(radius - 0.1, height - CAP + 0.2),
    level(radius, height - CAP + 0.4),
    level(radius, height - 0.8),
    level(radius - 0.2, height - 0.3),
    level(radius - 0.6, height),
    level(radius - 1, height),
    level(radius - 1.5, height - 0.35),
    level(1, height - 0.6),
  ]);
  const hollow = (x: number, z: number) => height - 0.6 + (0.25 * Math.hypot(x, z)) / (radius - 1.5);
  const line = slab(
    rounded({ spots: rectangle(-0.45, 2 - radius, 0.45, 5.4 - radius), radius: 0.44, pieces: 4 }),
    [],
    (x, z) => hollow(x, z) - 0.3,
    (x, z) => hollow(x, z) + 0.06,
  );
  return { cap: { ...lit(cap, turned), crease: 38 }, grip: { ...grip, crease: 38 }, line };
}

/** Returns how bright turned metal is at a point: brightest along the lamp's light, dark across it. */
function turned([x, , z]: Point): number {
  const along = Math.cos(Math.atan2(z, x) - BRIGHT_RAY) ** 2;
  return Math.hypot(x, z) < 0.5 ? 0.8 : 0.56 + 0.44 * along ** 1.5;
}
