import type { ProfileRecord } from "../../../core/state/profiles";
import { errorMessage, setText } from "../../../core/texts";
import type { ProfileContext } from "../context";
import { renderProfileAvatarContent } from "./avatar-picture";
import type { CreationOptions } from "./custom-profiles";
import type { ListParts } from "./parts";

/** The profile menu and the profile manager. Their code loads when the user first opens one of them. */
export interface ProfileLists {
  /** Redraws the menu's button and any open list. */
  renderProfileLists(): void;
  /** Redraws only the menu. */
  renderProfileSelect(): void;
  setProfileSelectOpen(open: boolean): void;
  openProfileManager(): Promise<void>;
  closeProfileManager(): void;
  closeProfileIconPicker(options?: { restoreFocus?: boolean }): void;

  /** Asks the user to sign in first, if necessary. */
  requestNewProfile(options?: CreationOptions): Promise<ProfileRecord | null>;
  requestDuplicateProfile(id: string, options?: CreationOptions): Promise<ProfileRecord | null>;
  confirmDeleteProfile(profile: ProfileRecord): Promise<boolean>;
  deleteLocalProfile(id: string): Promise<boolean>;
  renameLocalProfile(id: string, name: string): Promise<boolean>;
  /** Returns the number of running deletions. Don't start a sync until it is 0. */
  profileDeletionsInProgress(): number;

  /** Updates the pictures at the end of every sync. Returns true if all uploaded ones are current. */
  refreshProfileAvatarUrls(): Promise<boolean>;
  /** Forgets the address of a deleted picture. Without a path, forgets all, because the account has changed. */
  forgetAvatarUrls(path?: string): void;
  renderAccountAvatars(): void;
  /** Updates the account's picture. Call this when a user has signed in. */
  refreshAccountAvatarUrl(): Promise<boolean>;
  requestAccountAvatarUpload(): Promise<void>;
}

export function createProfileLists(context: ProfileContext): ProfileLists {
  const { state, dom, page } = context;
  const { profileSelect, profileSelectButton, profileSelectMenu } = dom;
  let loaded: ListParts | null = null;

  async function load(): Promise<ListParts> {
    const { createListParts } = await import("./parts");
    loaded ??= createListParts(context);
    return loaded;
  }

  const menuIsOpen = () => profileSelect.classList.contains("is-open");

  /** Runs a task once the lists are loaded. Callers don't wait for it. */
  async function afterLoading(task: (lists: ListParts) => void): Promise<void> {
    try {
      task(await load());
    } catch (error) {
      page.core.log("Profiles unavailable", errorMessage(error));
    }
  }

  function setProfileSelectOpen(open: boolean): void {
    if (open === menuIsOpen()) return;
    profileSelect.classList.toggle("is-open", open);
    profileSelectButton.ariaExpanded = String(open);
    if (open) {
      void afterLoading((lists) => menuIsOpen() && lists.enterProfileMenu());
      return;
    }
    if (profileSelectMenu.contains(document.activeElement))
      profileSelectButton.focus({ preventScroll: true });
    if (dom.profileManagerOverlay.hidden) loaded?.cancelProfileRename();
  }

  function renderProfileSelect(): void {
    const { profiles } = context;
    profiles.ensureLayoutDefaultProfile();
    const active = profiles.profileInUse();
    if (!active) return;
    // If the active profile was deleted, the page still has its settings. They must not be saved in this
    // profile.
    if (!state.activeProfileId || profiles.currentProfile()) profiles.rememberActiveProfile(active);
    for (const element of [dom.profileSelectLabel, dom.importTarget]) setText(element, active.name);
    renderProfileAvatarContent(state.auth, dom.profileSelectAvatar, active);
    // The rows of a closed menu aren't visible.
    if (menuIsOpen()) loaded?.renderProfileMenu();
  }

  return {
    renderProfileSelect,
    setProfileSelectOpen,

    renderProfileLists() {
      renderProfileSelect();
      if (!dom.profileManagerOverlay.hidden) loaded?.renderProfileManager();
      context.profiles.renderProfileAuthState();
    },

    openProfileManager: async () => (await load()).openProfileManager(),
    closeProfileManager: () => loaded?.closeProfileManager(),
    closeProfileIconPicker: (options) => loaded?.closeProfileIconPicker(options),

    requestNewProfile: async (options) => (await load()).requestNewProfile(options),
    requestDuplicateProfile: async (id, options) => (await load()).requestDuplicateProfile(id, options),
    confirmDeleteProfile: async (profile) => (await load()).confirmDeleteProfile(profile),
    deleteLocalProfile: async (id) => (await load()).deleteLocalProfile(id),
    renameLocalProfile: async (id, name) => (await load()).renameLocalProfile(id, name),
    profileDeletionsInProgress: () => loaded?.profileDeletionsInProgress() ?? 0,

    refreshProfileAvatarUrls: async () => (await load()).refreshProfileAvatarUrls(),
    refreshAccountAvatarUrl: async () => (await load()).refreshAccountAvatarUrl(),
    requestAccountAvatarUpload: async () => (await load()).requestAccountAvatarUpload(),

    renderAccountAvatars() {
      // Without an account, there is no picture.
      if (loaded || state.auth.user) void afterLoading((lists) => lists.renderAccountAvatars());
    },

    forgetAvatarUrls(path) {
      const { avatarUrls } = state.auth;
      if (path !== undefined) avatarUrls.delete(path);
      else {
        avatarUrls.clear();
        state.auth.accountAvatarUrl = "";
      }
    },
  };
}
