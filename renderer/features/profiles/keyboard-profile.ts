import type { StudioState } from "../../studio/core/state";
import type { ProfileData, ProfileRecord } from "../../studio/core/state/profiles";
import { stableProfileJson } from "./signatures";

/**
 * Settings that a profile records but never brings onto a connected keyboard: another one of the same model goes on
 * having its own.
 */
const ONLY_RECORDED = ["pollRate", "macros", "macroProfile", "advancedKeys"] as const;

type Recorded = Pick<StudioState, (typeof ONLY_RECORDED)[number]>;
type KeyboardPage = Pick<StudioState, "keyboardProfileId" | "keyboardRecords" | "layoutName"> & Recorded;

/** From now on the keyboard's screens hold this profile's settings. Nothing changes for profiles of other devices. */
export function noteKeyboardProfile(state: KeyboardPage, { id, data }: ProfileRecord): void {
  if (data.layout !== state.layoutName) return;
  state.keyboardProfileId = id;
  noteKeyboardRecords(state);
}

/** The profile was changed elsewhere, and the keyboard's screens still have its former settings. */
export function forgetKeyboardProfile(
  state: Pick<StudioState, "keyboardProfileId">,
  { id }: Pick<ProfileRecord, "id">,
): void {
  if (state.keyboardProfileId === id) state.keyboardProfileId = "";
}

/** What the page has of the recorded settings is known by now: only a later change is one for the profile. */
export function noteKeyboardRecords(state: Pick<StudioState, "keyboardRecords"> & Recorded): void {
  state.keyboardRecords = Object.fromEntries(
    ONLY_RECORDED.map((member) => [member, stableProfileJson(state[member])]),
  );
}

/** Settings from the page, where `saved` keeps what it has recorded of another keyboard as long as nobody changes it. */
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
