/*
 * Checks where the palette and its notch land beside keys 50 wide and high.
 */
import { expect, test } from "vitest";
import { placeBeside } from "./palette-beside";

const PALETTE = { width: 300, height: 200 };
const AREA = { width: 1000, height: 500 };

// In the second case 310 remains right of the key, less than the 328 that the palette and two gaps
// need.
test.each([
  ["right of the key", 100, 200, { left: 164, top: 125, isLeft: false, notch: 100 }],
  ["left of it where the room ends", 640, 200, { left: 326, top: 125, isLeft: true, notch: 100 }],
  [
    "inside the area, and still pointing at the key",
    100,
    0,
    { left: 164, top: 12, isLeft: false, notch: 24 },
  ],
  ["down there too", 100, 450, { left: 164, top: 288, isLeft: false, notch: 176 }],
])("the colours stand %s", (_, left, top, place) => {
  const key = { left, top, right: left + 50, bottom: top + 50 };
  expect(placeBeside(key, PALETTE, AREA)).toEqual(place);
});
