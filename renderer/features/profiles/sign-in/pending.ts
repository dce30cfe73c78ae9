import type { PendingProfileCreation } from "../../../core/state/account";
import { pause } from "../../../devices/hid/pause";
import type { ProfileContext } from "../context";

const PROFILE_AUTH_PENDING_KEY = "orvanta-studio-pending-profile-v1";

/** The action for which the user had to sign in. It is kept while the user is on Google's page. */
export interface PendingAction {
  profileAuthPendingAction(): PendingProfileCreation | null;
  /** Stores the action. Null removes it. */
  storeProfileAuthPendingAction(action: PendingProfileCreation | null): void;
  /** Completes the stored action after the sign-in. Returns false if there is none. */
  finishPendingProfileCreation(): Promise<boolean>;
}

const BUSY_POLL_MS = 100;

export function createPendingAction(context: ProfileContext): PendingAction {
  const { state, page, profiles } = context;
  const { auth } = state;
  const storageKey = PROFILE_AUTH_PENDING_KEY;

  function stored(): PendingProfileCreation | null {
    try {
      const action = JSON.parse(sessionStorage.getItem(storageKey) ?? "null");
      return action?.action === "create-profile" ? action : null;
    } catch {
      return null;
    }
  }

  function storeProfileAuthPendingAction(action: PendingProfileCreation | null): void {
    auth.pendingProfileCreation = action;
    try {
      if (action) sessionStorage.setItem(storageKey, JSON.stringify(action));
      else sessionStorage.removeItem(storageKey);
    } catch {
      // Signing in by e-mail needs no storage, because the page stays open.
    }
  }

  const profileAuthPendingAction = () => auth.pendingProfileCreation ?? stored();

  const isBusy = () =>
    state.profileBusy || page.readIn.settingsAreMixed() || page.connection.keyboardConnectionsInFlight() > 0;

  async function carryOut({ duplicateProfileId, keepManagerOpen }: PendingProfileCreation): Promise<void> {
    while (isBusy()) await pause(BUSY_POLL_MS);
    const options = { keepManagerOpen: keepManagerOpen === true };
    if (duplicateProfileId) await profiles.requestDuplicateProfile(duplicateProfileId, options);
    else await profiles.requestNewProfile(options);
    if (options.keepManagerOpen) await profiles.openProfileManager();
  }

  return {
    profileAuthPendingAction,
    storeProfileAuthPendingAction,

    async finishPendingProfileCreation() {
      const action = profileAuthPendingAction();
      if (!action || !auth.user || !auth.localProfilesReady) return false;
      storeProfileAuthPendingAction(null);
      profiles.closeProfileAuth({ cancelPending: false, restoreFocus: false });
      const done = carryOut(action);
      // After the return from Google, the device of the profile may still be connecting. Don't wait, so that
      // the start can continue.
      if (!isBusy()) await done;
      return true;
    },
  };
}
