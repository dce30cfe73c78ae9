import type { ProfileData } from "../../core/state/profiles";
import { withoutKeyboardRecords } from "./keyboard-profile";
import { profileSettingsSignature } from "./records";
import { cloudSignatureDigest } from "./signatures";

/** Members that describe the view on the page. */
const VIEW_MEMBERS = ["keyboardView", "layer", "riloSkin"];

function effectiveSignature(data: ProfileData): string {
  const settings = withoutKeyboardRecords(data);
  for (const member of VIEW_MEMBERS) delete settings[member];
  return profileSettingsSignature(settings);
}

/** Returns true if both have the same effect on a device that gets them. */
export function profileSettingsAgree(one: ProfileData, other: ProfileData): boolean {
  return effectiveSignature(one) === effectiveSignature(other);
}

/** Returns a checksum that is the same for settings with the same effect on a device that gets them. */
export function profileSettingsDigest(data: ProfileData): string {
  return cloudSignatureDigest(effectiveSignature(data));
}
