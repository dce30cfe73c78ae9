/*
 * Checks which key a legend is assigned to, using two neighboring keys of different widths.
 */
import { Box3, Vector3 } from "three";
import { expect, test } from "vitest";
import { keyBelow } from "./authored-legends";

const key = (name: string, x: number, width: number) => ({
  name,
  modelBounds: new Box3(new Vector3(x - width / 2, 0, -0.009), new Vector3(x + width / 2, 0.01, 0.009)),
  rgbPosition: new Vector3(x, 0, 0),
});
/**
 * Space ends at x 0.05 and Alt starts at 0.051. With the padding of 0.002 both contain 0.0505, and
 * Alt wins as the smaller one. 0.0771 is 0.0171 from Alt's center, over the default limit of
 * 0.016.
 */
const KEYS = [key("Space", 0, 0.1), key("Alt", 0.06, 0.018)];

test.each([
  ["on one key", 0.01, 0, "Space"],
  ["on the seam of two, within the padding of both", 0.0505, 0, "Alt"],
  ["beside the board, near a key", 0.0749, 0, "Alt"],
  ["too far from any", 0.0771, 0, undefined],
  ["between rows", 0.06, 0.0149, "Alt"],
])("a legend %s", (_, x, z, name) => {
  expect(keyBelow(new Vector3(x, 0, z), KEYS, { boundsPadding: 0.002 })?.name).toBe(name);
});
