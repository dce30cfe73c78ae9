/*
 * Builds the functions of the profile lists and joins them into one object. Every factory gets the
 * same context, whose profiles object is filled only after all of them have returned. They can
 * therefore call each other freely later on, but must not call or destructure a list function
 * while they are being created.
 */
import type { ProfileContext } from "../context";
import { type AccountAvatar, createAccountAvatar } from "./account-avatar";
import { createProfileAvatars, type ProfileAvatars } from "./avatars";
import { bindListControls } from "./controls";
import { type CustomProfiles, createCustomProfiles } from "./custom-profiles";
import { createIconPicker, type IconPicker } from "./icon-picker";
import type { ProfileLists } from "./index";
import { createProfileManager, type ProfileManager } from "./manager";
import { createProfileMenuRows, type ProfileMenuRows } from "./menu-rows";
import { createProfileRenaming, type ProfileRenaming } from "./renaming";
import { createSyncIndicators, type SyncIndicators } from "./sync-indicator";

/** Functions that load with the first click. */
export interface ListParts
  extends ProfileMenuRows,
    ProfileManager,
    ProfileRenaming,
    SyncIndicators,
    CustomProfiles,
    ProfileAvatars,
    IconPicker,
    AccountAvatar {}

/** The context of the lists, which includes their own functions. */
export interface ListContext extends Omit<ProfileContext, "profiles"> {
  /**
   * Names that ListParts declares are left out of the other two types, so its own signatures
   * apply.
   */
  readonly profiles: Omit<ProfileContext["profiles"], keyof ListParts> &
    Omit<ProfileLists, keyof ListParts> &
    ListParts;
}

export function createListParts(page: ProfileContext): ListParts {
  // This is a shallow copy, so the page's own object isn't changed here, and functions added to
  // that object later don't show up in this one. The cast covers the time until the list functions
  // are assigned.
  const profiles = { ...page.profiles } as unknown as ListContext["profiles"];
  const context: ListContext = { ...page, profiles };
  // Assigning into the existing object matters, because the factories already hold a reference to
  // it through the context.
  Object.assign(profiles, {
    ...createProfileMenuRows(context),
    ...createProfileManager(context),
    ...createProfileRenaming(context),
    ...createSyncIndicators(context),
    ...createCustomProfiles(context),
    ...createProfileAvatars(context),
    ...createIconPicker(context),
    ...createAccountAvatar(context),
  } satisfies ListParts);
  // The controls are bound last, when the functions they may need are in place.
  bindListControls(context);
  return profiles;
}
