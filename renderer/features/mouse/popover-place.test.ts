/*
 * Checks the popover's place for stages on both sides of the docking width of 700, with numbers
 * worked out from the margins.
 */
import { expect, test } from "vitest";
import { popoverPlace } from "./popover-place";

const POPOVER = { width: 300, height: 360 };

// In the first row, left is 800 - 300 - 22 = 478 and top is (900 - 360) / 2 - 20 = 250. Where the
// stage is too small for both limits, the lower limit wins.
test.each([
  ["beside the model on a wide stage", [800, 900], POPOVER, { x: 100, y: 100 }, [true, 478, 250, 460]],
  ["never above the header", [800, 400], POPOVER, { x: 100, y: 100 }, [true, 478, 78, 290]],
  ["right of the button", [650, 800], POPOVER, { x: 100, y: 300 }, [false, 122, 252, 460]],
  ["left of a button near the right edge", [650, 800], POPOVER, { x: 550, y: 300 }, [false, 228, 252, 460]],
  ["within a stage that is hardly wider", [320, 300], POPOVER, { x: 160, y: 20 }, [false, 14, 14, 220]],
  ["above the view switch", [650, 800], POPOVER, { x: 100, y: 790 }, [false, 122, 344, 460]],
  ["under the header without a button", [650, 800], POPOVER, undefined, [false, 14, 42, 460]],
] as const)("the options of a button open %s", (_case, [width, height], popover, anchor, expected) => {
  const { isDocked, left, top, maxHeight } = popoverPlace({ width, height }, popover, anchor);
  expect([isDocked, left, top, maxHeight]).toEqual(expected);
});
