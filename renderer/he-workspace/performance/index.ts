/*
 * Assembles the performance section from its parts, which share the studio's state, and binds
 * their controls. Other sections get just the picked methods as `page.performance`.
 */
import type { Studio } from "../../core/page";
import { pick } from "../../core/stored";
import { createCalibration } from "./calibration";
import { bindPerformance } from "./controls";
import { createDeadband } from "./deadband";
import { createPollRate } from "./poll-rate";
import { createSwitchTypes } from "./switch-type";

export type Performance = ReturnType<typeof createPerformance>;

/** Creates the performance section: polling rate, deadbands, switch types and calibration. */
export function createPerformance(studio: Studio) {
  const calibration = createCalibration(studio);
  const deadband = createDeadband(studio);
  const switchTypes = createSwitchTypes(studio);
  // The controls need the full objects: starting a calibration or reading and resetting deadbands,
  // for example, isn't in the object returned below.
  bindPerformance(studio, { ...calibration, ...deadband, ...switchTypes });

  return {
    ...createPollRate(studio),
    ...pick(calibration, "stopCalibration", "renderCalibrationStatus"),
    ...pick(deadband, "renderDeadband", "applyDeadband", "ingestDeadband", "clearDeadbandDraft"),
    ...pick(switchTypes, "ingestSwitchTypes", "renderAxisControls"),
  };
}
