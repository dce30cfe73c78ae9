import type { ProfileData } from "../../../studio/core/state/profiles";
import type { ProfileContext } from "../context";
import { writeKeyMaps } from "./key-maps";
import { writeSavedLighting } from "./lighting";
import { writeDeadband, writeSwitchTypes, writeTriggers } from "./per-key";
import { writeGameLock, writeSocd } from "./rules";
import type { Part } from "./verified";

export { writeLighting } from "./lighting";
export { writePollRate } from "./poll-rate";

type Writer = (context: ProfileContext, data: ProfileData) => Promise<boolean | "unchanged">;

/**
 * Each brings its part of a profile onto the keyboard. False when the profile says nothing about it; one that can tell
 * returns "unchanged" when the keyboard had it already.
 */
export const WRITERS: Readonly<Record<Part, Writer>> = {
  keyMaps: writeKeyMaps,
  triggers: writeTriggers,
  lighting: writeSavedLighting,
  deadband: writeDeadband,
  socd: writeSocd,
  keyAxis: writeSwitchTypes,
  winLock: writeGameLock,
};
