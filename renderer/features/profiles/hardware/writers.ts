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
 * Functions that write a part of a profile to the keyboard. They return false if the profile lacks that part.
 * Some return "unchanged" if the keyboard already had it.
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
