/*
 * Plays two pages with two lock objects that fall back to the browser's own navigator.locks. The
 * second page's wait starts early but isn't awaited until the first has switched devices.
 */
import { expect, test } from "vitest";
import { testStudio } from "../../core/test/studio";
import { createHidTabLock } from "./hid-tab-lock";

test("a page can switch to another device while a second page waits for the devices", async () => {
  const [page, waiting] = [createHidTabLock(testStudio()), createHidTabLock(testStudio())];
  await page.acquireHidTabLock("keyboard");
  const free = waiting.hidTabLockIsFree();
  page.releaseHidTabLock("keyboard");
  expect(await page.acquireHidTabLock("mouse")).toBe(true);
  page.releaseHidTabLock("mouse");
  await free;
  expect(await waiting.acquireHidTabLock("keyboard")).toBe(true);
});
