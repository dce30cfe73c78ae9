import type { CalibrationEvent } from "./sdk-types";

/** How far a calibration has come. Some firmware only counts, so the count may be ahead of the keys that are known. */
export interface CalibrationProgress {
  readonly completed: number;
  readonly completedIndexes: Set<number>;
}

/** Layout indexes of the keys that can be calibrated: a knob has no travel. */
export function calibrationTargetIndexes(
  keys: readonly { readonly index: number; readonly code: string }[],
): Set<number> {
  return new Set(keys.filter(({ code }) => code !== "RotaryKnob").map(({ index }) => index));
}

/** After another report of the keyboard. The count never goes down. `keyAt` gives the key of a sensor, or null. */
export function calibrationAfter(
  event: CalibrationEvent,
  before: CalibrationProgress,
  targets: ReadonlySet<number>,
  keyAt: (slot: number) => number | null,
): CalibrationProgress {
  const { keys, count } = reported(event, before.completed, keyAt);
  const completedIndexes = new Set(before.completedIndexes);
  for (const index of keys) if (index !== null && targets.has(index)) completedIndexes.add(index);
  const completed = Math.max(before.completed, completedIndexes.size, count);
  return { completed: Math.min(targets.size, completed), completedIndexes };
}

function reported(
  { type, index, data, ...rest }: CalibrationEvent,
  before: number,
  keyAt: (slot: number) => number | null,
): { keys: (number | null)[]; count: number } {
  if (type === "keyComplete") {
    const key = keyAt(Number(index));
    return { keys: [key], count: key === null ? before + 1 : 0 };
  }
  const slots = data?.keyIndexArray ?? rest.keyIndexArray;
  if (slots) return { keys: [...slots].map(keyAt), count: 0 };
  return { keys: [], count: Math.trunc(Number(data?.progress ?? rest.progress)) || 0 };
}
