import type { ProfileContext } from "../context";
import type { HePart, SavedHeProfile } from "../he-profile";
import { writeKeyMaps } from "./key-maps";
import { writeSavedLighting } from "./lighting";
import { writeDeadband, writeSwitchTypes, writeTriggers } from "./per-key";
import { writeGameLock, writeSocd } from "./rules";

export { writeLighting } from "./lighting";
export { writePollRate } from "./poll-rate";

type Writer = (context: ProfileContext, data: SavedHeProfile) => Promise<boolean | "unchanged">;

/**
 * Each brings its part of a profile onto the keyboard. False when the profile says nothing about it; one that can tell
 * returns "unchanged" when the keyboard had it already.
 */
export const WRITERS: Readonly<Record<HePart, Writer>> = {
  keyMaps: writeKeyMaps,
  triggers: writeTriggers,
  lighting: writeSavedLighting,
  deadband: writeDeadband,
  socd: writeSocd,
  keyAxis: writeSwitchTypes,
  winLock: writeGameLock,
};
