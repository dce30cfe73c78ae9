/*
 * Checks distance fields and the meshes made from them against values that follow from simple
 * geometry. Meshed solids are compared by volume, a cut by the sign of the distance on either side
 * of its expected edge, and baked light by limits at chosen points. The tests share only constant
 * solids and a room with space around them.
 */
import { expect, test } from "vitest";
import { modelFaults } from "../check";
import { gltfFile } from "../gltf";
import type { Mesh, Point } from "../mesh";
import { baked } from "./bake";
import { contoured } from "./contour";
import { common, type Field } from "./field";
import { panel } from "./seam";

const ROOM: readonly [Point, Point] = [
  [-20, -20, -20],
  [20, 20, 20],
];
const block: Field = (x, y, z) => Math.max(Math.abs(x), Math.abs(y), Math.abs(z)) - 8;
const ball: Field = (x, y, z) => Math.hypot(x, y, z) - 15;

// The last number is the exact volume in cubic millimeters. The studs are one ball mirrored by
// `Math.abs(x)`, so the search must find two separate surfaces.
test.each([
  ["a ball", (x, y, z) => Math.hypot(x, y, z) - 6, 0.4, (4 / 3) * Math.PI * 6 ** 3],
  [
    "a block with a hole",
    (x, y, z) => Math.max(block(x, y, z), 3 - Math.hypot(x, z)),
    0.4,
    16 ** 3 - Math.PI * 9 * 16,
  ],
  [
    "two small studs",
    (x, y, z) => Math.hypot(Math.abs(x) - 9, y, z) - 1.2,
    0.12,
    (8 / 3) * Math.PI * 1.2 ** 3,
  ],
] satisfies [string, Field, number, number][])(
  "a solid becomes a closed mesh of its size: %s",
  async (_case, solid, step, volume) => {
    const mesh = await contoured(solid, ROOM, { step, error: 0.01 });
    // The volume is signed, so a mesh turned inside out gives a ratio near -1 and fails too.
    expect(Math.abs(volumeOf(mesh) / volume - 1)).toBeLessThan(0.02);
    const file = await gltfFile({
      surfaces: { Plastic: { color: 0x808080 } },
      parts: [{ name: "Part", meshes: [["Plastic", mesh]] }],
    });
    expect(await modelFaults(file, [])).toEqual([]);
  },
);

test("a gap has the same width on flat and on steep surfaces", () => {
  const style = { depth: 2, edge: 0.3, gap: 0.2 };
  // Both cuts are horizontal planes. The ball's surface is flat at one and steep at the other.
  for (const height of [2, 12]) {
    const sheet = panel(ball, (_x, y) => y - height, style);
    const edge = Math.asin(height / 15);
    // Walks `way` millimeters along a circle 1 mm below the ball's surface. At height 12 the
    // slope's cosine is 0.6, so a gap of 0.2 measured only vertically would be 0.33 wide here.
    const at = (way: number) => sheet(14 * Math.cos(edge - way / 14), 14 * Math.sin(edge - way / 14), 0);
    expect([at(0.15), at(0.25)].map(Math.sign), `cut at ${height}`).toEqual([1, -1]);
  }
});

test("light reaches the top of a block, and hardly the bottom of a narrow hole", async () => {
  // The hole is 3 mm wide and runs from the top at 8 down to 0. Negating its distance cuts it out.
  const pit: Field = (x, y, z) => common(block(x, y, z), -Math.max(Math.hypot(x, z) - 1.5, -y), 0);
  const [part] = baked([{ name: "Block", meshes: [["Plastic", await contoured(pit, ROOM, { step: 0.5 })]] }]);
  const [, { points, light = [] }] = part?.meshes?.[0] ?? ["", { points: [], faces: [] } as Mesh];
  const lightAt = (where: (point: Point) => boolean) =>
    light.filter((_, place) => where(points[place] as Point));
  expect(Math.min(...lightAt(([x, y, z]) => y > 7.9 && Math.hypot(x, z) > 4))).toBeGreaterThan(0.95);
  // The radius of 1.4 leaves out the hole's wall at 1.5.
  expect(Math.max(...lightAt(([x, y, z]) => Math.abs(y) < 0.1 && Math.hypot(x, z) < 1.4))).toBeLessThan(0.1);
});

/**
 * Adds the signed volumes of the tetrahedra between each face and the origin. What lies outside
 * the solid cancels out only if the mesh is closed.
 */
function volumeOf({ points, faces }: Mesh): number {
  return faces.reduce((sum, face) => {
    const [[ax, ay, az], [bx, by, bz], [cx, cy, cz]] = face.map((place) => points[place]) as [
      Point,
      Point,
      Point,
    ];
    return sum + (ax * (by * cz - bz * cy) + ay * (bz * cx - bx * cz) + az * (bx * cy - by * cx)) / 6;
  }, 0);
}
