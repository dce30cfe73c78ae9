import { OV_CORDA_MODEL_KEY, peripheralModel, peripheralTypeForModel } from "../../../registry";
import type { AuthState } from "../../../studio/core/state/account";
import { writeStored } from "../../../studio/core/stored";
import type { AccountParts } from "../account/parts";
import type { ProfileContext } from "../context";

export const LAST_USER_STORAGE_KEY = "orvanta-studio-last-user-v1";

export interface AccountSession {
  /** Signed in, signed out, or the same person once more. `wasAsked`: the user wants to be signed out. */
  handleProfileAuthSession(session: AuthState["session"], options?: { wasAsked?: boolean }): Promise<void>;
}

export function createAccountSession(context: ProfileContext, parts: AccountParts): AccountSession {
  const { state, page, profiles } = context;
  const { auth } = state;
  /** The user whose devices, settings and profiles have been fetched, or are just being. */
  let handledFor = "";
  let welcoming: Promise<void> | null = null;

  function forgetUser(): void {
    profiles.forgetCloudSync();
    if (auth.settingsTimer !== null) clearTimeout(auth.settingsTimer);
    auth.settingsTimer = null;
    auth.accountSettings = null;
    profiles.forgetAvatarUrls();
    parts.showAccountEmail();
  }

  /** What was connected before the person signed in belongs to the account too. */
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
    // Who has a page open by now, or is connecting a keyboard, isn't taken elsewhere.
    const isAtGate = !document.body.classList.contains("is-studio-open");
    if (isAtGate && page.connection.keyboardConnectionsInFlight() === 0)
      await page.navigation.syncAppRoute({ replace: true });
  }

  /** A sign-in and the studio's start announce the session more than once, and all wait for the same. */
  async function welcomeOnce(userId: string): Promise<void> {
    const running = welcome(userId);
    welcoming = running;
    try {
      await running;
    } finally {
      if (welcoming === running) welcoming = null;
    }
  }

  /** The same session is announced again at every look at the tab. */
  async function catchUp(userId: string): Promise<void> {
    if (!auth.accountSettings) await parts.loadAccountSettings();
    if (auth.cloudProfilesLoadedFor !== userId) await profiles.synchronizeCloudProfiles();
  }

  async function farewell(previousId: string): Promise<void> {
    handledFor = "";
    auth.cloudProfilesLoadedFor = "";
    Object.assign(state.deviceLibrary, { records: [], loadedFor: "" });
    parts.closeAccountManager();
    parts.purgeSignedOutCloudProfiles(previousId);
    const own = profiles.ensureLayoutDefaultProfile();
    if (state.activeProfileId !== own.id) await profiles.selectLocalProfile(own.id);
    profiles.renderProfileLists();
    await page.navigation.syncAppRoute({ replace: true });
  }

  return {
    async handleProfileAuthSession(session, { wasAsked = false } = {}) {
      const nextId = session?.user.id ?? "";
      const hasChanged = () => (auth.user?.id ?? "") !== nextId;
      // It still writes for the former user.
      if (hasChanged() && auth.syncPromise) await auth.syncPromise;
      const previousId = auth.user?.id ?? auth.presumedUserId;
      if (hasChanged()) forgetUser();
      auth.session = session;
      auth.user = session?.user ?? null;
      auth.presumedUserId = "";
      writeStored(LAST_USER_STORAGE_KEY, nextId);
      parts.renderProfileAuthState();
      if (nextId) parts.showSignedOutNotice(false);
      else if (previousId && !wasAsked) parts.showSignedOutNotice(true);
      // Nothing may be made or saved before the stored profiles are here.
      if (!auth.localProfilesReady) return;
      // In another tab, one person may have followed the other.
      if (previousId && previousId !== nextId) await farewell(previousId);
      if (!nextId) profiles.renderProfileLists();
      else if (hasChanged()) return;
      else if (handledFor !== nextId) await welcomeOnce(nextId);
      else await (welcoming ?? catchUp(nextId));
    },
  };
}
