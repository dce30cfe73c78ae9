import type { DeviceInfo, HeSdkManager } from "../../devices/he-keyboard/sdk-types";
import type { KeyboardManager } from "../../devices/keyboard-manager";
import type { LoadedSdk } from "../../devices/sdk-loader";

/** The open keyboard and what it has reported about itself. */
export interface ConnectionState {
  /** The session of the open keyboard of any family; null if none is open. */
  manager: KeyboardManager | null;
  /**
   * The SDK of the model in use. It is kept after a disconnect, because staged settings are built from its
   * values.
   */
  sdk: LoadedSdk | null;
  connected: boolean;
  deviceInfo: (DeviceInfo & { modelKey?: string; productName?: string }) | null;
  /**
   * The layout on screen when `deviceInfo` was read, so that the report isn't used for a model that is only
   * browsed.
   */
  deviceInfoLayout: string;
  deviceData: Awaited<ReturnType<HeSdkManager["initData"]>> | null;
  firmwareProtocolIdentity: { bModel: string; version: string } | null;
}

export function connectionState(): ConnectionState {
  return {
    manager: null,
    sdk: null,
    connected: false,
    deviceInfo: null,
    deviceInfoLayout: "",
    deviceData: null,
    firmwareProtocolIdentity: null,
  };
}
