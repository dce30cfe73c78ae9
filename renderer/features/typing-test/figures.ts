import type { TypingSample, TypingState } from "../../core/state/typing";

/**
 * Shortest time for calculating a speed. Otherwise the first key would result in thousands of words per
 * minute.
 */
const SHORTEST_MS = 1000;
/** Highest number of samples: one for each column of the chart */
const MOST_SAMPLES = 32;
const SAMPLE_SECONDS = 0.75;
const GRADES = [
  [100, "rapid"],
  [70, "locked"],
  [40, "stable"],
  [0, "warmup"],
] as const;

export interface Figures {
  wpm: number;
  raw: number;
  accuracy: number;
  errors: number;
  /** Number of characters. Each is one of the next three kinds. */
  chars: number;
  correct: number;
  wrong: number;
  extra: number;
  /** Only in a finished test */
  missed: number;
}

/** Returns the time of the test in milliseconds, without pauses. */
export function elapsedMs({ startedAt, pausedAt, endedAt }: TypingState, now: number): number {
  return startedAt && Math.max(0, (endedAt || pausedAt || now) - startedAt);
}

export function figures(test: TypingState, now: number): Figures {
  const typed = [...test.typed];
  const target = [...test.target];
  const correct = typed.filter((letter, place) => letter === target[place]).length;
  const wrong = Math.min(typed.length, target.length) - correct;
  const extra = Math.max(0, typed.length - target.length);
  const perMinute = (characters: number) =>
    Math.round(characters / 5 / (Math.max(elapsedMs(test, now), SHORTEST_MS) / 60_000));
  return {
    wpm: perMinute(correct),
    raw: perMinute(typed.length),
    accuracy: typed.length ? Math.round((correct / typed.length) * 100) : 100,
    errors: wrong + extra,
    chars: typed.length,
    correct,
    wrong,
    extra,
    missed: test.status === "finished" ? Math.max(0, target.length - typed.length) : 0,
  };
}

/**
 * Adds a sample and keeps only the last one of each interval. The intervals get longer with the test, so that
 * all of it fits.
 */
export function withSample(samples: readonly TypingSample[], sample: TypingSample): TypingSample[] {
  let stretch = SAMPLE_SECONDS;
  while (sample.t >= stretch * MOST_SAMPLES) stretch *= 2;
  const stretchOf = (one: TypingSample | undefined) => one && Math.floor(one.t / stretch);
  return [...samples, sample].filter((one, place, all) => stretchOf(one) !== stretchOf(all[place + 1]));
}

/**
 * Seconds at the start that don't count. With so few letters, the speed jumps even if they are typed evenly.
 */
const UNSTEADY_SECONDS = 3;
/**
 * Words per minute that the first letter adds after one second, because it was typed when the clock started.
 */
const FIRST_LETTER = 60 / 5;

/** Returns how even the speed was, in percent. With too few samples, this is 100. */
export function consistency(samples: readonly TypingSample[]): number {
  const speeds = samples.flatMap(({ t, wpm }) =>
    t >= UNSTEADY_SECONDS && wpm > 0 ? [wpm - FIRST_LETTER / t] : [],
  );
  if (speeds.length < 3) return 100;
  const mean = average(speeds);
  const deviation = Math.sqrt(average(speeds.map((wpm) => (wpm - mean) ** 2)));
  return Math.max(0, Math.round(100 - (deviation / mean) * 100));
}

export function score({ wpm, accuracy }: Figures, consistency: number): number {
  return Math.round((wpm * accuracy * consistency) / 10_000);
}

export function grade(score: number): string {
  return GRADES.find(([least]) => score >= least)?.[1] ?? "";
}

/** Returns the remaining seconds of a time test. For other tests, returns the seconds that have passed. */
export function shownSeconds(test: TypingState, now: number): number {
  const seconds = elapsedMs(test, now) / 1000;
  if (test.mode === "time") return Math.max(0, Math.ceil(test.duration - seconds));
  return test.endedAt ? Math.round(seconds) : Math.floor(seconds);
}

function average(values: readonly number[]): number {
  return values.reduce((sum, value) => sum + value, 0) / values.length;
}
