/*
 * Offers the account's functions to the page at once, but imports the code behind them later.
 * Functions that need this code wait for `load`, while those that just close or redraw something
 * use `loaded` and do nothing before it is there. `initializeProfileAuth` fetches the
 * configuration first, then loads the parts and connects the client, so a failed configuration
 * doesn't import anything. Progress and errors go into the shared `state.auth`, from which the
 * parts draw the form.
 */
import type { ProfileController } from "../../../core/controllers";
import type { AuthState } from "../../../core/state/account";
import { readStored } from "../../../core/stored";
import { peripheralTypeForModel } from "../../../registry";
import { accountErrorMessage } from "../account-error";
import type { ProfileContext } from "../context";
import type { SignInOptions } from "../sign-in/dialog";
import { createPublicConfig } from "../sign-in/public-config";
import { LAST_USER_STORAGE_KEY } from "../sign-in/session";
import type { AccountParts } from "./parts";

/**
 * The wait begins again with each change, so a quick series of changes is saved once.
 */
const SETTINGS_SAVE_DELAY_MS = 600;

/** The account functions that the page and other parts of the profiles use. */
export interface Account
  extends Pick<
    ProfileController,
    | "closeAccountManager"
    | "closeDeleteAccountFinalConfirmation"
    | "initializeProfileAuth"
    | "prefetchPublicAuthConfig"
    | "rememberConnectedPeripheral"
    | "rememberPeripheral"
    | "scheduleAccountSettingsSave"
    | "syncProfileAuthPlacement"
  > {
  /**
   * May have to load the code first, so the dialog can open a moment after the call.
   */
  openAccountManager(): Promise<void>;
  /** Returns false if the sign-in form isn't on the gate. */
  focusGateAuthPanel(): boolean;
  handleProfileAuthSession(session: AuthState["session"]): Promise<void>;
  openProfileAuth(options?: SignInOptions): Promise<void>;
  closeProfileAuth(options?: { cancelPending?: boolean; restoreFocus?: boolean }): void;
  /**
   * Does nothing as long as the parts haven't loaded.
   */
  renderProfileAuthState(): void;
  profileAccountName(): string;
}

/** Creates the account functions. Most of their code loads only when accounts are available. */
export function createAccount(context: ProfileContext): Account {
  const { state, page } = context;
  const { auth } = state;
  const publicConfig = createPublicConfig();
  // Shared by all callers, so that two early calls don't create the parts and bind their controls
  // twice.
  let loading: Promise<AccountParts> | null = null;
  // The same parts, for functions that can't wait for a promise.
  let loaded: AccountParts | null = null;

  function load(): Promise<AccountParts> {
    loading ??= import("./parts").then(
      ({ createAccountParts }) => {
        loaded = createAccountParts(context);
        return loaded;
      },
      (error) => {
        // Forgets a failed import, so that the next call tries again instead of getting the old
        // error.
        loading = null;
        throw error;
      },
    );
    return loading;
  }

  async function initializeProfileAuth(): Promise<void> {
    // After a failure both flags are false, so a later call can try again.
    if (auth.initializing || auth.ready) return;
    auth.initializing = true;
    // Until the session is known, the user who was stored last is presumed to be the current one.
    // The value is empty if none was stored.
    if (!auth.user) auth.presumedUserId = String(readStored(LAST_USER_STORAGE_KEY) ?? "");
    auth.message = "Preparing secure sign-in…";
    auth.messageType = "";
    loaded?.renderProfileAuthState();
    try {
      const config = await publicConfig();
      await (await load()).connectAuthClient(config);
    } catch (error) {
      const reason = accountErrorMessage(error);
      // The error ends here and the promise still resolves. Callers learn about the failure from
      // `auth`, not from an exception.
      auth.ready = false;
      auth.message = "Sign-in is temporarily unavailable. Your Default profile still works locally.";
      auth.messageType = "error";
      page.core.log("Cloud sign-in unavailable", reason);
      console.warn("Cloud sign-in unavailable:", reason);
    } finally {
      // Has to change before the form is drawn, or the form would be drawn as if sign-in were
      // still being prepared.
      auth.initializing = false;
      loaded?.renderProfileAuthState();
    }
  }

  const rememberPeripheral: Account["rememberPeripheral"] = async (record) =>
    auth.user !== null && (await load()).rememberPeripheral(record);

  return {
    prefetchPublicAuthConfig: publicConfig,
    initializeProfileAuth,
    handleProfileAuthSession: async (session) => (await load()).handleProfileAuthSession(session),

    openProfileAuth: async (options) => (await load()).openProfileAuth(options),
    closeProfileAuth: (options) => loaded?.closeProfileAuth(options),
    renderProfileAuthState: () => loaded?.renderProfileAuthState(),
    // The form is always in its own dialog.
    syncProfileAuthPlacement() {},
    focusGateAuthPanel: () => false,

    openAccountManager: async () => (await load()).openAccountManager(),
    closeAccountManager: () => loaded?.closeAccountManager(),
    closeDeleteAccountFinalConfirmation: () => loaded?.closeDeleteAccountFinalConfirmation(),

    profileAccountName() {
      // Blank names count as missing: a `full_name` of two spaces and a `name` of "Mara" give
      // "Mara".
      const { full_name, name } = auth.user?.user_metadata ?? {};
      return String(full_name ?? "").trim() || String(name ?? "").trim() || "Orvanta member";
    },

    rememberPeripheral,
    rememberConnectedPeripheral: () =>
      state.connected &&
      rememberPeripheral({
        peripheralType: peripheralTypeForModel(state.layoutName),
        modelKey: state.layoutName,
        displayName: page.hub.connectedDeviceDisplayName(),
      }),

    scheduleAccountSettingsSave() {
      if (!auth.client || !auth.user) return;
      // Changes after 0 ms and 400 ms lead to one save after 1000 ms. It reads the settings at
      // that time, so it contains both.
      if (auth.settingsTimer !== null) clearTimeout(auth.settingsTimer);
      auth.settingsTimer = setTimeout(async () => {
        // Cleared before the save, so that a change made during the save starts a timer of its
        // own.
        auth.settingsTimer = null;
        await (await load()).saveAccountSettings();
      }, SETTINGS_SAVE_DELAY_MS);
    },
  };
}
