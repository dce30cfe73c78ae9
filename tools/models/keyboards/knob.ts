import { join, type Mesh } from "../mesh";
import { loft, ring } from "../solids";

const FLUTES = 40;

/** A volume knob with a fluted grip and a hollow top, its foot at height 0. */
export function knob(radius: number, height: number): Mesh {
  const outline = (size: number, depth: number) =>
    Array.from({ length: FLUTES * 3 }, (_, step) => {
      const angle = (-2 * Math.PI * step) / (FLUTES * 3);
      const own = size - (step % 3 ? 0 : depth);
      return [own * Math.cos(angle), own * Math.sin(angle)] as const;
    });
  const smooth = (size: number, level: number) => ring(outline(size, 0), level);
  const body = loft([
    smooth(radius - 0.5, 0),
    smooth(radius - 0.1, 0.5),
    smooth(radius, 1.8),
    ring(outline(radius, 0.32), 2.2),
    ring(outline(radius, 0.32), height - 1.5),
    smooth(radius - 0.05, height - 1.1),
    smooth(radius - 0.55, height - 0.3),
    smooth(radius - 1.1, height),
    smooth(radius - 1.5, height - 0.05),
    smooth(radius - 2.2, height - 0.5),
    smooth(1, height - 0.75),
  ]);
  return { ...join(body), crease: 38 };
}
