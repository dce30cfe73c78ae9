import type { TriggerThresholds } from "../../studio/core/panels";
import type { TriggerSettings } from "../../studio/core/state/he-settings";
import { clamp } from "../../studio/core/texts";
import { TRIGGER_MODE_RAPID_DUAL } from "./settings";

/** `max` is the full travel, in steps as all the rest. */
export function setPoints(
  max: number,
  { mode, travel: actuation, interval1 }: TriggerSettings,
): TriggerThresholds {
  // A keyboard may keep a distance that its mode doesn't use.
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
