import { type DeviceFilter, modelSdk } from "../registry";
import type { SdkAdapter } from "./keyboard-manager";

export interface LoadedSdk {
  /** Name of the loaded module. Models that share it also share this record. */
  readonly module: string;
  readonly exports: object;
  readonly adapter: SdkAdapter;
  readonly deviceFilters: readonly DeviceFilter[];
}

export type ImportModule = (specifier: string) => Promise<object>;

export const NO_ADAPTER: SdkAdapter = Object.freeze({ prepareManager() {}, syncDeviceIdentity() {} });

/** Protocol modules that are built with the page, each in its own chunk. */
const BUNDLED_MODULES: Readonly<Record<string, () => Promise<object>>> = {
  "./devices/he-keyboard/sdk-adapter": () => import("./he-keyboard/sdk-adapter"),
  "./devices/pro-keyboard/pro-series-sdk": () => import("./pro-keyboard/pro-series-sdk"),
  "./devices/pro-keyboard/vo61-via-sdk": () => import("./pro-keyboard/vo61-via-sdk"),
  "./devices/r-pro-keyboard/r-pro-preview": () => import("./r-pro-keyboard/r-pro-preview"),
  "./devices/r-pro-keyboard/r-pro-sdk": () => import("./r-pro-keyboard/r-pro-sdk"),
  "./devices/mechanical-keyboard/r-series-sdk": () => import("./mechanical-keyboard/r-series-sdk"),
};

/**
 * Imports an SDK. Those in `assets/` are separate files, so that the board supplier's module can replace them
 * without a new build. They are imported at run time, relative to the document, both from a server and with
 * `file:`.
 */
export const importModule: ImportModule = async (specifier) => {
  const bundled = BUNDLED_MODULES[specifier];
  if (bundled) return bundled();
  if (!specifier.startsWith("./assets/")) {
    throw new Error(`This version of Orvanta Studio doesn't contain the module ${specifier}.`);
  }
  return import(/* @vite-ignore */ new URL(specifier, document.baseURI).href);
};

/**
 * Returns a function that loads each SDK module once, with its family's adapter, when a model first needs it.
 */
export function createSdkLoader(load: ImportModule = importModule): (modelKey: string) => Promise<LoadedSdk> {
  const loads = new Map<string, Promise<LoadedSdk>>();

  return function loadModelSdk(modelKey) {
    const sdk = modelSdk(modelKey);
    if (!sdk?.module) {
      return Promise.reject(new Error(`No SDK is declared for ${modelKey || "this model"}.`));
    }
    const { module, deviceFilters } = sdk;
    let loading = loads.get(module);
    if (!loading) {
      loading = Promise.all([load(module), loadAdapter(sdk.adapter, load)]).then(([exports, adapter]) => ({
        module,
        exports,
        adapter,
        deviceFilters,
      }));
      loads.set(module, loading);
      // Remove a failed load, so that the next call tries again.
      loading.catch(() => loads.delete(module));
    }
    return loading;
  };
}

async function loadAdapter(specifier: string, load: ImportModule): Promise<SdkAdapter> {
  if (!specifier) return NO_ADAPTER;
  const { prepareManager, syncDeviceIdentity } = (await load(specifier)) as Partial<SdkAdapter>;
  return {
    prepareManager: prepareManager ?? NO_ADAPTER.prepareManager,
    syncDeviceIdentity: syncDeviceIdentity ?? NO_ADAPTER.syncDeviceIdentity,
  };
}
