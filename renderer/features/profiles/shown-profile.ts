import type { StudioState } from "../../core/state";
import type { ProfileRecord } from "../../core/state/profiles";
import { PERIPHERAL_KEYBOARD, type PeripheralType } from "../../registry";
import { noteKeyboardRecords } from "./keyboard-profile";
import { screensOf } from "./page-owner";

type ShownProfiles = Pick<StudioState, "shownProfileIds" | "settingsAfterRefusal">;
type Screens = ShownProfiles & Pick<StudioState, "layoutName"> & Parameters<typeof noteKeyboardRecords>[0];

/**
 * Records that the screens of the profile's device hold its settings. Edits there are saved in it from now on. Call this
 * only after the profile was shown, or was filled from these screens.
 */
export function noteShownProfile(state: Screens, profile: ProfileRecord): void {
  delete state.settingsAfterRefusal[screensOf(profile.data.layout)];
  noteCopiedProfile(state, profile);
}

/** Records that edits are saved in a new copy of the shown profile from now on. */
export function noteCopiedProfile(state: Screens, { id, data }: ProfileRecord): void {
  const { layout } = data;
  const screens = screensOf(layout);
  if (screens === PERIPHERAL_KEYBOARD && layout !== state.layoutName) return;
  state.shownProfileIds[screens] = id;
  if (screens === PERIPHERAL_KEYBOARD) noteKeyboardRecords(state, data);
}

/**
 * Forgets which profile a device's screens show, because they get settings from somewhere else: those of another model,
 * or those that were read from a device. Nothing is saved from them until a profile is noted again.
 */
export function forgetShownProfile({ shownProfileIds }: ShownProfiles, screens: PeripheralType): void {
  shownProfileIds[screens] = "";
}

/** Records that the profile was changed elsewhere. Screens that show it still hold its old settings. */
export function forgetChangedProfile({ shownProfileIds }: ShownProfiles, { id, data }: ProfileRecord): void {
  const screens = screensOf(data.layout);
  if (shownProfileIds[screens] === id) shownProfileIds[screens] = "";
}
