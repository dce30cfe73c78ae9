/*
 * Writes small models to real glTF files and checks that modelFaults reports exactly the expected
 * sentences, so an additional fault fails too. The broken meshes are all derived from one closed
 * block.
 */
import { expect, test } from "vitest";
import { modelFaults } from "./check";
import { gltfFile, type Part } from "./gltf";
import type { Mesh } from "./mesh";
import { rectangle } from "./outlines";
import { loft, ring } from "./solids";

const block = loft([0, 5].map((height) => ring(rectangle(-4, -2, 4, 2), height)));
/**
 * Swapping two corners reverses a triangle's winding, and with it the side that faces outwards.
 */
const insideOut: Mesh = { ...block, faces: block.faces.map(([a, b, c]) => [a, c, b]) };
/**
 * Without its last triangle, the block has three edges that belong to one face instead of two.
 */
const lidless: Mesh = { ...block, faces: block.faces.slice(0, -1) };

const part = (name: string, ...meshes: Mesh[]): Part => ({
  name,
  meshes: meshes.map((mesh) => ["Plastic", mesh] as const),
});

test.each([
  ["a sound model", [part("Case", block)], []],
  ["a missing name", [part("Lid", block)], ['no node is called "Case"']],
  ["an inside-out part", [part("Case", insideOut)], ['"Case" is inside out in 1 places']],
  ["a hole", [part("Case", lidless)], [`"Case" isn't closed: 3 edges have one side`]],
  ["a lamp that would load as a group", [part("Case", block, block)], ['"Case" must have one surface']],
  ["one name twice", [part("Case", block), part("Case", block)], ["two nodes share a name"]],
])("a model file is checked: %s", async (_case, parts, faults) => {
  const file = await gltfFile({ surfaces: { Plastic: { color: 0x202020 } }, parts });
  expect(await modelFaults(file, [{ single: ["Case"], materials: ["Plastic"] }])).toEqual(faults);
});
