import type { TriggerSettings } from "../../core/state/he-settings";
import { clamp } from "../../core/texts";
import { TRIGGER_MODE_RAPID_DUAL } from "./settings";

/** The set points of a key, in steps of the keyboard's travel unit. */
export interface TriggerThresholds {
  /** Full travel */
  readonly max: number;
  readonly actuation: number;
  /** Where Rapid Trigger releases a key that rises from the actuation point. */
  readonly releasePoint: number;
  /** Style values: parts of the full travel. */
  readonly actuationPct: string;
  readonly releasePct: string;
}

/** Returns a key's set points, and their places on the meter. `max` is the full travel. All settings are in steps. */
export function setPoints(
  max: number,
  { mode, travel: actuation, interval1 }: TriggerSettings,
): TriggerThresholds {
  // A keyboard may store a distance that its mode doesn't use.
  const release = mode === TRIGGER_MODE_RAPID_DUAL ? interval1 : 0;
  const releasePoint = clamp(actuation - release, 0, max);
  return {
    max,
    actuation,
    releasePoint,
    actuationPct: `${(actuation / max) * 100}%`,
    releasePct: `${(releasePoint / max) * 100}%`,
  };
}
