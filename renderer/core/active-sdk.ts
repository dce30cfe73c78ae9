import type { HeSdkModule } from "../devices/he-keyboard/sdk-types";
import type { SdkLayout } from "../devices/keyboard-manager";
import type { createSdkLoader, LoadedSdk } from "../devices/sdk-loader";
import { modelSdk, peripheralModel } from "../registry";
import type { Studio } from "./page";

export interface ActiveSdk {
  /**
   * Makes a model's SDK the active one. Returns null if the model has none. A failed load changes nothing.
   */
  ensureSdkForModel(modelKey?: string): Promise<LoadedSdk | null>;
  /** Loads the SDK early, because the browser opens its device chooser only shortly after a click. */
  preloadSdk(modelKey: string): void;
  /** Returns the SDK of the model in use, which builds all keys and colors. */
  sdkExports(): HeSdkModule;
  makeSdkLayout(): SdkLayout;
  /** Returns true if a keyboard is connected and its device is open. */
  hasDevice(): boolean;
  /** Updates the SDK's own record of the device, which may lag behind what WebHID reports. */
  syncSdkDeviceIdentity(): void;
}

export function createActiveSdk(
  { state }: Studio,
  loadModelSdk: ReturnType<typeof createSdkLoader>,
): ActiveSdk {
  let latestRequest = 0;

  return {
    async ensureSdkForModel(modelKey = state.layoutName) {
      const module = modelSdk(modelKey)?.module;
      if (!module) return null;
      latestRequest += 1;
      if (state.sdk?.module === module) return state.sdk;
      const request = latestRequest;
      const sdk = await loadModelSdk(modelKey);
      // After two quick switches the later one wins, even if its module arrived first.
      if (request === latestRequest) state.sdk = sdk;
      return sdk;
    },

    preloadSdk(modelKey) {
      // Later calls load the SDK again and report errors.
      if (modelSdk(modelKey)?.module) loadModelSdk(modelKey).catch(() => {});
    },

    sdkExports() {
      if (!state.sdk) throw new Error("The device SDK has not been loaded yet.");
      return state.sdk.exports as HeSdkModule;
    },

    makeSdkLayout() {
      const layout = state.rawLayouts.get(state.layoutName);
      if (!layout) throw new Error(`The layout of ${state.layoutName} has not been loaded yet.`);
      return { ...layout, product: peripheralModel(state.layoutName)?.hardwareLayout ?? state.layoutName };
    },

    hasDevice() {
      return state.connected && Boolean(state.manager?.hidDevice?.opened);
    },

    syncSdkDeviceIdentity() {
      if (state.manager) state.sdk?.adapter.syncDeviceIdentity(state.manager);
    },
  };
}
