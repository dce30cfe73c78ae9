import type { PageFunctions } from "../../../studio/core/page";
import type { ProfileData } from "../../../studio/core/state/profiles";

const TRIGGER_DISTANCES = ["travel", "interval1", "interval2"];
const DEADBAND_DISTANCES = ["deadbandTop", "deadbandBottom"];

/**
 * The same settings as the keyboard on the page counts them. How long its steps are and how many it has is up to its
 * firmware, so the same board may have others by now. A profile that doesn't tell its own has the keyboard's.
 */
export function inTravelSteps(data: ProfileData, { trigger }: Pick<PageFunctions, "trigger">): ProfileData {
  const [stepMm, most] = [trigger.triggerUnitMm(), trigger.getTravelMax()];
  const factor = Number(data.travelStepMm) / stepMm || 1;
  const inSteps = (entry: unknown, distances: readonly string[]) =>
    typeof entry === "object" && entry !== null ? scaled(entry, distances, factor, most) : entry;
  const { triggers, deadband } = data;
  return {
    ...data,
    ...(data.travelStepMm !== undefined && { travelStepMm: stepMm }),
    ...(Array.isArray(triggers) && {
      triggers: triggers.map((pair) =>
        Array.isArray(pair) ? [pair[0], inSteps(pair[1], TRIGGER_DISTANCES)] : pair,
      ),
    }),
    ...(Array.isArray(deadband) && {
      deadband: deadband.map((entry) => inSteps(entry, DEADBAND_DISTANCES)),
    }),
  };
}

/** What was set stays set: no distance becomes none. */
function scaled(entry: object, distances: readonly string[], factor: number, most: number): object {
  const values = Object.entries(entry).map(([name, value]) => {
    const isDistance = distances.includes(name) && value > 0;
    return [name, isDistance ? Math.min(most, Math.max(1, Math.round(value * factor))) : value] as const;
  });
  return Object.fromEntries(values);
}
