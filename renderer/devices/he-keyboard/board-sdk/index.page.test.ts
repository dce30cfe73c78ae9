/*
 * Loads the built module by its address and checks its version, the number of key fields and a
 * color's hex form, where 5 must become "05".
 */
import { expect, test } from "vitest";
import { importModule } from "../../sdk-loader";
import type { HeSdkModule } from "../sdk-types";

test("the page loads the SDK under the address of the built file", async () => {
  const { HIDManager, Key, Color } = (await importModule("./assets/hid-manager.min.js")) as HeSdkModule;
  const manager = new HIDManager({ deviceFilters: [] });
  expect(manager.getSDKVersion?.()).toBe("hid-manager 1.0.11 build 20260429");
  expect(Object.keys(new Key())).toHaveLength(12);
  expect(new Color(255, 90, 5).toHex?.()).toBe("#ff5a05");
});
