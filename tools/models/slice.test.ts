/*
 * Cuts a block whose light rises linearly with x, then checks the finished file for faults and the
 * light at each point.
 */
import { expect, test } from "vitest";
import { modelFaults } from "./check";
import { gltfFile } from "./gltf";
import { lit } from "./mesh";
import { shaded } from "./normals";
import { rectangle } from "./outlines";
import { sliced } from "./slice";
import { loft, ring } from "./solids";

test("a cut mesh stays closed, and its light changes evenly from one end to the other", async () => {
  const block = lit(
    loft([0, 5].map((height) => ring(rectangle(-4, -2, 4, 2), height))),
    ([x]) => (x + 4) / 8,
  );
  // The cut in z also crosses edges that the first cut has made. At x = -3 the light should be
  // 0.125, at x = 2 it should be 0.75.
  const mesh = sliced(shaded(block), [
    [0, -3],
    [2, 1],
    [0, 2],
  ]);
  const file = await gltfFile({
    surfaces: { Plastic: { color: 0x202020 } },
    parts: [{ name: "Block", meshes: [["Plastic", mesh]] }],
  });
  expect(await modelFaults(file, [])).toEqual([]);
  expect(mesh.points.map(([x]) => x)).toEqual(expect.arrayContaining([-3, 2]));
  for (const [place, [x]] of mesh.points.entries()) expect(mesh.light?.[place]).toBeCloseTo((x + 4) / 8);
});
