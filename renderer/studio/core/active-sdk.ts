import type { HeSdkModule } from "../../devices/he-keyboard/sdk-types";
import type { SdkLayout } from "../../devices/keyboard-manager";
import type { createSdkLoader, LoadedSdk } from "../../devices/sdk-loader";
import { modelSdk, peripheralModel } from "../../registry";
import type { Studio } from "./page";

export interface ActiveSdk {
  /** Makes a model's SDK the active one; null when the model has none. A failed load changes nothing. */
  ensureSdkForModel(modelKey?: string): Promise<LoadedSdk | null>;
  /** Fetches it early: the browser opens its device chooser only shortly after a click. */
  preloadSdk(modelKey: string): void;
  /** Keys and colours are always built by the SDK of the model in use. */
  sdkExports(): HeSdkModule;
  makeSdkLayout(): SdkLayout;
  /** A keyboard is connected and its device is open. */
  hasDevice(): boolean;
  /** The SDK keeps its own idea of the device, which may lag behind what WebHID reports. */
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
      // Of two quick switches the later one counts, also when its module arrived first.
      if (request === latestRequest) state.sdk = sdk;
      return sdk;
    },

    preloadSdk(modelKey) {
      // Whoever needs the SDK afterwards asks again, and tells when it can't be had.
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
