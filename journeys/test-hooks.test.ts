/*
 * Loads the studio with a query for its test mode, then runs one hook inside the page and compares
 * the object that it returns.
 */
import { expect, it } from "vitest";
import type { createTestHooks } from "../renderer/test-hooks";
import { useStudio } from "./studio";

declare const __ovheGamepadTest: ReturnType<typeof createTestHooks>;

const studio = useStudio();

it("a program drives the page in its test mode: a keyboard has its last profile again after the headset's page", async () => {
  const page = await studio.open({ path: "/?ovhe_3d_test" });
  // The hooks may appear only after the page has loaded, and a call before that would throw a
  // ReferenceError.
  await page.waitForFunction(() => "__ovheGamepadTest" in globalThis);
  const found = await page.evaluate(() => __ovheGamepadTest.verifyHeadsetReturnKeepsKeyboardProfile());
  expect(found).toEqual({
    activeProfileId: "headset-return-custom",
    keyboardActiveProfileId: "headset-return-custom",
    label: "Last active custom profile",
    defaultLightingMode: 0,
    customLightingMode: 7,
    liveLightingMode: 7,
  });
});
