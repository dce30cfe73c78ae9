/*
 * Checks that changes still waiting for the keyboard win over reads and over resets that finish
 * late. Hardware tasks are queued instead of run, so the test can reset, apply and read in
 * between, then release them all and compare the page state with the last profile save.
 */
import { expect, test, vi } from "vitest";
import type { HeSdkManager, HeSdkModule } from "../../devices/he-keyboard/sdk-types";
import { openTestPage } from "../../studio/test/page";

test("reads and resets from before a change was written don't remove it from the page or the profile", async () => {
  const saved: unknown[] = [];
  const writes: (() => void)[] = [];
  const { state, dom, page } = openTestPage({
    core: {
      hasDevice: () => true,
      sdkExports: () => ({ Key: class {} }) as unknown as HeSdkModule,
      writeHardware: (_label, task) =>
        new Promise((resolve) => writes.push(() => resolve(task({} as HeSdkManager)))),
    },
    keymap: { inDeviceTurn: async (task) => task({ setTrigger, setPollRate, resetTrigger } as never) },
    profiles: {
      saveActiveProfile: () => saved.push([state.triggers.get(0)?.travel, state.pollRate]),
    } as never,
  });
  const setTrigger = vi.fn<HeSdkManager["setTrigger"]>(async () => ({ success: true }));
  const resetTrigger = async () => true;
  const setPollRate = async (pollRate: number) => ({ pollRate });
  state.layout = { keys: [0, 1].map((index) => ({ index, code: `Key${index}` })) } as never;
  state.activeTab = "trigger";
  state.selected = new Set([0]);
  page.trigger.renderTriggerTuning();

  // Both resets are still pending when key 0 gets travel 8. When they settle, settings are
  // compared by identity, so they leave the newer entry of key 0 alone.
  dom.resetAllTriggerButton.click();
  dom.resetAllTriggerButton.click();
  dom.triggerTravel.value = "8";
  page.trigger.updateTriggerReadout("travel");
  dom.applyTriggerButton.click();
  const written = page.performance.setPollRate(8);
  const read = [0, 1].map((index) => ({ index, mode: 13, travel: 22, interval1: 5, interval2: 5 }));
  page.trigger.ingestTriggerData(read);
  page.performance.ingestPollRate({ pollRate: 1 });
  // Key 0 keeps the applied 8 and key 1 the reset's 15, although the read said 22 for both.
  expect([...state.triggers.values()].map(({ travel }) => travel)).toEqual([8, 15]);
  for (const write of writes) write();
  await written;
  expect(saved.at(-1)).toEqual([8, 8]);

  // Nothing is pending any more, so the same read now replaces the values.
  page.trigger.ingestTriggerData(read);
  page.performance.ingestPollRate({ pollRate: 1 });
  expect([state.triggers.get(0)?.travel, state.pollRate]).toEqual([22, 1]);
});
