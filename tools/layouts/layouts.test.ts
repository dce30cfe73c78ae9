/*
 * Compares the layout files on disk with the tables that generate them, then with numbers written
 * down here independently. The second comparison matters because a wrong table and a file
 * generated from it would still agree. A last test damages a layout in memory to see that the
 * faults are reported.
 */
import { readFileSync } from "node:fs";
import { resolve } from "node:path";
import { describe, expect, it } from "vitest";
import { modelLayoutFiles } from "../../renderer/registry";
import type { RawLayout, RawLayoutKey } from "../../renderer/registry/key-records";
import { layoutFaults } from "./check";
import { dataFiles } from "./write";

const DATA = resolve(import.meta.dirname, "../../renderer/public/data");

function layout(model: string): RawLayout {
  return JSON.parse(readFileSync(`${DATA}/layouts/${model}.json`, "utf8"));
}

describe("layout files", () => {
  it("match the tables", () => {
    // The texts must match exactly, so a table change fails here until the files are generated
    // again.
    for (const [name, content] of dataFiles()) {
      expect(readFileSync(`${DATA}/${name}`, "utf8"), `${name}: run "npm run generate"`).toBe(content);
    }
  });

  it("exist for every keyboard", () => {
    // Both lists are sorted because their order doesn't matter. The key library is left out, as it
    // isn't a layout.
    const files = Object.values(modelLayoutFiles()).map((file) => file.replace("./data/", ""));
    expect(files.sort()).toEqual([...dataFiles().keys()].filter((name) => name !== "keys.json").sort());
  });

  // Each row gives the model, its number of keys, the right and bottom edges, and the slots of a
  // few telling keys.
  it.each([
    [
      "DT61USQMHMHEARGB",
      61,
      577,
      197,
      { Escape: 22, Backspace: 36, ShiftRight: 102, AltRight: 119, KeyFn: 122 },
    ],
    [
      "DT61USQMHMHEPLRGB",
      61,
      577,
      197,
      { Escape: 22, Space: 116, AltRight: 120, ControlRight: 122, KeyFn: 124 },
    ],
    [
      "VE75VIRADU",
      82,
      620,
      249.5,
      { Delete: 14, RotaryKnob: 15, Home: 37, ArrowUp: 102, KeyFn: 121, ArrowRight: 125 },
    ],
    ["VO61PRO", 61, 577, 197, { Escape: 16, KeyFn: 92 }],
    ["OV75PROV2", 82, 620, 249.5, { AudioVolumeMute: 15, ArrowRight: 95 }],
    ["OVR61", 61, 577, 197, { Escape: 0, Enter: 41, KeyFn: 69 }],
    ["OV87RPRO", 87, 705.5, 249.5, { Pause: 16, ArrowRight: 101 }],
    ["OVR100", 100, 734, 249.5, { NumpadEnter: 102, NumpadDecimal: 122 }],
  ])("%s has its keys in the keyboard's places", (model, count, right, bottom, slots) => {
    const { keys } = layout(model);
    expect(keys).toHaveLength(count);
    expect(Math.max(...keys.map((key) => Number(key.x) + Number(key.width)))).toBe(right);
    expect(Math.max(...keys.map((key) => Number(key.y) + Number(key.height)))).toBe(bottom);
    // Keys and fields that aren't named in the row are ignored.
    expect(keys).toEqual(
      expect.arrayContaining(
        Object.entries(slots).map(([code, slot]) => expect.objectContaining({ code, index: String(slot) })),
      ),
    );
  });

  it("are refused if keys collide", () => {
    const file = layout("OVR61");
    const [first, digit, ...rest] = file.keys as [RawLayoutKey, RawLayoutKey, ...RawLayoutKey[]];
    // Escape spans 10 to 45, so Digit1 at 44 cuts into it. Slot 70 is one past the end. The copy
    // of Escape at 900 repeats a slot and a code without touching another key.
    const collided = {
      ...file,
      keys: [first, { ...digit, index: "70", x: "44" }, { ...first, x: "900" }, ...rest],
    };
    // Repeats come first, then the other faults in key order.
    expect(layoutFaults(collided)).toEqual([
      "slot 0 is used twice",
      "Escape appears twice",
      "Escape and Digit1 overlap",
      "Digit1 lies beyond the last slot",
    ]);
  });
});
