/*
 * Gives each profile its picture, either a game icon or an uploaded file. Both ways of changing it
 * update the profile record, save it locally without the automatic sync, redraw the lists and then
 * wait for a sync of their own, so that the log can tell the outcome. Signed addresses are kept in
 * `state.auth.avatarUrls`, with their age and version in a private map. The refresh compares the
 * two to sign only what is outdated.
 */
import type { ProfileRecord } from "../../../core/state/profiles";
import { accountErrorMessage } from "../account-error";
import { GAME_PROFILE_ICON_BY_ID } from "../game-icons";
import { profileLayout, profilePeripheralType, touchProfile } from "../records";
import {
  avatarPathOf,
  chooseAvatarFile,
  MAX_PROFILE_AVATAR_BYTES,
  openAvatarStorage,
  PROFILE_AVATAR_BUCKET,
  validateProfileAvatarFile,
} from "./avatar-files";
import { renderProfileAvatarContent } from "./avatar-picture";
import type { ListContext } from "./parts";
import { createRowButton, createText } from "./row-controls";

/**
 * Signed addresses are valid for a week, so one that is reused for up to a day has at least six
 * days left. With an unchanged version, an address signed 23 hours ago is kept and one signed 25
 * hours ago is replaced.
 */
const AVATAR_URL_REUSE_MS = 24 * 60 * 60 * 1000;

export interface ProfileAvatars {
  createProfileAvatar(profile: ProfileRecord, options?: { interactive?: boolean }): HTMLElement;
  requestProfileAvatarUpload(profile: ProfileRecord): void;
  uploadProfileAvatar(profile: ProfileRecord, file: File): Promise<boolean>;
  /** Sets a game icon and deletes an uploaded picture. */
  selectProfileAvatarPreset(profile: ProfileRecord, presetId: string): Promise<boolean>;
  /** Updates the pictures at the end of every sync. Returns true if all are current. */
  refreshProfileAvatarUrls(): Promise<boolean>;
}

/** Returns the profile's version, because its picture may change with it. */
const versionOf = (profile: ProfileRecord) => profile.cloudUpdatedAt || profile.updatedAt || "";

export function createProfileAvatars(context: ListContext): ProfileAvatars {
  const { state, page } = context;
  // Tells for each path when its address was signed and for which version of the profile. Use
  // `rememberUrl` to change it together with `avatarUrls`.
  const signatures = new Map<string, { signedAt: number; version: string }>();
  // The ids of profiles with a running upload. Their buttons are drawn disabled, which prevents a
  // second upload from there.
  const uploading = new Set<string>();

  const openStorage = () => openAvatarStorage(state.auth, PROFILE_AVATAR_BUCKET);
  const signIn = () => context.profiles.openProfileAuth();

  function rememberUrl(path: string, url: string, version: string): void {
    state.auth.avatarUrls.set(path, url);
    signatures.set(path, { signedAt: Date.now(), version });
  }

  async function uploadProfileAvatar(profile: ProfileRecord, file: File): Promise<boolean> {
    const { profiles } = context;
    const { user } = state.auth;
    const storage = openStorage();
    if (!storage || !user) {
      signIn();
      return false;
    }
    uploading.add(profile.id);
    profiles.renderProfileLists();
    try {
      // An unsuitable file is refused before anything is synced or sent.
      await validateProfileAvatarFile(file, MAX_PROFILE_AVATAR_BYTES);
      // The picture's path contains the id of the profile's cloud copy.
      const isSynced = async () =>
        profiles.profileIsCloudSynced(profile) ||
        ((await profiles.synchronizeCloudProfiles()) && profiles.profileIsCloudSynced(profile));
      if (!(await isSynced())) throw new Error("Sync this profile before adding its avatar.");
      // Gives "" if any of these names is empty or contains a slash.
      const path = avatarPathOf(user.id, profilePeripheralType(profile), profileLayout(profile), profile.id);
      if (!path) throw new Error("This profile cannot use an avatar until it has a valid cloud identity.");
      await storage.upload(path, file);
      const url = (await storage.sign([path])).get(path) ?? "";

      // The profile changes only after the upload and the signing have succeeded, so an error up
      // to here leaves its old picture or icon in place.
      profile.avatarPath = path;
      delete profile.avatarPreset;
      touchProfile(profile);
      // Must come after `touchProfile`, so that the address is remembered for the version that the
      // profile has now.
      rememberUrl(path, url, versionOf(profile));
      profiles.persistProfiles({ syncCloud: false });
      profiles.renderProfileLists();
      // Checks again, now for the changed profile. If this fails, the new picture stays in the
      // profile and on the page, but the result is false.
      if (!(await isSynced())) {
        throw new Error("The avatar was uploaded, but its profile is still waiting to sync.");
      }
      page.core.log("Profile avatar updated", profile.name);
      return true;
    } catch (error) {
      page.core.log("Profile avatar update failed", accountErrorMessage(error));
      return false;
    } finally {
      // Runs after success and failure alike, and the lists are drawn again to enable the button.
      uploading.delete(profile.id);
      profiles.renderProfileLists();
    }
  }

  return {
    uploadProfileAvatar,

    createProfileAvatar(profile, { interactive = false } = {}) {
      if (!interactive) {
        const avatar = createText("profile-avatar", "");
        avatar.ariaHidden = "true";
        renderProfileAvatarContent(state.auth, avatar, profile);
        return avatar;
      }
      const isUploading = uploading.has(profile.id);
      const { user } = state.auth;
      const avatar = createRowButton(context, {
        className: `profile-avatar profile-avatar-upload${isUploading ? " is-uploading" : ""}`,
        label: user ? `Change avatar for ${profile.name}` : "Sign in to add a profile avatar",
        disabled: isUploading,
        // Reads the user at the time of the click, since the sign-in may have changed after the
        // button was drawn.
        onClick: () => (state.auth.user ? context.profiles.openProfileIconPicker(profile, avatar) : signIn()),
      });
      renderProfileAvatarContent(state.auth, avatar, profile);
      // Without a picture, the button shows a plus sign instead.
      if (!avatar.firstChild) avatar.append(createText("", "+"));
      return avatar;
    },

    requestProfileAvatarUpload(profile) {
      if (state.auth.user) chooseAvatarFile((file) => uploadProfileAvatar(profile, file));
      else signIn();
    },

    async selectProfileAvatarPreset(profile, presetId) {
      const { profiles } = context;
      const icon = GAME_PROFILE_ICON_BY_ID.get(presetId);
      if (!icon) return false;
      if (!state.auth.user) {
        signIn();
        return false;
      }
      try {
        const { avatarPath } = profile;
        if (avatarPath) {
          // Deleting comes first. If it fails, the profile keeps its path and the icon isn't set.
          await openStorage()?.remove(avatarPath);
          profiles.forgetAvatarUrls(avatarPath);
          delete profile.avatarPath;
        }
        profile.avatarPreset = icon.id;
        touchProfile(profile);
        profiles.persistProfiles({ syncCloud: false });
        profiles.renderProfileLists();
        profiles.closeProfileIconPicker();
        // The icon is already saved on this computer, so a sync that doesn't succeed only changes
        // the log message. The result is true in both cases.
        const synced = !!state.auth.client && (await profiles.synchronizeCloudProfiles());
        if (synced && profiles.profileIsCloudSynced(profile)) {
          page.core.log("Game icon updated", `${profile.name} · ${icon.label}`);
        } else {
          page.core.log(
            "Game icon saved locally",
            `${icon.label} will sync when the cloud connection is ready.`,
          );
        }
        return true;
      } catch (error) {
        page.core.log("Game icon update failed", accountErrorMessage(error));
        return false;
      }
    },

    async refreshProfileAvatarUrls() {
      const { profiles } = context;
      const { user, avatarUrls } = state.auth;
      const storage = openStorage();
      if (!storage || !user) return false;
      const wanted = new Map<string, string>();
      for (const profile of state.profiles) {
        if (profile.avatarPath && profiles.profileCanSyncToCloud(profile)) {
          wanted.set(profile.avatarPath, versionOf(profile));
        }
      }
      // Addresses of pictures that no profile uses any longer, for example after a profile was
      // deleted or got an icon.
      const unwanted = [...avatarUrls.keys()].filter((path) => !wanted.has(path));
      for (const path of unwanted) profiles.forgetAvatarUrls(path);
      const stale = [...wanted].filter(([path, version]) => {
        const known = signatures.get(path);
        const isFresh = known?.version === version && Date.now() - known.signedAt <= AVATAR_URL_REUSE_MS;
        // The second condition matters when an address was forgotten: its entry in `signatures`
        // may still look fresh, although there is nothing left to show.
        return !isFresh || !avatarUrls.has(path);
      });
      try {
        if (stale.length > 0) {
          const signed = await storage.sign(stale.map(([path]) => path));
          // Another user may have signed in during the request. These addresses must not enter
          // that user's state.
          if (state.auth.user?.id !== user.id) return false;
          for (const [path, version] of stale) {
            const url = signed.get(path);
            // A picture that doesn't exist has no address. It isn't remembered, so the next
            // refresh asks for it again.
            if (url) rememberUrl(path, url, version);
          }
        }
        // Nothing is redrawn if all addresses were still current, which is also a success.
        if (stale.length > 0 || unwanted.length > 0) profiles.renderProfileLists();
        return true;
      } catch (error) {
        page.core.log("Profile avatars unavailable", accountErrorMessage(error));
        return false;
      }
    },
  };
}
