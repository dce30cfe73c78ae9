import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";

export const DESKTOP_PREFERENCES_FILENAME = "desktop-preferences.json";

export interface DesktopPreferences {
  /** True if closing the window hides it in the tray. */
  readonly keepRunningInBackground: boolean;
}

export const DEFAULT_DESKTOP_PREFERENCES: DesktopPreferences = Object.freeze({
  keepRunningInBackground: false,
});

export function normalizeDesktopPreferences(value: unknown): DesktopPreferences {
  const { keepRunningInBackground } = (value ?? {}) as Partial<DesktopPreferences>;
  return Object.freeze({ keepRunningInBackground: keepRunningInBackground === true });
}

export function loadDesktopPreferences(file: string): DesktopPreferences {
  try {
    return normalizeDesktopPreferences(JSON.parse(readFileSync(file, "utf8")));
  } catch {
    return DEFAULT_DESKTOP_PREFERENCES; // first start, or a damaged file
  }
}

/** Saves the preferences and returns them as they were written. */
export function saveDesktopPreferences(file: string, preferences: unknown): DesktopPreferences {
  const record = normalizeDesktopPreferences(preferences);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, `${JSON.stringify(record, null, 2)}\n`);
  return record;
}
