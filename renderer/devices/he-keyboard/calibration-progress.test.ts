/*
 * Feeds lists of calibration reports through calibrationAfter and checks the count and the known
 * keys that result. The fixture has four ordinary keys, Space and a knob, and keyAt stands in for
 * the board's mapping from sensors to keys.
 */
import { expect, test } from "vitest";
import { calibrationAfter, calibrationTargetIndexes } from "./calibration-progress";
import type { CalibrationEvent } from "./sdk-types";

const KNOB = 15;
const SPACE = 116;
const keys = [0, 1, 2, 3, SPACE].map((index) => ({ index, code: "" }));
/**
 * The knob is filtered out, which leaves five targets. That is why a reported count of 900 ends as
 * 5.
 */
const targets = calibrationTargetIndexes([...keys, { index: KNOB, code: "RotaryKnob" }]);
/** Slots next to Space are its sensors too. Slot 119 has no key. */
const keyAt = (slot: number) => (slot === 114 || slot === 115 ? SPACE : slot === 119 ? null : slot);

const progress = (keyIndexArray: number[], nested = false): CalibrationEvent =>
  nested
    ? { type: "progress", data: { keyIndexArray, progress: 99 } }
    : { type: "progress", keyIndexArray, progress: 99 };
const count = (progress: number): CalibrationEvent => ({ type: "progress", progress });
const complete = (index: number): CalibrationEvent => ({ type: "keyComplete", index });

test.each<[name: string, events: CalibrationEvent[], completed: number, known: number[]]>([
  ["a key that is listed twice counts once", [progress([1, 1, 2])], 2, [1, 2]],
  ["a list may be inside another record", [progress([0, 3], true)], 2, [0, 3]],
  ["a shorter list doesn't lower the progress", [progress([0, 1, 2]), progress([1])], 3, [0, 1, 2]],
  ["all sensors under Space are one key", [complete(114), complete(115), complete(SPACE)], 1, [SPACE]],
  ["the knob and lights don't count as keys", [progress([KNOB, 119, 1])], 1, [1]],
  ["a knob that reports itself doesn't count", [complete(KNOB)], 0, []],
  ["a completed sensor without a key still raises the count", [complete(1), complete(119)], 2, [1]],
  ["a single key doesn't lower a count that came without a list", [count(4), complete(2)], 4, [2]],
  ["the count never exceeds the number of keys", [count(900)], 5, []],
])("%s", (_name, events, completed, known) => {
  // Each result is the next call's input, as in a real calibration. After sensor 1 the count is 1,
  // and sensor 119, which has no key, makes it 2 while the indexes stay {1}.
  let now = { completed: 0, completedIndexes: new Set<number>() };
  for (const event of events) now = calibrationAfter(event, now, targets, keyAt);
  // A Set keeps the order of insertion, so the indexes are sorted before they are compared.
  expect({ completed: now.completed, known: [...now.completedIndexes].sort((a, b) => a - b) }).toEqual({
    completed,
    known,
  });
});
