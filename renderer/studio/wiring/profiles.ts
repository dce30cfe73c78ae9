import { GAMEPAD_TARGET_SETS } from "../../devices/he-keyboard/controller-targets";
import { CUSTOM_LIGHT_MODE } from "../../he-workspace/lighting/effects";
import {
  familyForModel,
  isMechanicalFamily,
  OV_CORDA_MODEL_KEY,
  PERIPHERAL_KEYBOARD,
  peripheralModel,
  peripheralTypeForModel,
} from "../../peripherals";
import type { ProfileDriver } from "../core/controllers";
import type { Studio } from "../core/page";
import type { StudioState } from "../core/state";

const CLOUD_PROFILE_META_COLUMNS =
  "client_profile_id, peripheral_type, model_key, name, avatar_path, schema_version, revision, updated_at, deleted_at";
const VERIFY_DELAYS_MS: readonly number[] = [160, 350, 700];

/** Names and limits that profiles share with the account's server and with the page's storage. */
export const PROFILE_CONSTANTS = Object.freeze({
  ACCOUNT_PERIPHERALS_TABLE: "user_peripherals",
  CLOUD_PROFILES_TABLE: "device_profiles",
  /** Enough to plan a sync. */
  CLOUD_PROFILE_META_COLUMNS,
  CLOUD_PROFILE_COLUMNS: `${CLOUD_PROFILE_META_COLUMNS}, payload`,
  /** Above what an account can hold, so that a listing that was cut off is never taken for deletions. */
  CLOUD_PROFILE_METADATA_LIMIT: 600,
  CUSTOM_LIGHT_MODE,
  FIRMWARE_TRIGGER_RESTORE_DELAYS_MS: VERIFY_DELAYS_MS,
  GAMEPAD_TARGET_SETS,
  LEGACY_DEFAULT_PROFILE_ID: "default",
  LOCAL_PROFILE_STORAGE_KEY: "ov-he-studio-profiles-v1",
  MAX_CLOUD_PAYLOAD_BYTES: 256 * 1024,
  /** The server's own limit for a model, tested first for the sake of a clear message. */
  MAX_CLOUD_PROFILES_PER_MODEL: 20,
  MAX_LOCAL_PROFILE_BYTES: 1024 * 1024,
  MAX_PROFILE_AVATAR_BYTES: 2 * 1024 * 1024,
  PROFILE_AVATAR_BUCKET: "profile-avatars",
  PROFILE_AUTH_PENDING_KEY: "orvanta-studio-pending-profile-v1",
  PROFILE_HARDWARE_VERIFY_DELAYS_MS: VERIFY_DELAYS_MS,
  PUBLIC_CONFIG_ENDPOINT: "/api/public-config",
  PUBLIC_CONFIG_TIMEOUT_MS: 10_000,
  USER_SETTINGS_TABLE: "user_settings",
});

export const PROFILE_STATE_KEYS = [
  "activeProfileId",
  "activeProfileIds",
  "advancedKeys",
  "auth",
  "connected",
  "customLightLayer",
  "deadband",
  "deviceInfo",
  "deviceLibrary",
  "firmwareUpdate",
  "gamepadMode",
  "gamepadPresets",
  "hardwareProfile",
  "keyAxis",
  "keyColors",
  "keyMaps",
  "keyboardView",
  "layer",
  "layout",
  "layoutName",
  "lighting",
  "macroProfile",
  "macros",
  "manager",
  "riloLegendsVisible",
  "riloSkin",
  "pollRate",
  "profileApplyingId",
  "profileBusy",
  "profiles",
  "rawLayouts",
  "sideLighting",
  "socdList",
  "socdPower",
  "triggers",
  "winLock",
] as const satisfies (keyof StudioState)[];

/** Whose profiles are in use, and what a keyboard's read-in allows them. */
export function profileModelPorts({ state, page }: Studio) {
  return {
    /** The device on the page; every keyboard's profiles follow the layout on screen. */
    profileModelKey(): string {
      const { profileModelKey } = state.deviceLibrary;
      const isKeyboard = peripheralTypeForModel(profileModelKey) === PERIPHERAL_KEYBOARD;
      return isKeyboard ? state.layoutName : profileModelKey;
    },

    profileModelDisplayName: (modelKey: string) =>
      peripheralModel(modelKey)?.displayName ?? page.layoutDisplayName(modelKey),

    /** Null for Hall-effect keyboards, whose settings the profiles handle themselves. */
    profileDriverForModel(modelKey: string): ProfileDriver | null {
      const family = familyForModel(modelKey);
      if (isMechanicalFamily(family)) return page.mechanical?.profileDriver ?? null;
      if (modelKey === OV_CORDA_MODEL_KEY) return page.headset?.profileDriver ?? null;
      return family === "tormak-mouse" ? (page.mouse?.profileDriver ?? null) : null;
    },

    /** A profile is made only of a keyboard that was read in full. */
    readSettings: page.readSettings,
    settingsAreMixed: page.settingsAreMixed,
  };
}
