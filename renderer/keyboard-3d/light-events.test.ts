/*
 * Checks how key presses and time become light events, and how long these keep an effect moving.
 * Presses are registered in milliseconds but frames are updated in seconds, so a press at 1000
 * belongs to a frame at 1.
 */
import { Color } from "three";
import { expect, test } from "vitest";
import { effectMoves } from "./effects/current";
import { registerKeyPress, resetLightEvents, updateLightEvents } from "./light-events";
import { MODEL_CONFIGS } from "./models/model-configs";
import type { KeycapRecord, ViewerState } from "./viewer-state";

const place = (index: number) => ({ index, logicalX: index / 90, logicalY: 0.5 });

/** Returns a keyboard's lights with a clock that starts at 0. */
function keyboard(modelKey: string, mode: number): ViewerState {
  // Holds just the fields that these tests need; the cast hides from the type checker that the
  // others are undefined.
  return {
    modelConfig: MODEL_CONFIGS[modelKey],
    layout: { name: modelKey },
    lightingState: { power: 0, mode, speed: 4, speedMax: 0, liveColors: false, foregroundColor: new Color() },
    keyRecords: new Map([3, 4, 5].map((index) => [index, place(index) as KeycapRecord])),
    rgbEvents: [],
    recentPressTimes: [],
    lastAutoRippleAt: 0,
    rgbStartedAt: 0,
  } as unknown as ViewerState;
}

test.each([
  ["VE75VIRADU", 8, [23, 24], 24], // Ripple
  ["VE75VIRADU", 2, [], 0], // Wave
  ["VE75VIRADU", 6, [], 0], // Single, which only one board's firmware has
  ["DT61USQMHMHEPLRGB", 6, [23, 24], 24],
  ["OV75PROV2", 20, [23, 24], 24],
  ["OVR61", 13, [24], 1], // Ripple on, which stays
])("%s, effect %i shows the latest presses", (modelKey, mode, latest, count) => {
  const viewer = keyboard(modelKey, mode);
  // Presses 25 keys, 1 ms apart. Effects that keep several presses stop at 24 and drop the oldest,
  // and an effect without press events keeps none. The press times are recorded in all cases.
  for (let index = 0; index < 25; index += 1) registerKeyPress(viewer, place(index), 1000 + index);
  expect(viewer.rgbEvents.slice(-2).map(({ index }) => index)).toEqual(latest);
  expect(viewer.rgbEvents).toHaveLength(count);
  expect(viewer.recentPressTimes).toHaveLength(25);
});

test.each([
  ["VE75VIRADU", 8, 1.8],
  ["VE75VIRADU", 7, 1.22],
  ["OVR61", 14, 0.6],
])("%s, effect %i shows a press for %d s, and then stops", (modelKey, mode, duration) => {
  const viewer = keyboard(modelKey, mode);
  registerKeyPress(viewer, place(4), 1000);
  // A frame has the time at which it began.
  updateLightEvents(viewer, 0.999);
  // At exactly its duration a press still counts as moving; 0.01 s later it doesn't.
  const moves = [0, duration, duration + 0.01].map((age) => {
    updateLightEvents(viewer, 1 + age);
    return effectMoves(viewer);
  });
  expect(moves).toEqual([true, true, false]);
});

test("some boards have ripples without key presses", () => {
  const viewer = keyboard("VE75VIRADU", 14);
  const starts = () => viewer.rgbEvents.map(({ startedAt }) => startedAt);
  // A ripple starts at once. After 0.7 s it is too early for the next one, but after 0.73 s it
  // isn't.
  for (const time of [1, 1.7, 1.73]) updateLightEvents(viewer, time);
  expect(starts()).toEqual([1, 1.73]);
  // The next ripple starts 0.07 s after the last, so a reset clears the waiting time as well as
  // the events.
  resetLightEvents(viewer);
  updateLightEvents(viewer, 1.8);
  expect(starts()).toEqual([1.8]);

  // The same effect number on another board starts no ripples of its own.
  const pro = keyboard("OV75PROV2", 14);
  updateLightEvents(pro, 1);
  expect(pro.rgbEvents).toEqual([]);
});

test("the typing speed effect moves while the user types", () => {
  const viewer = keyboard("VE75VIRADU", 12);
  registerKeyPress(viewer, place(4), 1000);
  // The press was at 1 s, so the effect still moves 1.6 s after it, but not at 1.61 s.
  const moves = [2.6, 2.61].map((time) => {
    updateLightEvents(viewer, time);
    return effectMoves(viewer);
  });
  expect(moves).toEqual([true, false]);
});
