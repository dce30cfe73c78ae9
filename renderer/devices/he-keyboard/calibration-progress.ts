import type { CalibrationEvent } from "./sdk-types";

/**
 * Progress of a calibration. Some firmware reports only a count, which may be higher than the number of known
 * keys.
 */
export interface CalibrationProgress {
  readonly completed: number;
  readonly completedIndexes: Set<number>;
}

/** Returns the layout indexes of the keys that can be calibrated. Knobs have no travel. */
export function calibrationTargetIndexes(
  keys: readonly { readonly index: number; readonly code: string }[],
): Set<number> {
  return new Set(keys.filter(({ code }) => code !== "RotaryKnob").map(({ index }) => index));
}

/**
 * Returns the progress after another report from the keyboard. The count never decreases. `keyAt` returns the
 * key of a sensor, or null.
 */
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
