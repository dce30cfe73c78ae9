import { expect, test, vi } from "vitest";
import { openTestBench } from "../../studio/test/bench";
import { createCleanup } from ".";

test("a click right after the keys work again pauses them once more", async () => {
  vi.spyOn(console, "info").mockImplementation(() => {});
  const { state, page, bench } = await openTestBench((studio) => ({ cleanup: createCleanup(studio) }));
  await bench.plug("VE75VIRADU");
  bench.choose("VE75VIRADU");
  await page.connection.connectDevice(false);
  await page.cleanup?.toggleCleanupMode();
  expect(state.cleanupModeActive).toBe(true);
  const resumed = page.cleanup?.toggleCleanupMode();
  await vi.waitFor(() => expect(state.cleanupModeActive).toBe(false), { interval: 1 });
  await page.cleanup?.toggleCleanupMode();
  await resumed;
  expect(state.cleanupModeActive).toBe(true);
  vi.restoreAllMocks();
});
