/*
 * Checks where a guide's card lands for clicks around the stage, and on a stage with hardly any
 * room.
 */
import { expect, test } from "vitest";
import { guidePlace } from "./guide-place";

const STAGE = { width: 900, height: 700 };
const CARD = { width: 288, height: 150 };

// At x 582 the card spans 598 to 886, which is 900 less the edge of 14. At 583 it goes left: 583 -
// 288 - 16 = 279.
test.each([
  ["in the middle", { x: 400, y: 300 }, { left: 416, top: 225 }],
  ["just fits on the right", { x: 582, y: 300 }, { left: 598, top: 225 }],
  ["near the right edge", { x: 583, y: 300 }, { left: 279, top: 225 }],
  ["in the upper corner", { x: 0, y: 5 }, { left: 16, top: 14 }],
  ["near the lower edge", { x: 400, y: 690 }, { left: 416, top: 536 }],
])("a guide for a click %s stays on the stage", (_where, point, place) => {
  expect(guidePlace(STAGE, CARD, point)).toEqual(place);
});

test("on a stage that is hardly wider than the card, the card's left edge is visible", () => {
  expect(guidePlace({ width: 300, height: 700 }, CARD, { x: 150, y: 300 }).left).toBe(14);
});
