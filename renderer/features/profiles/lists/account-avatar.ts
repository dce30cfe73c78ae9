/*
 * Shows, uploads and refreshes the picture of the signed-in account. An upload validates the file,
 * stores it at a path derived from the user's id, records that path in the user's metadata and
 * then shows it through a signed address. A refresh starts from the recorded path instead. Both
 * end in `state.auth.accountAvatarUrl`, from which the buttons are drawn.
 */
import type { AccountUser } from "../../../core/state/account";
import { setText } from "../../../core/texts";
import { accountErrorMessage } from "../account-error";
import {
  avatarPathOf,
  chooseAvatarFile,
  MAX_PROFILE_AVATAR_BYTES,
  openAvatarStorage,
  PROFILE_AVATAR_BUCKET,
  validateProfileAvatarFile,
} from "./avatar-files";
import { createAvatarImages } from "./avatar-picture";
import type { ListContext } from "./parts";

/**
 * Pictures already recorded are found only under this key, so changing it would make accounts lose
 * theirs.
 */
const ACCOUNT_AVATAR_METADATA_KEY = "ovhe_avatar_path";

export interface AccountAvatar {
  renderAccountAvatars(): void;
  /** Updates the account's picture. Call this when a user has signed in. */
  refreshAccountAvatarUrl(): Promise<boolean>;
  requestAccountAvatarUpload(): void;
  uploadAccountAvatar(file: File): Promise<boolean>;
}

export function expectedAccountAvatarPath(userId: string): string {
  return avatarPathOf(userId, "account");
}

/** Returns the path of the account's picture, or "" if the account's record of it is missing or wrong. */
export function accountAvatarPath({ id, user_metadata }: AccountUser): string {
  // The record is compared with the path built from the user's own id. For the user "mara", "
  // mara/account/avatar " is trimmed and accepted, while "someone/account/avatar" gives "".
  const recorded = String(user_metadata?.[ACCOUNT_AVATAR_METADATA_KEY] ?? "").trim();
  return recorded === expectedAccountAvatarPath(id) ? recorded : "";
}

interface AccountClient {
  auth: {
    updateUser(change: {
      data: Record<string, unknown>;
    }): Promise<{ data: { user: AccountUser | null }; error: { message: string } | null }>;
  };
}

export function createAccountAvatar(context: ListContext): AccountAvatar {
  const { state, dom, page } = context;
  // Disables the button and marks it as uploading at each rendering, so render again after
  // changing it.
  let isUploading = false;

  const openStorage = () => openAvatarStorage(state.auth, PROFILE_AVATAR_BUCKET);
  const signIn = () => context.profiles.openProfileAuth();

  function renderAccountAvatars(): void {
    const { user, accountAvatarUrl, busy } = state.auth;
    const src = user ? accountAvatarUrl : "";
    for (const trigger of dom.accountTriggers) {
      trigger.querySelector("[data-account-avatar]")?.replaceChildren(...createAvatarImages(src));
    }
    const button = dom.accountManagerAvatar as HTMLButtonElement;
    const add = document.createElement("span");
    add.className = "avatar-add";
    add.textContent = "+";
    button.replaceChildren(...(src ? createAvatarImages(src) : [add]));
    // Without a picture, the first letter of the account's name is left in `data-initial`, next to
    // the "+".
    if (src) delete button.dataset.initial;
    else button.dataset.initial = context.profiles.profileAccountName().charAt(0).toUpperCase();
    button.ariaLabel = src ? "Change account avatar" : "Add account avatar";
    button.title = button.ariaLabel;
    button.disabled = !user || busy || isUploading;
    button.classList.toggle("is-uploading", isUploading);
  }

  // Signs the path and shows the result. Returns false if there is no address for it, or if
  // another user has signed in while the request was running, since the address would then belong
  // to the wrong account.
  async function showPicture(path: string): Promise<boolean> {
    const userId = state.auth.user?.id;
    const url = (await openStorage()?.sign([path]))?.get(path);
    if (!url || state.auth.user?.id !== userId) return false;
    state.auth.accountAvatarUrl = url;
    renderAccountAvatars();
    return true;
  }

  // Writes the path to the user's metadata, where `refreshAccountAvatarUrl` finds it later.
  async function recordPath(path: string): Promise<void> {
    const { auth } = state.auth.client as AccountClient;
    const { data, error } = await auth.updateUser({ data: { [ACCOUNT_AVATAR_METADATA_KEY]: path } });
    if (error) throw new Error(error.message);
    // The answer may arrive after the account has changed. It must not replace the user who is
    // signed in now.
    if (!data.user || data.user.id !== state.auth.user?.id) return;
    state.auth.user = data.user;
    // The session holds its own reference to the user, which would otherwise keep the old
    // metadata.
    if (state.auth.session) state.auth.session.user = data.user;
  }

  async function uploadAccountAvatar(file: File): Promise<boolean> {
    const { user } = state.auth;
    const storage = openStorage();
    if (!storage || !user) {
      signIn();
      return false;
    }
    isUploading = true;
    setText(dom.accountManagerStatus, "");
    renderAccountAvatars();
    try {
      await validateProfileAvatarFile(file, MAX_PROFILE_AVATAR_BYTES);
      const path = expectedAccountAvatarPath(user.id);
      // The path is "" if the user's id is empty or contains a slash.
      if (!path) throw new Error("This account cannot use an avatar yet.");
      // The file is stored before its path is recorded, so a failed upload leaves the record as it
      // was.
      await storage.upload(path, file);
      await recordPath(path);
      await showPicture(path);
      page.core.log("Account avatar updated", context.profiles.profileAccountName());
      return true;
    } catch (error) {
      const message = accountErrorMessage(error);
      page.core.log("Account avatar update failed", message);
      setText(dom.accountManagerStatus, message);
      return false;
    } finally {
      isUploading = false;
      renderAccountAvatars();
      // The button was disabled during the upload and has lost the focus.
      if (document.activeElement === document.body) dom.accountManagerAvatar.focus({ preventScroll: true });
    }
  }

  return {
    renderAccountAvatars,
    uploadAccountAvatar,

    async refreshAccountAvatarUrl() {
      // Cleared before the first wait, so that the picture of a previous user disappears at once
      // and doesn't stay if signing fails.
      state.auth.accountAvatarUrl = "";
      renderAccountAvatars();
      const path = state.auth.user && accountAvatarPath(state.auth.user);
      if (!path) return false;
      try {
        return await showPicture(path);
      } catch (error) {
        page.core.log("Account avatar unavailable", accountErrorMessage(error));
        return false;
      }
    },

    requestAccountAvatarUpload() {
      if (state.auth.user) chooseAvatarFile(uploadAccountAvatar);
      else signIn();
    },
  };
}
