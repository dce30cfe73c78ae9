/*
 * Joins the state of the page's areas into one mutable record. Six areas are spread into its top
 * level, so their members share one set of names, while the firmware update, typing test, account
 * and device library keep their own objects. Each area's factory supplies its starting values.
 */
import { type AuthState, authState } from "./state/account";
import { type ConnectionState, connectionState } from "./state/connection";
import { type DeviceLibraryState, deviceLibraryState } from "./state/device-library";
import { type FirmwareUpdateState, firmwareUpdateState } from "./state/firmware";
import { type GamepadState, gamepadState } from "./state/gamepad";
import { type HeSettingsState, heSettingsState } from "./state/he-settings";
import { type KeysState, keysState } from "./state/keys";
import { type ProfilesState, profilesState } from "./state/profiles";
import { createTypingTestState, type TypingState } from "./state/typing";
import { type ViewState, viewState } from "./state/view";

export interface LogEntry {
  message: string;
  detail: string;
  time: string;
  /** The model whose page was open, or "" if none was. */
  modelKey: string;
}

/** Everything that the page knows about the session. The record is built once and never replaced. */
export interface StudioState
  extends ConnectionState,
    ViewState,
    KeysState,
    ProfilesState,
    GamepadState,
    HeSettingsState {
  /**
   * If these were spread too, members such as `busy`, `mode` and `message`, which more than one of
   * them has, would overwrite each other.
   */
  firmwareUpdate: FirmwareUpdateState;
  typing: TypingState;
  auth: AuthState;
  deviceLibrary: DeviceLibraryState;
  /** Newest first */
  log: LogEntry[];
}

/**
 * The starting values aren't all constants: `keysState` reads the stored recent remaps during this
 * call.
 */
export function createStudioState(): StudioState {
  return {
    ...connectionState(),
    ...viewState(),
    ...keysState(),
    ...profilesState(),
    ...gamepadState(),
    ...heSettingsState(),
    firmwareUpdate: firmwareUpdateState(),
    typing: createTypingTestState(),
    auth: authState(),
    deviceLibrary: deviceLibraryState(),
    log: [],
  };
}
