import type { AccountSettings } from "../../../core/state/account";

/** Stored together with the settings. */
export const ACCOUNT_SETTINGS_SCHEMA_VERSION = 1;

interface Rule {
  readonly allowed: readonly unknown[];
  readonly fallback: unknown;
}

/** The settings that are stored in the account instead of a keyboard's profile. To add one, add a line. */
const ACCOUNT_SETTINGS_SCHEMA: Readonly<Record<keyof AccountSettings, Rule>> = {
  keyboardView: { allowed: ["2d", "3d"], fallback: "3d" },
  riloLegendsVisible: { allowed: [true, false], fallback: true },
};

export const ACCOUNT_SETTINGS_KEYS = Object.keys(ACCOUNT_SETTINGS_SCHEMA) as (keyof AccountSettings)[];

/** Returns only known settings with valid values. */
export function normalizeAccountSettings(raw: unknown): AccountSettings {
  const values = (raw && typeof raw === "object" ? raw : {}) as Record<string, unknown>;
  return Object.fromEntries(
    ACCOUNT_SETTINGS_KEYS.filter((key) => ACCOUNT_SETTINGS_SCHEMA[key].allowed.includes(values[key])).map(
      (key) => [key, values[key]],
    ),
  );
}

export function accountSettingsSignature(settings: unknown): string {
  const values = normalizeAccountSettings(settings);
  return JSON.stringify(ACCOUNT_SETTINGS_KEYS.map((key) => [key, values[key] ?? null]));
}

export function accountSettingsDiffer(left: unknown, right: unknown): boolean {
  return accountSettingsSignature(left) !== accountSettingsSignature(right);
}

/** Returns all settings. The account's values are used first, then those of this computer. */
export function mergeAccountSettings(remote: unknown, local: unknown): Required<AccountSettings> {
  const fallbacks = ACCOUNT_SETTINGS_KEYS.map((key) => [key, ACCOUNT_SETTINGS_SCHEMA[key].fallback]);
  return {
    ...Object.fromEntries(fallbacks),
    ...normalizeAccountSettings(local),
    ...normalizeAccountSettings(remote),
  };
}
