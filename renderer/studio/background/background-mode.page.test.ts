/*
 * Plays the desktop app, which asks the page before it hides the window. The stub keeps the
 * function that the page registers, and the tests call it as `prepareBackground`. It must be in
 * place before `openTestPage`, because the background mode looks for the bridge only once, when it
 * is created.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { FirmwareController, HeadsetController } from "../../core/controllers";
import type { StudioState } from "../../core/state";
import { openTestPage } from "../test/page";

/** Asks the page the way the desktop app does. */
let prepareBackground: () => Promise<unknown>;

beforeEach(() => {
  const onPrepareBackground = (answer: typeof prepareBackground) => {
    prepareBackground = answer;
  };
  vi.stubGlobal("ovDesktop", { lifecycle: { onPrepareBackground } });
  // Vitest runs a function returned by `beforeEach` after the test.
  return () => void vi.unstubAllGlobals();
});

// Where two kinds of work run at once, the more serious one gives the reason: firmware before
// calibration, controller mode before profiles. The two Clean up rows differ only in the backup's
// layout, and only the first one blocks.
test.each<[running: Partial<StudioState>, firmware: boolean, reason: RegExp | ""]>([
  [{}, false, ""],
  [{ calibration: { active: true } as StudioState["calibration"] }, true, /firmware/],
  [{ gamepadBusy: true, profileBusy: true }, false, /controller-mode/],
  [{ connected: true, cleanupModeBackupOf: { layout: "VE75VIRADU" } }, false, /Clean up/],
  [{ connected: true, cleanupModeBackupOf: { layout: "DT61USQMHMHEARGB" } }, false, ""],
  [{ profileApplyingId: "a" }, false, /profile operation/],
])("with %o running the window may hide: %s", async (running, firmware, reason) => {
  const stop = vi.fn(async () => {});
  const { state, page } = openTestPage({
    firmware: {
      firmwareUpdateBusy: () => firmware,
      firmwareUpdateClaims: () => false,
    } as Partial<FirmwareController> as FirmwareController,
    live: { stopLiveTriggerTest: stop },
  });
  Object.assign(state, running);
  const answer = await prepareBackground();
  expect(answer).toEqual({ allowed: reason === "", reason: reason ? expect.stringMatching(reason) : "" });
  // A refusal must leave everything running. A permitted hide stops the live test exactly once.
  expect([stop.mock.calls.length, page.background.desktopBackgrounded()]).toEqual(
    reason ? [0, false] : [1, true],
  );
});

test("changes keep their order after a failed one, and a refused hide resumes the page", async () => {
  const steps: string[] = [];
  let broken = true;
  const { page } = openTestPage({
    live: {
      stopLiveTriggerTest: async () => {
        steps.push("stop");
        // The pause gives a change that doesn't wait its turn time to slip in between "stop" and
        // "stopped".
        await new Promise((resolve) => setTimeout(resolve, 5));
        steps.push("stopped");
        if (broken) throw new Error("The keyboard did not answer");
      },
      syncLiveTriggerTest: async () => void steps.push("start"),
    },
    headset: {
      backgroundBlocker: () => "",
      setBackgrounded: (hidden: boolean, options?: object) =>
        steps.push(`${hidden} ${JSON.stringify(options)}`),
    } as Partial<HeadsetController> as HeadsetController,
  });
  await expect(prepareBackground()).rejects.toThrow("did not answer");
  // The page resumes without making the desktop app wait for it, so "start" may come after the
  // rejection.
  await vi.waitFor(() => expect(steps).toContain("start"));
  expect([page.background.desktopBackgrounded(), steps[0]]).toEqual([
    false,
    'true {"releaseResources":true}',
  ]);

  steps.length = 0;
  broken = false;
  // Not awaited, so that the second change is queued while the first is still unfinished.
  void page.background.queueDesktopBackgroundState(true);
  await page.background.queueDesktopBackgroundState(false);
  // Leaves out the headset's steps, which contain JSON. What remains shows that resuming waited
  // until the stop was complete.
  expect(steps.filter((step) => !step.includes("{"))).toEqual(["stop", "stopped", "start"]);
});
