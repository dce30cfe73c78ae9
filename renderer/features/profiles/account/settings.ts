/*
 * Keeps three copies of the settings in step: the page's `state`, the account's row in the table,
 * and `auth.accountSettings`, which is the last copy known to match the account. Loading merges
 * the row with `state` and applies the result to the page. Saving compares `state` with the known
 * copy and writes only if they differ. `hasFailed` remembers a failed save for
 * `retryAccountSettings`.
 */
import type { AccountSettings } from "../../../core/state/account";
import { accountErrorMessage } from "../account-error";
import type { ProfileContext } from "../context";
import { withTimeout } from "../with-timeout";
import {
  ACCOUNT_SETTINGS_SCHEMA_VERSION,
  accountSettingsDiffer,
  mergeAccountSettings,
  normalizeAccountSettings,
} from "./settings-rules";

const USER_SETTINGS_TABLE = "user_settings";

export interface AccountSettingsSync {
  /** Loads the account's settings and applies them. Returns true if that worked. */
  loadAccountSettings(): Promise<boolean>;
  /** Returns true if something was written. */
  saveAccountSettings(): Promise<boolean>;
  /** Saves the settings again if that has failed. */
  retryAccountSettings(): Promise<boolean>;
}

export function createAccountSettingsSync(context: ProfileContext): AccountSettingsSync {
  const { state, page, profiles } = context;
  const { auth } = state;
  /** True if the account lacks the last change. */
  let hasFailed = false;

  function applyAccountSettings(settings: Required<AccountSettings>): void {
    if (settings.riloLegendsVisible !== state.riloLegendsVisible) {
      state.riloLegendsVisible = settings.riloLegendsVisible;
      page.view.syncRiloLegends();
    }
    // A profile that was saved with its own view keeps it.
    const own = profiles.currentProfile()?.data.keyboardView;
    // If the profile has "2d" and the account "3d", the keyboard is shown in 2D.
    const view = own === "2d" || own === "3d" ? own : settings.keyboardView;
    if (view !== state.keyboardView) {
      // This view was just read from storage, so it asks not to be stored again.
      page.view.setKeyboardView(view, { persistProfile: false, persistAccount: false });
    }
  }

  async function saveAccountSettings(): Promise<boolean> {
    const { client, user, accountSettings: former } = auth;
    // Picks the account's settings out of the whole `state` and ignores its other fields.
    const settings = normalizeAccountSettings(state);
    if (!client || !user || !accountSettingsDiffer(settings, former)) return false;
    // Set before the request, so that a second call in the meantime finds no difference and
    // doesn't write the same values again.
    auth.accountSettings = settings;
    const { error } = await client
      .from(USER_SETTINGS_TABLE)
      .upsert(
        { user_id: user.id, schema_version: ACCOUNT_SETTINGS_SCHEMA_VERSION, settings },
        { onConflict: "user_id" },
      );
    hasFailed = error !== null;
    if (!error) return true;
    // Puts the former copy back, so that a retry sees the difference. If a newer save or load has
    // stored its own object meanwhile, that one stays.
    if (auth.accountSettings === settings) auth.accountSettings = former;
    page.core.log("Account settings sync paused", accountErrorMessage(error));
    return false;
  }

  return {
    async loadAccountSettings() {
      const { client, user } = auth;
      if (!client || !user) return false;
      // Another user may have signed in during the request, and must not get these settings.
      const isHere = () => auth.user?.id === user.id;
      try {
        const table = client.from(USER_SETTINGS_TABLE);
        const { data, error } = await withTimeout(table.select("settings").maybeSingle().retry(false));
        if (error) throw error;
        if (!isHere()) return false;
        // An account without a row gives null, and the values of this computer are used.
        const settings = mergeAccountSettings(data?.settings, state);
        auth.accountSettings = settings;
        hasFailed = false;
        applyAccountSettings(settings);
        return true;
      } catch (error) {
        if (isHere()) page.core.log("Account settings sync paused", accountErrorMessage(error));
        return false;
      }
    },

    saveAccountSettings,
    retryAccountSettings: async () => hasFailed && saveAccountSettings(),
  };
}
