import type { SupabaseClient } from "@supabase/supabase-js";

/** Preferences that are stored in the account. */
export interface AccountSettings {
  keyboardView?: "2d" | "3d";
  riloLegendsVisible?: boolean;
}

export interface AccountUser {
  id: string;
  email?: string;
  user_metadata?: Record<string, unknown>;
}

/** An action that continues after the user has signed in. */
export interface PendingProfileCreation {
  action: "create-profile";
  keepManagerOpen: boolean;
  duplicateProfileId?: string;
}

export interface AuthState {
  client: SupabaseClient | null;
  ready: boolean;
  initializing: boolean;
  /** True once the saved profiles have been read. */
  localProfilesReady: boolean;
  session: { user: AccountUser; access_token: string } | null;
  user: AccountUser | null;
  /** The last user signed in here. Until the account is known, the stored profiles are treated as theirs. */
  presumedUserId: string;
  busy: boolean;
  /** The account action in progress. */
  busyAction: "" | "google" | "email" | "otp" | "signout" | "delete-account";
  step: "email" | "otp";
  email: string;
  message: string;
  messageType: "" | "success" | "error";
  pendingProfileCreation: PendingProfileCreation | null;
  previousFocus: HTMLElement | null;
  cloudProfilesLoadedFor: string;
  /** Milliseconds since the epoch */
  cloudProfilesSyncedAt: number;
  syncPromise: Promise<boolean> | null;
  syncPending: boolean;
  syncTimer: ReturnType<typeof setTimeout> | null;
  syncingProfileKeys: Set<string>;
  syncErrorProfileKeys: Set<string>;
  suppressCloudSync: boolean;
  accountSettings: AccountSettings | null;
  settingsTimer: ReturnType<typeof setTimeout> | null;
  /** Signed addresses by storage path */
  avatarUrls: Map<string, string>;
  accountAvatarUrl: string;
}

export function authState(): AuthState {
  return {
    client: null,
    ready: false,
    initializing: false,
    localProfilesReady: false,
    session: null,
    user: null,
    presumedUserId: "",
    busy: false,
    busyAction: "",
    step: "email",
    email: "",
    message: "",
    messageType: "",
    pendingProfileCreation: null,
    previousFocus: null,
    cloudProfilesLoadedFor: "",
    cloudProfilesSyncedAt: 0,
    syncPromise: null,
    syncPending: false,
    syncTimer: null,
    syncingProfileKeys: new Set(),
    syncErrorProfileKeys: new Set(),
    suppressCloudSync: false,
    accountSettings: null,
    settingsTimer: null,
    avatarUrls: new Map(),
    accountAvatarUrl: "",
  };
}
