import type { TypingState } from "../../core/state/typing";
import { elapsedMs, figures, withSample } from "./figures";
import { buildTarget, extendTarget } from "./target";

/** The steps of a test. Times are from the page's monotonic clock, in milliseconds. */

export function restart(test: TypingState, regenerate: boolean): void {
  if (regenerate || !test.target) test.target = buildTarget(test, Math.random);
  Object.assign(test, { typed: "", status: "idle", startedAt: 0, pausedAt: 0, endedAt: 0, samples: [] });
}

/** Returns true if the letter was right, or null if the test is over. */
export function typeLetter(test: TypingState, letter: string, now: number): boolean | null {
  if (test.status === "finished" || isTimeUp(test, now)) return null;
  if (test.status === "idle") test.startedAt = now;
  test.status = "running";
  goOn(test, now);
  const place = [...test.typed].length;
  const target = [...test.target];
  test.typed += letter;
  extendTarget(test, Math.random);
  if (place + 1 === target.length) finish(test, now);
  else takeSample(test, now);
  return letter === target[place];
}

/** Deletes the last letter. Returns false if there is none. */
export function eraseLetter(test: TypingState, now: number): boolean {
  if (test.status !== "running" || !test.typed || isTimeUp(test, now)) return false;
  goOn(test, now);
  test.typed = [...test.typed].slice(0, -1).join("");
  takeSample(test, now);
  return true;
}

/**
 * Updates the running test at each frame. Returns true if its time is up. A late frame doesn't make the test
 * longer.
 */
export function passTime(test: TypingState, now: number): boolean {
  const isOver = isTimeUp(test, now);
  if (isOver) finish(test, test.startedAt + test.duration * 1000);
  else takeSample(test, now);
  return isOver;
}

/** Stops the clock until `goOn`. */
export function pause(test: TypingState, now: number): void {
  if (test.status === "running") test.pausedAt ||= now;
}

export function goOn(test: TypingState, now: number): void {
  if (test.pausedAt) test.startedAt += now - test.pausedAt;
  test.pausedAt = 0;
}

function isTimeUp(test: TypingState, now: number): boolean {
  return test.mode === "time" && elapsedMs(test, now) >= test.duration * 1000;
}

function finish(test: TypingState, now: number): void {
  test.status = "finished";
  test.endedAt = now;
  takeSample(test, now);
}

function takeSample(test: TypingState, now: number): void {
  const { wpm, raw, accuracy, errors } = figures(test, now);
  test.samples = withSample(test.samples, { t: elapsedMs(test, now) / 1000, wpm, raw, accuracy, errors });
}
