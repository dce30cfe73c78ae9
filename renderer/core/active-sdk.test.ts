/*
 * Checks which SDK stays active when loads overlap, fail or aren't needed. The first test uses a
 * loader that holds each load back until the test finishes it. The second uses one that always
 * rejects.
 */
import { expect, test } from "vitest";
import type { LoadedSdk } from "../devices/sdk-loader";
import { modelSdk } from "../registry";
import { createActiveSdk } from "./active-sdk";
import { testStudio } from "./test/studio";

/** Returns a loader, and a function that finishes the load of a model. */
function heldLoads() {
  const finish = new Map<string, () => void>();
  const loadModelSdk = (modelKey: string) =>
    new Promise<LoadedSdk>((resolve) => {
      const module = modelSdk(modelKey)?.module ?? "";
      finish.set(modelKey, () => resolve({ module } as LoadedSdk));
    });
  return { loadModelSdk, finish: (modelKey: string) => finish.get(modelKey)?.() };
}

test("of two quick switches the later one wins, whichever loads first", async () => {
  const studio = testStudio();
  const { loadModelSdk, finish } = heldLoads();
  const sdk = createActiveSdk(studio, loadModelSdk);
  const first = sdk.ensureSdkForModel("VE75VIRADU");
  const second = sdk.ensureSdkForModel("OV75PROV2");
  // The loader has already been called, because an async function runs up to its first `await` at
  // once. Request 2 becomes active here. Request 1 finishes later, no longer matches the counter
  // and is dropped.
  finish("OV75PROV2");
  await second;
  finish("VE75VIRADU");
  await first;
  expect(studio.state.sdk?.module).toContain("pro-series-sdk");

  // Switch back to the active module while another one is loading.
  const third = sdk.ensureSdkForModel("OVR61");
  // Returns without a load, but still raises the counter from 3 to 4, which outdates OVR61's
  // request 3.
  await sdk.ensureSdkForModel("OV75PROV2");
  finish("OVR61");
  await third;
  expect(studio.state.sdk?.module).toContain("pro-series-sdk");
});

test("a failed load and a model without an SDK leave the active one alone", async () => {
  const studio = testStudio();
  const active = { module: "active", exports: {} } as LoadedSdk;
  const sdk = createActiveSdk(studio, () => Promise.reject(new Error("offline")));
  expect(() => sdk.sdkExports()).toThrow("The device SDK has not been loaded yet.");
  studio.state.sdk = active;
  await expect(sdk.ensureSdkForModel("OVR61")).rejects.toThrow("offline");
  // Null is returned before the loader is called, which would have rejected.
  await expect(sdk.ensureSdkForModel("SELKA")).resolves.toBeNull();
  expect(studio.state.sdk).toBe(active);
});
