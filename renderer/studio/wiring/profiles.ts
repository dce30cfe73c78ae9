import type { KeyAction } from "../../devices/he-keyboard/controller-modes";
import { GAMEPAD_TARGET_SETS } from "../../devices/he-keyboard/controller-targets";
import type { WinLockRequest } from "../../devices/he-keyboard/game-lock";
import { CUSTOM_LIGHT_MODE } from "../../devices/he-keyboard/light-effects";
import type { HeSdkManager, KeyLayer } from "../../devices/he-keyboard/sdk-types";
import type { ProfileContext } from "../../features/profiles/context";
import { cleanupHoldsKeys, KEYS_ARE_HELD } from "../../he-workspace/cleanup/holds-keys";
import { writeWinLockPayload } from "../../he-workspace/game-lock/rules";
import {
  applyLocalKeyUpdates,
  gamepadMappingMismatches,
  normalizedKeyMapEntries,
} from "../../he-workspace/keymap/mapped-keys";
import {
  normalizeColor,
  normalizeColorHex,
  safeMapEntries,
  sanitizedColorMap,
} from "../../he-workspace/keys/colors";
import { factoryKeyForLayer, hasFixedFnLayer } from "../../he-workspace/keys/display";
import { layoutKeyByIndex } from "../../he-workspace/keys/layout";
import { isLightingTargetKey, layoutTargetKeys } from "../../he-workspace/keys/roles";
import { toSdkKey } from "../../he-workspace/keys/sdk-keys";
import { normalizeDeadbandList, normalizeSocdList } from "../../he-workspace/keys/setting-lists";
import { readSocdMemory, sendSocdList } from "../../he-workspace/socd/memory";
import { normalizeTriggerSettings } from "../../he-workspace/trigger/settings";
import {
  familyForModel,
  isMechanicalFamily,
  OV_CORDA_MODEL_KEY,
  PERIPHERAL_KEYBOARD,
  peripheralModel,
  peripheralTypeForModel,
} from "../../registry";
import type { LayoutKey } from "../../registry/key-records";
import { createStatePort } from "../../shell/state-port";
import { downloadBlob } from "../../ui/download-blob";
import { awaitsItsProfile } from "../connection/session";
import type { ProfileDriver } from "../core/controllers";
import type { Studio } from "../core/page";
import type { StudioState } from "../core/state";
import type { KeyMapUpdate } from "../core/state/keys";
import type { ProfileData } from "../core/state/profiles";
import { errorMessage, escapeHtml, setText } from "../core/texts";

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
  LAST_USER_STORAGE_KEY: "orvanta-studio-last-user-v1",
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

const placeholder = () => ({ needsDeviceSeed: true }) as ProfileData;

/** For models whose controller hasn't been needed yet. What the page shows is never theirs. */
const EMPTY_PROFILES: ProfileDriver = Object.freeze({
  snapshot: placeholder,
  neutral: placeholder,
  apply: () => false,
  sync: async () => false,
  hydrate: async () => false,
});

export type ProfileModelPorts = ReturnType<typeof profileModelPorts>;

/** Whose profiles are in use, and what a keyboard's read-in allows them. */
export function profileModelPorts(studio: Studio) {
  const { state, page } = studio;
  return {
    /** The device on the page; every keyboard's profiles follow the layout on screen. */
    profileModelKey(): string {
      const { profileModelKey } = state.deviceLibrary;
      const isKeyboard = peripheralTypeForModel(profileModelKey) === PERIPHERAL_KEYBOARD;
      return isKeyboard ? state.layoutName : profileModelKey;
    },

    /** A file may name any model. */
    profileModelDisplayName: (modelKey: string) => peripheralModel(modelKey)?.displayName ?? modelKey,

    /** Null for Hall-effect keyboards, whose settings the profiles handle themselves. */
    profileDriverForModel(modelKey: string): ProfileDriver | null {
      const family = familyForModel(modelKey);
      if (isMechanicalFamily(family)) return page.mechanical?.profileDriver ?? EMPTY_PROFILES;
      if (modelKey === OV_CORDA_MODEL_KEY) return page.headset?.profileDriver ?? EMPTY_PROFILES;
      if (family !== "tormak-mouse") return null;
      return page.mouse?.modelKey() === modelKey ? page.mouse.profileDriver : EMPTY_PROFILES;
    },

    /** A profile is made only of a keyboard that was read in full. */
    readSettings: () => page.readIn.readSettings(),
    settingsAreMixed: () =>
      page.readIn.settingsAreMixed() || showsAnotherMouse(studio) || showsUpdatedKeyboard(studio),
  };
}

function showsUpdatedKeyboard(studio: Studio): boolean {
  const { profileModelKey } = studio.state.deviceLibrary;
  return peripheralTypeForModel(profileModelKey) === PERIPHERAL_KEYBOARD && awaitsItsProfile(studio);
}

/** One is chosen before its page opens, and until then the profiles are those of the mouse before. */
function showsAnotherMouse({ state, page }: Studio): boolean {
  const { profileModelKey } = state.deviceLibrary;
  return familyForModel(profileModelKey) === "tormak-mouse" && page.mouse?.modelKey() !== profileModelKey;
}

export type HeSettings = ReturnType<typeof heSettings>;

/** The settings of a Hall-effect keyboard, in the forms that the page, the profiles and the keyboard have for them. */
function heSettings({ state, page }: Studio) {
  return {
    layoutKeyByIndex: (index: number) => layoutKeyByIndex(state, index),
    /** All keys that can be remapped and tuned. */
    layoutTargetKeys: () => layoutTargetKeys(state),
    /** All keys that can be lit. */
    litKeys: () => (state.layout?.keys ?? []).filter(isLightingTargetKey),
    toSdkKey: (key: LayoutKey) => toSdkKey(page.core.sdkExports(), key),
    hasFixedFnLayer,

    factoryKeyForLayer: (key: LayoutKey, layer: KeyLayer) => factoryKeyForLayer(state, key, layer),
    normalizedKeyMapEntries: (entries: unknown, layer: KeyLayer) =>
      normalizedKeyMapEntries(state, entries, layer),
    gamepadMappingMismatches: (
      source: ReadonlyMap<number, KeyAction>,
      updates: readonly KeyMapUpdate[],
      layer: KeyLayer,
    ) => gamepadMappingMismatches(state, source, updates, layer),
    applyLocalKeyUpdates: (updates: readonly KeyMapUpdate[], layer: KeyLayer) =>
      applyLocalKeyUpdates(state, updates, layer),

    normalizeTriggerSettings: (settings: unknown) =>
      normalizeTriggerSettings(settings, page.trigger.triggerUnitMm()),
    normalizeDeadbandList: (value: unknown) => normalizeDeadbandList(state, value),
    normalizeSocdList,
    /** Empty when they can be changed. */
    whyKeysAreHeld: () => (cleanupHoldsKeys(state) ? KEYS_ARE_HELD : ""),
    /** Belongs into a turn on the keyboard, as do the writes. */
    readSocdMemory,
    sendSocdList,
    writeWinLockPayload: (manager: HeSdkManager, rules: WinLockRequest) =>
      writeWinLockPayload(state, manager, rules),

    safeMapEntries,
    sanitizedColorMap,
    normalizeColor,
    normalizeColorHex,
  };
}

/** What the profiles' controller is given of the page. */
export function wireProfiles(studio: Studio): Omit<ProfileContext, "profiles"> {
  const { state, dom, page } = studio;
  return {
    state: createStatePort(state, PROFILE_STATE_KEYS),
    dom,
    page,
    constants: PROFILE_CONSTANTS,
    model: profileModelPorts(studio),
    he: heSettings(studio),
    texts: { errorMessage, escapeHtml, setText },
    downloadBlob,
  };
}
