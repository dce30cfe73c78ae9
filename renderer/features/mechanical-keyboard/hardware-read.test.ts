/*
 * Checks when firmware is refused: equal or newer versions pass, as numbers or text, and a missing
 * version is refused unless the minimum is 0.
 */
import { expect, test } from "vitest";
import { firmwareRefusal } from "./hardware-read";

test.each([
  [0, null, ""],
  [1.04, "1.04", ""],
  [1.04, "1.10", ""],
  [260, 274, ""],
  [1.04, "1.02", "1.02"],
  [260, 259, "259"],
  [1.04, null, "unknown"],
])("with a minimum of %s, firmware %s: %s", (minimum, firmware, reported) => {
  const refusal = firmwareRefusal("OVR61", minimum, firmware);
  expect(refusal).toBe(
    reported &&
      `OVR61 requires firmware ${minimum} or newer. Connected keyboard reports firmware ${reported}.`,
  );
});
