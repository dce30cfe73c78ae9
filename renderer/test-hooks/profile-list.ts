import type { ProfileData, ProfileRecord } from "../core/state/profiles";
import type { TestHooksContext } from "../studio/wiring/test-hooks";

const PADDING_ID = "storage-test-padding";

/** Test hooks for the list of profiles, its storage and its dialogs. */
export function profileListHooks(context: TestHooksContext) {
  const { state, profileIsDefault } = context;
  const profileOf = (id: string) => state.profiles.find((profile) => profile.id === id);

  function paddingProfile(length: number): ProfileRecord {
    const data = { layout: "storage-test", note: "x".repeat(length) };
    return { id: PADDING_ID, name: "Storage test padding", data };
  }

  return {
    profile: context.snapshotProfileState,
    applyProfile: (data: ProfileData) => context.applyProfileSnapshot(data, { silent: true }),
    renameProfile: context.renameLocalProfile,
    deleteProfile: context.deleteLocalProfile,

    profileStore() {
      const { activeProfileId, activeProfileIds, profiles } = state;
      return context.cloneProfileValue({ activeProfileId, activeProfileIds, profiles });
    },

    legacyNeedsDeviceSeed(id: string): boolean {
      const profile = profileOf(id);
      return profile !== undefined && context.legacyDefaultProfileNeedsDeviceSeed(profile);
    },

    showProfileSwitch(name = "Test profile", deferOverlayMs = 0): void {
      context.setProfileSwitchBusy(true, { name }, { deferOverlayMs });
    },
    hideProfileSwitch: () => context.setProfileSwitchBusy(false),

    /**
     * Moves the Default profile to the end of the stored list. The menus still show it first. Returns true if
     * the order has changed.
     */
    moveDefaultProfileLast(): boolean {
      const own = state.profiles.filter(({ data }) => data.layout === state.layoutName);
      const standard = own.find(profileIsDefault);
      const custom = own.find((profile) => !profileIsDefault(profile));
      if (!standard || !custom) return false;
      state.profiles = [...state.profiles.filter((profile) => profile !== standard), standard];
      context.persistProfiles({ syncCloud: false });
      context.renderProfileLists();
      return state.profiles.indexOf(custom) < state.profiles.indexOf(standard);
    },

    // The user's answer isn't used.
    showFactoryResetConfirm(deviceName = context.layoutDisplayName()): void {
      void context.confirmFactoryReset(deviceName);
    },
    showDeleteProfileConfirm(id: string): void {
      const profile = profileOf(id);
      if (profile && !profileIsDefault(profile)) void context.confirmDeleteProfile(profile);
    },

    /**
     * Saves the profiles. `padding` adds this many characters, and `touch` makes them differ from the last
     * save.
     */
    persistProfileStore({ syncCloud = true, touch = false, padding = 0 } = {}): void {
      state.profiles = state.profiles.filter(({ id }) => id !== PADDING_ID);
      if (padding > 0) state.profiles.push(paddingProfile(padding));
      const active = profileOf(state.activeProfileId);
      if (touch && active) {
        active.updatedAt = new Date(Date.now() + Math.floor(Math.random() * 1000)).toISOString();
      }
      context.persistProfiles({ syncCloud });
    },
  };
}
