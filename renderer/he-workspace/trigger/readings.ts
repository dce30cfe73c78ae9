/*
 * Turns staged settings into the texts that the panel and the tuner show. Mixed modes come first,
 * then modes with fixed words, and the remaining case gets its numbers from the caller's
 * converter.
 */
import type { StagedTrigger } from "./draft";
import { TRIGGER_MODE_NORMAL, TRIGGER_MODE_RAPID_SINGLE } from "./settings";

/** Set points as texts: words, or millimeters without the unit. */
export interface TriggerReadings {
  readonly actuation: string;
  readonly rapid: string;
  /** Point where the key is released. */
  readonly line: string;
}

type Fixed = Pick<TriggerReadings, "rapid" | "line">;

/**
 * Dual RT is left out on purpose: its lookup gives undefined, which lets the numbers through
 * below.
 */
const WITHOUT_DISTANCE: Readonly<Record<number, Fixed>> = {
  [TRIGGER_MODE_NORMAL]: { rapid: "Off", line: "Normal mode" },
  [TRIGGER_MODE_RAPID_SINGLE]: { rapid: "Fixed", line: "Single threshold" },
};
const MIXED_MODES: Fixed = { rapid: "Mixed", line: "Mixed modes" };

export function triggerReadings(
  { mode, travel, interval1, mixed }: StagedTrigger,
  millimeters: (steps: number) => string,
): TriggerReadings {
  const fixed = mixed.has("mode") ? MIXED_MODES : WITHOUT_DISTANCE[mode];
  const line =
    mixed.size > 0 ? "Mixed RT lines" : `RT line ${millimeters(Math.max(0, travel - interval1))} mm`;
  return {
    actuation: mixed.has("travel") ? "Mixed" : millimeters(travel),
    rapid: fixed?.rapid ?? (mixed.has("interval1") ? "Mixed" : millimeters(interval1)),
    line: fixed?.line ?? line,
  };
}
