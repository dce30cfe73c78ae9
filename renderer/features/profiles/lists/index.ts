import type { ProfileRecord } from "../../../studio/core/state/profiles";
import { errorMessage, setText } from "../../../studio/core/texts";
import type { ProfileContext } from "../context";
import { renderProfileAvatarContent } from "./avatar-picture";
import type { CreationOptions } from "./custom-profiles";
import type { ListParts } from "./parts";

/** The menu of profiles, their manager, and what is done there. What nobody has opened yet isn't loaded. */
export interface ProfileLists {
  /** The menu's button and whatever of the lists is open. */
  renderProfileLists(): void;
  /** The menu alone. */
  renderProfileSelect(): void;
  setProfileSelectOpen(open: boolean): void;
  openProfileManager(): Promise<void>;
  closeProfileManager(): void;
  closeProfileIconPicker(options?: { restoreFocus?: boolean }): void;

  /** Signs in first, when nobody is. */
  requestNewProfile(options?: CreationOptions): Promise<ProfileRecord | null>;
  requestDuplicateProfile(id: string, options?: CreationOptions): Promise<ProfileRecord | null>;
  confirmDeleteProfile(profile: ProfileRecord): Promise<boolean>;
  deleteLocalProfile(id: string): Promise<boolean>;
  renameLocalProfile(id: string, name: string): Promise<boolean>;
  /** No sync may start until it is zero again. */
  profileDeletionsInProgress(): number;

  /** At the end of every sync. True when all uploaded pictures are current. */
  refreshProfileAvatarUrls(): Promise<boolean>;
  /** The account has changed, or a picture was deleted. Without a path: all of them. */
  forgetAvatarUrls(path?: string): void;
  renderAccountAvatars(): void;
  /** Once a user is known. */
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

  /** For what nobody waits for. */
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
    // While the page still has the settings of a profile that is gone, they must not become this one's.
    if (!state.activeProfileId || profiles.currentProfile()) profiles.rememberActiveProfile(active);
    setText(dom.profileSelectLabel, active.name);
    renderProfileAvatarContent(state.auth, dom.profileSelectAvatar, active);
    // Nobody sees the rows of a closed menu.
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
      // Without an account there are no pictures of it.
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
