import type { StudioState } from "../../core/state";
import type { ProfileData, ProfileRecord } from "../../core/state/profiles";
import { stableProfileJson } from "./signatures";

/**
 * Settings that a profile records but never writes to a keyboard when it is selected. Two keyboards of one model can
 * have different ones.
 */
const ONLY_RECORDED = ["pollRate", "macros", "macroProfile", "advancedKeys"] as const;

type Recorded = Pick<StudioState, (typeof ONLY_RECORDED)[number]>;
type KeyboardPage = Pick<StudioState, "keyboardProfileId" | "keyboardRecords" | "layoutName"> & Recorded;

/** Records that the keyboard's screens now hold this profile's settings. Ignores profiles of other models. */
export function noteKeyboardProfile(state: KeyboardPage, { id, data }: ProfileRecord): void {
  if (data.layout !== state.layoutName) return;
  state.keyboardProfileId = id;
  noteKeyboardRecords(state);
}

/** Records that the profile was changed elsewhere, and the keyboard's screens still show its old settings. */
export function forgetKeyboardProfile(
  state: Pick<StudioState, "keyboardProfileId">,
  { id }: Pick<ProfileRecord, "id">,
): void {
  if (state.keyboardProfileId === id) state.keyboardProfileId = "";
}

/** Remembers the recorded settings on the page, so that only later changes are saved in the profile. */
export function noteKeyboardRecords(state: Pick<StudioState, "keyboardRecords"> & Recorded): void {
  state.keyboardRecords = Object.fromEntries(
    ONLY_RECORDED.map((member) => [member, stableProfileJson(state[member])]),
  );
}

/** Returns `found`, but with the recorded settings of `saved` where the user hasn't changed them on the page. */
export function withOwnRecords(
  { keyboardRecords }: Pick<StudioState, "keyboardRecords">,
  found: ProfileData,
  saved: ProfileData,
): ProfileData {
  const own = ONLY_RECORDED.filter(
    (member) =>
      member in found && member in saved && stableProfileJson(found[member]) === keyboardRecords[member],
  );
  return { ...found, ...Object.fromEntries(own.map((member) => [member, saved[member]])) };
}
