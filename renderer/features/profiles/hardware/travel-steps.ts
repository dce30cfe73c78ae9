import type { PageFunctions } from "../../../core/page";
import type { ProfileData } from "../../../core/state/profiles";

const TRIGGER_DISTANCES = ["travel", "interval1", "interval2"];
const DEADBAND_DISTANCES = ["deadbandTop", "deadbandBottom"];

/**
 * Converts settings to the travel steps of the keyboard on the page. The length and number of steps depend on
 * the firmware, so they can change on the same board. A profile without its own step length uses the
 * keyboard's.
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

/** Converts the distances. A distance above 0 never becomes 0. */
function scaled(entry: object, distances: readonly string[], factor: number, most: number): object {
  const values = Object.entries(entry).map(([name, value]) => {
    const isDistance = distances.includes(name) && value > 0;
    return [name, isDistance ? Math.min(most, Math.max(1, Math.round(value * factor))) : value] as const;
  });
  return Object.fromEntries(values);
}
