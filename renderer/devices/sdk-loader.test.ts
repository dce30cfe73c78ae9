/*
 * Checks that the SDK loader shares, retries and completes loads and rejects unknown models, with
 * fake import functions where a load must succeed or fail on demand.
 */
import { expect, test, vi } from "vitest";
import { createSdkLoader, importModule } from "./sdk-loader";

test("models that share a module load it once, even at the same time", async () => {
  const load = vi.fn(async () => ({}));
  const loadModelSdk = createSdkLoader(load);
  const [cable, receiver] = await Promise.all([loadModelSdk("VO61RPRO"), loadModelSdk("OV87RPRO")]);
  // Both models get the very same record, not an equal copy.
  expect(receiver).toBe(cable);
  // Adapters load through the same function, so a single call also means that neither model
  // declares one.
  expect(load).toHaveBeenCalledTimes(1);
});

test("a failed load is tried again", async () => {
  const load = vi.fn().mockRejectedValueOnce(new Error("offline")).mockResolvedValue({});
  const loadModelSdk = createSdkLoader(load);
  await expect(loadModelSdk("OV75PROV2")).rejects.toThrow("offline");
  await expect(loadModelSdk("OV75PROV2")).resolves.toMatchObject({
    module: "./devices/pro-keyboard/pro-series-sdk",
  });
});

test("an adapter may have only one of the two hooks", async () => {
  const prepareManager = vi.fn();
  // Only the adapter module supplies a hook; the loader fills in the other with one that does
  // nothing.
  const loadModelSdk = createSdkLoader(async (specifier) =>
    specifier.endsWith("sdk-adapter") ? { prepareManager } : {},
  );
  const { adapter } = await loadModelSdk("VE75VIRADU");
  expect(adapter.prepareManager).toBe(prepareManager);
  expect(() => adapter.syncDeviceIdentity({} as never)).not.toThrow();
});

test.each([
  ["SELKA", "No SDK is declared for SELKA."],
  ["", "No SDK is declared for this model."],
])("the model %j has no SDK", async (modelKey, message) => {
  // Rejected before the default importer is called.
  await expect(createSdkLoader()(modelKey)).rejects.toThrow(message);
});

test("a module that this build lacks is named", async () => {
  await expect(importModule("./devices/none/sdk")).rejects.toThrow("./devices/none/sdk");
});
