/*
 * Shows a notice when the storage for profiles is almost or completely full, and remembers the
 * last warning so that repeating it changes nothing.
 */
import { setText } from "../../core/texts";
import type { ProfileContext } from "./context";

export type StorageWarning = "" | "almost-full" | "full";

export interface StorageNotice {
  setProfileStorageNotice(warning: StorageWarning): void;
  /** Hides the notice until the warning changes. */
  dismissProfileStorageNotice(): void;
}

const FULL = "Your latest profile changes couldn't be saved on this computer";

export function createStorageNotice({ state, dom }: ProfileContext): StorageNotice {
  const { profileStorageNotice: notice } = dom;
  // Hiding the notice keeps this value. A dismissed "full" therefore stays hidden when "full" is
  // reported again, but "almost-full" opens it.
  let current: StorageWarning = "";

  function hide(): void {
    notice.classList.remove("is-visible");
    notice.hidden = true;
  }

  // Uses the current warning, so that must be set first.
  function detail(): string {
    if (current !== "full") return "Delete unused profiles to keep saving changes on this computer.";
    return state.auth.user
      ? `${FULL}. They are still syncing to your account. Delete unused profiles to free space.`
      : `${FULL} and will be lost when Studio closes. Delete unused profiles, or sign in to keep them in the cloud.`;
  }

  return {
    setProfileStorageNotice(warning) {
      if (warning === current) return;
      current = warning;
      if (!warning) return hide();
      const amount = warning === "full" ? "full" : "almost full";
      setText(dom.profileStorageNoticeTitle, `Profile storage is ${amount}`);
      setText(dom.profileStorageNoticeDetail, detail());
      notice.hidden = false;
      // The class follows a frame later, so that a transition can start from the displayed notice.
      // If it was hidden in the meantime, the class stays off.
      requestAnimationFrame(() => notice.classList.toggle("is-visible", !notice.hidden));
    },

    dismissProfileStorageNotice: hide,
  };
}
