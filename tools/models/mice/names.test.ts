/*
 * Builds small models out of blocks and checks which faults `modelFaults` reports when
 * `mouseNames` supplies the check. The first case matches the configuration; each of the others
 * leaves out, covers or moves one part and expects exactly one message.
 */
import { expect, test } from "vitest";
import { SELKA_VIEWER_CONFIG } from "../../../renderer/devices/mouse/selka-viewer-config";
import type { MouseViewerConfig } from "../../../renderer/devices/mouse/viewer-config";
import { modelFaults } from "../check";
import { gltfFile, type Part } from "../gltf";
import { rectangle } from "../outlines";
import { loft, ring } from "../solids";
import { mouseNames } from "./names";

const { left, wheel, dpi } = SELKA_VIEWER_CONFIG.controls;
const config = {
  ...SELKA_VIEWER_CONFIG,
  rgb: { emitters: ["LAMP"], diffusers: [] },
  controls: { left, wheel, dpi },
} as MouseViewerConfig;

/**
 * `x` and `z` are the center of a square 4 wide, while `bottom` and `top` are absolute heights.
 * The lid from 30 to 31 therefore floats 2 above the shell, which ends at 28.
 */
const block = (name: string, x: number, bottom: number, top: number, z: number): Part => ({
  name,
  meshes: [["Plastic", loft([bottom, top].map((y) => ring(rectangle(x - 2, z - 2, x + 2, z + 2), y)))]],
});
const shell = block("Shell_Main001", -16, 10, 28, -34);
const rest = [
  block("198-piquan", 0, 20, 30, -34),
  block("1-5_8_6_5_4", 15, 1, 3, -6.4),
  block("Lamp", 30, 0, 1, 0),
];

// Without its part, "dpi" still has a hotspot to test, so the message is about the hotspot and not
// about a missing part.
test.each([
  ["as it is", [shell, ...rest], []],
  ["without a button", [shell, rest[0], rest[2]], ['the hotspot of "dpi" is on no control']],
  [
    "with a lid on a button",
    [shell, ...rest, block("Lid", -16, 30, 31, -34)],
    ['the hotspot of "left" is on no control'],
  ],
  [
    "with the shell in the wrong place",
    [{ ...shell, at: [0, 0, 20] }, ...rest],
    ['the hotspot of "left" is on no control'],
  ],
  ["without its light", [shell, rest[0], rest[1]], ['nothing lights up as "LAMP"']],
] as [string, Part[], string[]][])(
  "a mouse is compared with its configuration: %s",
  async (_case, parts, faults) => {
    const file = await gltfFile({ surfaces: { Plastic: { color: 0x808080 } }, parts });
    expect(await modelFaults(file, [mouseNames(config)])).toEqual(faults);
  },
);
