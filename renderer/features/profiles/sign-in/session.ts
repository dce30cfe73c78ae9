import type { AuthState } from "../../../core/state/account";
import { readStored, writeStored } from "../../../core/stored";
import { pause } from "../../../devices/hid/pause";
import { OV_CORDA_MODEL_KEY, peripheralModel, peripheralTypeForModel } from "../../../registry";
import type { AccountParts } from "../account/parts";
import { ACCOUNT_DELETED } from "../account-error";
import type { ProfileContext } from "../context";

export const LAST_USER_STORAGE_KEY = "orvanta-studio-last-user-v1";

/** Why a session ends. Without a reason, it has expired or was ended in another window. */
export type SignOutReason = "" | "log out" | "deleted" | "deleted elsewhere";

export interface AccountSession {
  /** Handles a sign-in, a sign-out or a repeated session. */
  handleProfileAuthSession(session: AuthState["session"]): Promise<void>;
  /**
   * Saves edits that are still being written to the device, and syncs them. Gives up after a few seconds, because users
   * must be able to sign out without a server.
   */
  syncLastEdits(): Promise<void>;
  /** Notes why the session is about to end, because the account client doesn't report the reason. */
  noteSignOutReason(reason: SignOutReason): void;
}

const PATIENCE_MS = 4_000;

export function createAccountSession(context: ProfileContext, parts: AccountParts): AccountSession {
  const { state, page, profiles } = context;
  const { auth } = state;
  /** The user whose devices, settings and profiles were loaded or are loading. */
  let handledFor = "";
  /** The user of the session that was reported last, or "". */
  let reportedId = "";
  let welcoming: Promise<void> | null = null;
  let signOutReason: SignOutReason = "";
  /** The previous user, if that user left before the stored profiles were loaded. */
  let leftEarly = "";

  async function saveLastEdits(): Promise<void> {
    await profiles.profileWorkEnded();
    await profiles.waitForLastEdits();
    profiles.saveActiveProfile();
  }

  /** Returns true if the account lacks a profile or an edit. */
  const hasUnsynced = () =>
    state.profiles.some(
      (profile) => profiles.profileCanSyncToCloud(profile) && !profiles.profileIsCloudSynced(profile),
    );

  async function sync(): Promise<void> {
    await saveLastEdits();
    if (auth.settingsTimer !== null) await parts.saveAccountSettings();
    // A sync that is running may have started before the last edit, and an answer may get lost.
    for (let attempt = 0; attempt < 3 && hasUnsynced(); attempt += 1)
      await profiles.synchronizeCloudProfiles();
  }

  const accountIsGone = () => signOutReason.startsWith("deleted");

  function forgetUser(): void {
    profiles.forgetCloudSync();
    if (auth.settingsTimer !== null) clearTimeout(auth.settingsTimer);
    auth.settingsTimer = null;
    auth.accountSettings = null;
    profiles.forgetAvatarUrls();
    parts.showAccountEmail();
  }

  /** Adds the devices that were connected before the sign-in to the account. */
  function rememberConnectedDevices(): void {
    if (state.connected) void profiles.rememberConnectedPeripheral();
    const mouse = page.mouse?.connected() ? page.mouse.modelKey() : "";
    const headset = page.headset?.connected() ? OV_CORDA_MODEL_KEY : "";
    for (const modelKey of [mouse, headset]) {
      const displayName = peripheralModel(modelKey)?.displayName;
      if (!displayName) continue;
      void profiles.rememberPeripheral({
        peripheralType: peripheralTypeForModel(modelKey),
        modelKey,
        displayName,
      });
    }
  }

  async function welcome(userId: string): Promise<void> {
    const isHere = () => auth.user?.id === userId;
    handledFor = userId;
    profiles.renderProfileLists();
    await Promise.all([
      profiles.refreshAccountAvatarUrl(),
      parts.loadAccountPeripherals(),
      parts.loadAccountSettings(),
    ]);
    if (!isHere()) return;
    rememberConnectedDevices();
    if (auth.cloudProfilesLoadedFor !== userId) await profiles.synchronizeCloudProfiles();
    if (!isHere()) return;
    if (!(await parts.finishPendingProfileCreation())) {
      parts.closeProfileAuth({ cancelPending: false, restoreFocus: false });
    }
    // If the user has opened a page or a keyboard is connecting, don't change the page.
    const isAtGate = !document.body.classList.contains("is-studio-open");
    if (isAtGate && page.connection.keyboardConnectionsInFlight() === 0)
      await page.navigation.syncAppRoute({ replace: true });
  }

  /**
   * Loads the user's data. A sign-in and the start report the session several times, and all calls wait for
   * the same result.
   */
  async function welcomeOnce(userId: string): Promise<void> {
    const running = welcome(userId);
    welcoming = running;
    try {
      await running;
    } finally {
      if (welcoming === running) welcoming = null;
    }
  }

  /**
   * Loads and uploads what is still missing. The same session is reported again whenever the tab is shown, and when it
   * was renewed, for example after hours without a connection.
   */
  async function catchUp(userId: string): Promise<void> {
    if (auth.accountSettings) await parts.retryAccountSettings();
    else await parts.loadAccountSettings();
    if (auth.cloudProfilesLoadedFor !== userId || hasUnsynced()) await profiles.synchronizeCloudProfiles();
  }

  /**
   * Removes the profiles that are also stored in the account, or all if it was deleted. Returns how many were
   * removed.
   */
  function purgeSignedOutCloudProfiles(previousUserId: string): number {
    if (!previousUserId) return 0;
    const before = state.profiles.length;
    // Keep the profiles that the account doesn't have yet, until their owner signs in again.
    state.profiles = state.profiles.filter(
      (profile) =>
        profile.ownerId !== previousUserId ||
        !(accountIsGone() || profiles.profileIsCloudSynced(profile, previousUserId)),
    );
    const removed = before - state.profiles.length;
    if (removed > 0) profiles.persistProfiles({ syncCloud: false });
    return removed;
  }

  async function farewell(previousId: string): Promise<void> {
    handledFor = "";
    auth.cloudProfilesLoadedFor = "";
    Object.assign(state.deviceLibrary, { records: [], loadedFor: "" });
    parts.closeAccountManager();
    page.core.clearLog();
    purgeSignedOutCloudProfiles(previousId);
    const own = profiles.ensureLayoutDefaultProfile();
    if (state.activeProfileId !== own.id) await profiles.selectLocalProfile(own.id);
    profiles.renderProfileLists();
    await page.navigation.syncAppRoute({ replace: true });
  }

  function explainSignOut(): void {
    if (signOutReason === "deleted elsewhere") parts.showSignedOutNotice(true, ACCOUNT_DELETED);
    else if (!signOutReason) parts.showSignedOutNotice(true);
  }

  return {
    noteSignOutReason(reason) {
      signOutReason = reason;
    },

    syncLastEdits: () => Promise.race([sync(), pause(PATIENCE_MS)]),

    async handleProfileAuthSession(session) {
      const nextId = session?.user.id ?? "";
      reportedId = nextId;
      const hasChanged = () => (auth.user?.id ?? "") !== nextId;
      // The sync is still writing for the previous user. Users who log out have already waited.
      if (hasChanged() && signOutReason !== "log out")
        await Promise.race([auth.syncPromise, pause(PATIENCE_MS)]);
      if (hasChanged() && auth.user) await saveLastEdits();
      // Meanwhile, the user may have signed in again in another window.
      if (reportedId !== nextId) return;
      const previousId = leftEarly || (auth.user?.id ?? auth.presumedUserId);
      // Otherwise another window has noted the user's edits, and the next user may have made others there.
      const notesEdits = leftEarly !== "" || readStored(LAST_USER_STORAGE_KEY) === previousId;
      if (hasChanged()) forgetUser();
      auth.session = session;
      auth.user = session?.user ?? null;
      auth.presumedUserId = "";
      writeStored(LAST_USER_STORAGE_KEY, nextId);
      parts.renderProfileAuthState();
      if (nextId) {
        signOutReason = "";
        parts.showSignedOutNotice(false);
      } else if (previousId) explainSignOut();
      // Nothing may be created or saved before the stored profiles are loaded.
      leftEarly = auth.localProfilesReady ? "" : previousId;
      if (!auth.localProfilesReady) return;
      // The user may have changed in another tab.
      const hasLeft = previousId !== "" && previousId !== nextId;
      if (hasLeft && notesEdits) parts.noteUnsentEdits(previousId, accountIsGone());
      if (nextId && handledFor !== nextId) parts.keepUnsentEditsOfOthers(nextId);
      if (hasLeft) await farewell(previousId);
      if (!nextId) profiles.renderProfileLists();
      else if (hasChanged()) return;
      else if (handledFor !== nextId) await welcomeOnce(nextId);
      else await (welcoming ?? catchUp(nextId));
    },
  };
}
