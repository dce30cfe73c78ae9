/*
 * Checks the bytes of the SOCD reports: where a rule lands, which usage is sent for Backslash, and
 * which pages are refused.
 */
import { expect, test } from "vitest";
import type { SdkSocdRule } from "./sdk-types";
import { socdReportForPage } from "./socd-protocol";

const rule = (index: number, keyCode1: number, keyCode2: number, model = 0): SdkSocdRule => ({
  index,
  keyCode1,
  keyCode2,
  model,
});

/** Returns the slots of a page in hexadecimal, without the empty ones after the last rule. */
const slots = (list: SdkSocdRule[], page: number, deviceType?: string) =>
  Buffer.from(socdReportForPage(list, page, deviceType).subarray(5))
    .toString("hex")
    .replace(/(00)+$/, "");

// Slot 19 is the tenth of page 1, so 9 × 4 = 36 empty bytes precede it. Of two rules for one slot,
// the later overwrites the earlier: 26 and 22 appear as 1a and 16.
test.each([
  ["no rules", [], 0, "us", ""],
  ["one pair", [rule(0, 4, 7, 1)], 0, "us", "01010407"],
  ["the last slot, which is on the second page", [rule(19, 4, 7, 3)], 1, "us", `${"00".repeat(36)}01030407`],
  ["the same on the first page", [rule(19, 4, 7, 3)], 0, "us", ""],
  ["Backslash as either key on a US board", [rule(0, 0x31, 0x31)], 0, "us", "01003132"],
  ["the same on other boards", [rule(0, 0x31, 0x31)], 0, "iso", "01003131"],
  ["two rules for one slot", [rule(1, 4, 7), rule(1, 26, 22)], 0, "us", "0000000001001a16"],
] as const)("%s", (_name, list, page, deviceType, expected) => {
  expect(slots([...list], page, deviceType)).toBe(expected);
});

test("a report says which page it is, and there are two", () => {
  // The fourth byte is the page, and 40 is the length of ten slots with four bytes each.
  expect([...socdReportForPage([], 1).subarray(0, 5)]).toEqual([0x24, 0, 0, 1, 40]);
  for (const page of [-1, 2, 0.5])
    expect(() => socdReportForPage([], page)).toThrow("SOCD page must be 0-1.");
});
