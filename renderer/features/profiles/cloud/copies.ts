import type { ProfileRecord } from "../../../core/state/profiles";
import type { ProfileContext } from "../context";
import { profileSettingsAgree } from "../effective-settings";
import { copyOfProfile, profileSettingsSignature } from "../records";
import { cloudSignatureDigest } from "../signatures";

/**
 * Returns a copy of settings that will be replaced. A second attempt and other windows give it the same id, so that
 * there is only one.
 */
export function copyForOwner(profile: ProfileRecord, ownerId: string): ProfileRecord {
  const content = [ownerId, profile.id, profileSettingsSignature(profile.data)].join();
  const [, digest] = cloudSignatureDigest(content).split(":");
  return { ...copyOfProfile(profile), id: `profile-${digest}`, ownerId };
}

/** Adds a copy, unless there is one with the same settings. Returns the copy in the list. */
export function addCopy({ state, profiles }: ProfileContext, copy: ProfileRecord): ProfileRecord {
  for (;;) {
    const known = state.profiles.find(({ id }) => id === copy.id);
    if (!known) break;
    if (profileSettingsAgree(known.data, copy.data)) return known;
    // The user has changed that copy since.
    copy.id += "-2";
  }
  profiles.nameDistinctly(copy);
  state.profiles.push(copy);
  return copy;
}
