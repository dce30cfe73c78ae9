import { type Face, join, type Mesh, move, type Point, reshape } from "../mesh";
import { type Outline, rectangle, rounded } from "../outlines";
import { loft, pierced, ring, slab } from "../solids";
import { clusters } from "./clusters";
import { KNOB_CODES, type Plan } from "./plan";

export interface CaseStyle {
  /** Height of the rim at the far and the near edge. */
  readonly rim: readonly [far: number, near: number];
  /** Radius of the case's corners. */
  readonly corner: number;
  /** Width of the bevel along the rim. */
  readonly bevel: number;
  /** True if the case closes around each group of keys instead of around all of them. */
  readonly tight?: boolean;
  /** Width of the case around the keys. The default is 6 mm. */
  readonly border?: number;
}

/** Height where the upper shell starts. The gap below it is the visible line between the shells. */
const SPLIT = 8.6;
export const PLATE_TOP = 11.5;
const TRAY_TOP = 11.4;
const CLEARANCE = 0.95;
/** Width of a flat strip next to every bevel. It keeps the shading of the surface in between even. */
const LEVEL = 0.35;

export interface Case {
  readonly top: Mesh;
  /** Returns whether a face belongs to the bevel along the rim. */
  readonly isBevel: (face: Face) => boolean;
  readonly bottom: Mesh;
  readonly plate: Mesh;
  readonly feet: Mesh;
  readonly port: Mesh;
  /** Half the outer width and depth. */
  readonly half: readonly [x: number, z: number];
  /** Returns the height of the rim, or of the surface between the keys. */
  readonly surface: (x: number, z: number) => number;
}

export function keyboardCase(plan: Plan, style: CaseStyle): Case {
  const { border = 6, bevel } = style;
  const half = [plan.width / 2 + border, plan.depth / 2 + border] as const;
  const outer = (inset: number, pieces = 6): Outline =>
    rounded({ spots: rectangle(-half[0], -half[1], half[0], half[1]), radius: style.corner, pieces }, inset);
  const rim = (drop: number) => (_x: number, z: number) => {
    const share = (z + half[1]) / (2 * half[1]);
    return style.rim[0] + (style.rim[1] - style.rim[0]) * share - drop;
  };

  const caps = plan.keys.filter((key) => !KNOB_CODES.includes(key.code));
  const openings = style.tight
    ? clusters(caps, CLEARANCE)
    : [
        rectangle(
          -plan.width / 2 - CLEARANCE,
          -plan.depth / 2 - CLEARANCE,
          plan.width / 2 + CLEARANCE,
          plan.depth / 2 + CLEARANCE,
        ),
      ];
  const hole = (spots: Outline, grow: number) => rounded({ spots, radius: 1.6, pieces: 3 }, -grow);
  const soft = 0.35 * bevel;
  const top = pierced(
    [
      ring(outer(0.35), SPLIT),
      ring(outer(0), SPLIT + 0.35),
      ring(outer(0), rim(bevel)),
      ring(outer(soft), rim(soft)),
      ring(outer(bevel), rim(0)),
      ring(outer(bevel + LEVEL), rim(0)),
    ],
    openings.map((spots) => [
      ring(hole(spots, 0), PLATE_TOP - 0.6),
      ring(hole(spots, 0), rim(0.7)),
      ring(hole(spots, 0.7), rim(0)),
      ring(hole(spots, 0.7 + LEVEL), rim(0)),
    ]),
  );

  /** Numbers of the points where the bevel's first and last ring start. */
  const [low, high] = [2, 5].map((rings) => rings * outer(0).length) as [number, number];

  const bottom = loft([
    ring(outer(5), 1.1),
    ring(outer(2.4), 1.9),
    ring(outer(0.9), 4),
    ring(outer(0.35), SPLIT - 0.5),
    ring(outer(2.5), SPLIT - 0.5),
    ring(outer(2.5), TRAY_TOP),
  ]);
  const inside = openings.length === 1 ? 3.5 : 2.6;
  return {
    half,
    surface: rim(0),
    isBevel: (face) => face.every((place) => place >= low && place < high),
    top: { ...top, crease: 50, light: top.points.map((point) => reached(point, plan, style.rim[1])) },
    bottom: { ...bottom, crease: 50 },
    plate: dark(slab(outer(inside), [], TRAY_TOP - 0.6, PLATE_TOP), 0.5),
    feet: join(
      ...[-1, 1].flatMap((x) => [-1, 1].map((z) => move(foot(), x * (half[0] - 26), 0, z * (half[1] - 12)))),
    ),
    port: move(port(), -half[0] * 0.62, 12.6, -half[1] + 0.5),
  };
}

/** Returns how much light reaches a point. Between the keys it gets darker toward the plate. */
function reached([x, y, z]: Point, plan: Plan, rim: number): number {
  const within = Math.abs(x) < plan.width / 2 + 2 && Math.abs(z) < plan.depth / 2 + 2;
  return within && y < rim - 2 ? 0.14 : 1;
}

function dark(mesh: Mesh, light: number): Mesh {
  return { ...mesh, light: mesh.points.map(() => light) };
}

function foot(): Mesh {
  const outline = (inset: number) =>
    rounded({ spots: rectangle(-11, -3, 11, 3), radius: 2.9, pieces: 4 }, inset);
  return loft([ring(outline(0.4), 0), ring(outline(0), 0.4), ring(outline(0), 1.6)]);
}

/** Returns a USB-C socket in the far wall, facing backward. */
function port(): Mesh {
  const outline = (width: number, height: number) =>
    rounded({
      spots: rectangle(-width / 2, -height / 2, width / 2, height / 2),
      radius: height / 2 - 0.01,
      pieces: 5,
    });
  const shell = slab(outline(9, 3.2), [outline(8.4, 2.6)], 0, 0.75);
  const tongue = slab(outline(6.4, 0.8), [], 0, 0.7);
  const well = slab(outline(8.4, 2.6), [], 0, 0.52);
  return reshape(join(shell, tongue, well), ([x, y, z]) => [x, z, -y]);
}
