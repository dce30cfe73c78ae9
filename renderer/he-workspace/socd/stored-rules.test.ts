/*
 * Checks how SOCD rules in several raw forms are brought into a single one, and which input is
 * rejected.
 */
import { describe, expect, it } from "vitest";
import { normalizeSocdList, normalizeSocdRule } from "./stored-rules";

describe("SOCD rules", () => {
  it.each([
    [
      { data: { index: "3", keyCode1: 4, keyCode2: 7, model: 2 } },
      { index: 3, keyCode1: 4, keyCode2: 7, model: 2 },
    ],
    [
      { index: 0, key1: { hidCode: 26 }, key2: { hidCode: "51" } },
      { index: 0, keyCode1: 26, keyCode2: 0x51, model: 0 },
    ],
    // Backslash, as the firmware stores it
    [
      { index: 1, keyCode1: 50, keyCode2: 50 },
      { index: 1, keyCode1: 50, keyCode2: 49 },
    ],
    [{ index: -1 }, null],
    [{ index: 2.5 }, null],
    [{}, null],
    ["rule", null],
  ])("reads %j", (raw, rule) => {
    // `toMatchObject` allows further fields, which is needed because the result also keeps raw
    // ones such as `key1`.
    const read = normalizeSocdRule(raw);
    if (rule) expect(read).toMatchObject(rule);
    else expect(read).toBeNull();
  });

  it("keeps the last rule of a slot", () => {
    const rule = (index: number, keyCode1: number) => ({ index, keyCode1, keyCode2: 7, model: 0 });
    // Slot 2 comes twice and the later key, 6, wins. Null is skipped, and slot 0 moves to the
    // front.
    expect(normalizeSocdList([rule(2, 4), null, rule(0, 5), rule(2, 6)])).toEqual([rule(0, 5), rule(2, 6)]);
    expect(normalizeSocdList({ data: [rule(0, 5)] })).toEqual([]);
  });
});
