import type { ProfileData } from "../../../studio/core/state/profiles";
import type { ProfileContext } from "../context";
import { holdKeyMaps } from "./key-maps";
import { holdLighting } from "./lighting";
import { holdDeadband, holdSwitchTypes, holdTriggers } from "./per-key";
import { holdGameLock, holdSocd } from "./rules";
import type { Part } from "./verified";

export { writeLighting } from "./lighting";
export { holdPollRate } from "./poll-rate";

type Hold = (context: ProfileContext, data: ProfileData) => Promise<boolean>;

/** Each brings its part of a profile onto the keyboard. False when the profile says nothing about it. */
export const HOLD: Readonly<Record<Part, Hold>> = {
  keyMaps: holdKeyMaps,
  triggers: holdTriggers,
  lighting: holdLighting,
  deadband: holdDeadband,
  socd: holdSocd,
  keyAxis: holdSwitchTypes,
  winLock: holdGameLock,
};
