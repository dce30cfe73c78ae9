/*
 * Tests the device lock against a fake lock manager that several lock objects share, each standing
 * for one page. The fake refuses a request while the lock is taken and frees it with a delay,
 * which brings out the timing problems of a quick release and reacquire. Tests call settle when a
 * release has to be complete before another page tries.
 */
import { expect, test, vi } from "vitest";
import type { PageFunctions } from "../../core/page";
import { addParts, type PageParts, testStudio } from "../../core/test/studio";
import { createHidTabLock } from "./hid-tab-lock";

type Holder = (lock: Lock | null) => unknown;

/** One lock for several pages. As in a browser, it becomes free only some time after its release. */
function fakeBrowser() {
  let taken = false;
  // The name is ignored, so the request for the second, in-use lock finds the lock taken and its
  // holder gets null. That does no harm, as this holder doesn't look at its argument.
  const request = vi.fn(async (_name: string, _options: LockOptions, holder: Holder) => {
    await Promise.resolve();
    if (taken) return holder(null);
    taken = true;
    try {
      return await holder({} as Lock);
    } finally {
      setTimeout(() => {
        taken = false;
      });
      // The request ends after the lock has become free. A page that waits for its old request
      // therefore succeeds, while one that asks at once is refused.
      await new Promise((handedBack) => setTimeout(handedBack, 2));
    }
  });
  const openPage = (page: PageParts = {}) =>
    createHidTabLock(testStudio({ page: addParts({ core: { log: vi.fn() } }, page) }), { request } as never);
  return { request, openPage, settle: () => new Promise((done) => setTimeout(done, 5)) };
}

test("one page owns the devices until it has disconnected the last one", async () => {
  const { openPage, settle } = fakeBrowser();
  const [first, second] = [openPage(), openPage()];
  expect(await first.acquireHidTabLock("keyboard")).toBe(true);
  expect(await first.acquireHidTabLock("mouse")).toBe(true);
  expect(await second.acquireHidTabLock("keyboard")).toBe(false);

  expect(first.releaseHidTabLock("keyboard")).toBe(false);
  expect(await second.acquireHidTabLock("keyboard")).toBe(false);
  expect(first.releaseHidTabLock("mouse")).toBe(true);
  await settle();
  expect(await second.acquireHidTabLock("keyboard")).toBe(true);
  expect(await first.acquireHidTabLock("keyboard")).toBe(false);
});

test("a lock that is acquired again during its release is really held", async () => {
  const { openPage, settle } = fakeBrowser();
  const [page, other] = [openPage(), openPage()];
  // Each pause is a number of microtask turns, so the new acquire meets the release at different
  // stages.
  for (const pause of [0, 1, 2, 3]) {
    await page.acquireHidTabLock("keyboard");
    page.releaseHidTabLock("keyboard");
    for (let step = 0; step < pause; step++) await Promise.resolve();
    expect(await page.acquireHidTabLock("mouse"), `${pause} steps later`).toBe(true);
    await settle();
    // The result of acquire alone could be wrong. The refusal of the other page shows that the
    // browser's lock is held.
    expect(await other.acquireHidTabLock("keyboard")).toBe(false);
    page.releaseHidTabLock("mouse");
    await settle();
  }
});

test("parallel requests ask the browser once, and a connection in progress keeps the lock", async () => {
  const { openPage, request } = fakeBrowser();
  const page = openPage();
  const both = [page.acquireHidTabLock("mouse"), page.acquireHidTabLock("keyboard")];
  // Called before the browser has answered. The two users registered by then keep the lock from
  // being given up.
  expect(page.releaseHidTabLock("headset")).toBe(false);
  expect(await Promise.all(both)).toEqual([true, true]);
  // Counts the requests with ifAvailable, because the in-use lock goes through the same mock
  // without that option.
  expect(request.mock.calls.filter(([, { ifAvailable }]) => ifAvailable)).toHaveLength(1);
});

test("a keyboard that restarts into another USB mode finds the lock still held", async () => {
  let transition: object | null = {};
  const { openPage } = fakeBrowser();
  const page = openPage({
    gamepad: { activeGamepadTransition: () => transition } as PageFunctions["gamepad"],
  });
  await page.acquireHidTabLock("keyboard");
  expect(page.releaseHidTabLock("keyboard")).toBe(false);
  transition = null;
  // The first release has already removed the user but kept the lock. Calling it again after the
  // transition lets go.
  expect(page.releaseHidTabLock("keyboard")).toBe(true);
});

test("a browser without locks can connect, and one whose locks fail reports the error", async () => {
  const log = vi.fn();
  const studio = testStudio({ page: { core: { log } } });
  // Null has to be passed explicitly, since undefined would select the default, navigator.locks.
  const without = createHidTabLock(studio, null);
  expect([await without.acquireHidTabLock("keyboard"), without.releaseHidTabLock("keyboard")]).toEqual([
    true,
    false,
  ]);
  const request = () => Promise.reject(new Error("no locks here"));
  expect(await createHidTabLock(studio, { request }).acquireHidTabLock("keyboard")).toBe(false);
  expect(log).toHaveBeenCalledWith("Device lock failed", "no locks here");
});
