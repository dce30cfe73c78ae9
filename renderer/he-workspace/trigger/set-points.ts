import type { TriggerThresholds } from "../../studio/core/panels";
import { clamp } from "../../studio/core/texts";

/** Where a key is against its set points. */
export type KeyState = "active" | "armed" | "released";

/** All in steps. */
export function setPoints(max: number, actuation: number, release: number): TriggerThresholds {
  const releasePoint = clamp(actuation - release, 0, max);
  return {
    max,
    actuation,
    release,
    releasePoint,
    actuationPct: `${(actuation / max) * 100}%`,
    releasePct: `${(releasePoint / max) * 100}%`,
  };
}

/** `hasReleasePoint`: the key lets go at a point of its own. */
export function keyState(depth: number, points: TriggerThresholds, hasReleasePoint: boolean): KeyState {
  if (depth >= points.actuation) return "active";
  return hasReleasePoint && depth >= points.releasePoint && depth > 0 ? "armed" : "released";
}
