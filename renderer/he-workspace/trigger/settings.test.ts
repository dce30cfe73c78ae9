/*
 * Checks the trigger rules without a page: reading stored settings, merging staged ones into a
 * key's own, wording them, and following a key through a series of depths. Except for one check
 * with finer steps, a step is 0.1 mm, so travel 15 means 1.5 mm.
 */
import { expect, test } from "vitest";
import { type StagedTrigger, settingsToWrite } from "./draft";
import { type KeyPress, keyPressAfter, keyStateAt } from "./key-press";
import { triggerReadings } from "./readings";
import {
  customizedTriggerSettings,
  normalizeTriggerSettings,
  type TriggerField,
  triggerEditorSettings,
} from "./settings";

const settings = (mode: number, travel: number, interval1: number, interval2 = interval1) => ({
  mode,
  travel,
  interval1,
  interval2,
});

// Each invalid field falls back by itself. Travel 0 is below the least of 1 and becomes 15, while
// a distance of 0 is valid and stays. In the second row, -1 counts as given, so the first distance
// becomes the default 5 instead of taking the 4. Mode 4 is kept here, although the editor doesn't
// support it.
test.each([
  [{ mode: "13", travel: 0, interval: 3 }, settings(13, 15, 3)],
  [{ interval1: -1, interval2: 4 }, settings(0, 15, 5, 4)],
  [{ mode: 4, travel: "22", interval2: 0 }, settings(4, 22, 0)],
  [{ mode: 12, travel: 12.4, interval1: "x" }, settings(12, 12, 5)],
  ["13", null],
  [null, null],
])("%o is read as %o", (stored, expected) => {
  expect(normalizeTriggerSettings(stored, 0.1)).toEqual(expected);
});

test("defaults have the same length in finer steps, and an unknown mode is edited as Dual RT", () => {
  expect(triggerEditorSettings(undefined, 0.01)).toEqual(settings(13, 150, 50));
  expect(triggerEditorSettings({ mode: 4, travel: 9 }, 0.1).mode).toBe(13);
});

// The second row differs from the default only in the second distance, which isn't compared. Modes
// 0 and 4 give null whatever their other values are, since one is Normal and the other is
// unsupported.
test.each([
  [settings(13, 15, 5), false],
  [settings(13, 15, 5, 9), false],
  [settings(13, 15, 4), true],
  [settings(12, 15, 5), true],
  [settings(0, 8, 0), false],
  [settings(4, 8, 0), false],
])("%o has Rapid Trigger settings of its own: %s", (trigger, expected) => {
  expect(customizedTriggerSettings(trigger, 0.1) !== null).toBe(expected);
});

const staged = (mode: number, mixed: TriggerField[] = []): StagedTrigger => ({
  mode,
  travel: 8,
  interval1: 2,
  mixed: new Set(mixed),
});

// The columns are the key's own settings, the draft, and what is written. A field listed as mixed
// has no common value, so the key's own is kept: travel 20 survives in the third row, but its
// distance becomes 0 because of the new mode.
test.each<[name: string, own: ReturnType<typeof settings>, staged: StagedTrigger, written: object]>([
  ["values set for all keys replace a key's own", settings(0, 10, 0), staged(13), settings(13, 8, 2)],
  ["Normal has no distance", settings(13, 20, 6), staged(0), settings(0, 8, 0)],
  [
    "Single RT has no distance either",
    settings(13, 20, 6),
    staged(12, ["travel", "interval1"]),
    settings(12, 20, 0),
  ],
  [
    "mixed fields stay the key's own",
    settings(13, 20, 6),
    staged(12, ["mode", "travel", "interval1"]),
    settings(13, 20, 6),
  ],
  [
    "a key without a distance starts with the default one",
    settings(12, 15, 0),
    staged(13, ["interval1"]),
    settings(13, 8, 5),
  ],
])("%s", (_name, own, draft, written) => {
  expect(settingsToWrite(own, draft, 0.1)).toEqual(written);
});

test.each<[StagedTrigger, string, string, string]>([
  [staged(13), "0.8", "0.2", "RT line 0.6 mm"],
  [staged(12), "0.8", "Fixed", "Single threshold"],
  [staged(0, ["travel"]), "Mixed", "Off", "Normal mode"],
  [staged(13, ["mode", "interval1"]), "0.8", "Mixed", "Mixed modes"],
  [staged(13, ["travel"]), "Mixed", "0.2", "Mixed RT lines"],
])("%o reads %s, %s, %s", (draft, actuation, rapid, line) => {
  const readings = triggerReadings(draft, (steps) => (steps / 10).toFixed(1));
  expect(readings).toEqual({ actuation, rapid, line });
});

const LETTERS = { active: "A", armed: "r", released: "-" };

// In the third row the key sinks to 37 and is let go at 23. Its highest point then moves to 20, so
// 21 isn't enough and 22 presses it again. In the fourth, 5 lies above the release line at 8 - 2 =
// 6, so 7 doesn't press the key and it has to reach 8.
test.each([
  ["is pressed at its actuation point", settings(13, 15, 5), [3, 10, 14, 15], "-rrA"],
  ["is released once it rises by its distance", settings(13, 8, 2), [37, 36, 35, 23], "AArr"],
  ["is pressed again once it sinks by its distance", settings(13, 8, 2), [37, 23, 20, 21, 22, 30], "ArrrAA"],
  ["starts from rest above the release line", settings(13, 8, 2), [37, 20, 5, 7, 8], "Ar-rA"],
  ["without a distance is released at its actuation point", settings(12, 15, 0), [20, 15, 14], "AA-"],
  ["has a distance only in Dual RT", settings(0, 15, 5), [20, 15, 14], "AA-"],
  ["rests at the top, however large its distance", settings(13, 3, 9), [3, 0], "A-"],
])("a key %s", (_name, trigger, depths, expected) => {
  // The result of one sample is the input of the next, so the order of the depths matters.
  // Undefined stands for a key at rest.
  let press: KeyPress | undefined;
  const states = depths.map((depth) => {
    press = keyPressAfter(press, depth, trigger);
    return LETTERS[keyStateAt(press, depth, trigger)];
  });
  expect(states.join("")).toBe(expected);
});
