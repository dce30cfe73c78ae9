import type { TriggerThresholds } from "../../studio/core/panels";
import type { TriggerSettings } from "../../studio/core/state/he-settings";
import { clamp } from "../../studio/core/texts";

/** Where a key is against its set points. */
export type KeyState = "active" | "armed" | "released";

/** `max` is the full travel, in steps as all the rest. */
export function setPoints(
  max: number,
  { travel: actuation, interval1: release }: TriggerSettings,
): TriggerThresholds {
  const releasePoint = clamp(actuation - release, 0, max);
  return {
    max,
    actuation,
    releasePoint,
    actuationPct: `${(actuation / max) * 100}%`,
    releasePct: `${(releasePoint / max) * 100}%`,
  };
}

/** Without a distance of its own, a key lets go where it acts and is never armed. */
export function keyState(depth: number, { actuation, releasePoint }: TriggerThresholds): KeyState {
  if (depth >= actuation) return "active";
  return depth > 0 && depth >= releasePoint ? "armed" : "released";
}
