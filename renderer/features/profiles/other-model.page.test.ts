/*
 * Checks that work begun for one keyboard never ends up in a different model plugged in meanwhile.
 * The test swaps the simulated keyboard twice, once while a profile is being loaded and once
 * during a longer device turn, and compares the new device's memory before and after. Fake timers
 * decide how far the work has got at each swap.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { DeviceHandle } from "../../../simulator/handle";
import { pause } from "../../devices/hid/pause";
import { passing, until } from "../../studio/test/time";
import { OV75, openKeyboardDesk, PLASTIC, PLASTIC_FIRMWARE } from "./test/keyboard-desk";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("another model that replaces the keyboard while it is being changed keeps its own settings", async () => {
  const desk = await openKeyboardDesk(PLASTIC, { firmware: PLASTIC_FIRMWARE });
  const { bench, profiles, state, page } = desk;
  state.profiles.push({ id: "second", name: "Second", data: profiles.snapshotProfileState() });

  async function replace(keyboard: DeviceHandle, modelKey: string) {
    keyboard.unplug();
    const other = await passing(bench.plug(modelKey, { granted: true }));
    // The memory is taken before the page has read the device, so any later write shows up as a
    // difference.
    const before = JSON.stringify(other.memory());
    await until(() => page.readIn.readSettings().complete && !page.readIn.settingsAreMixed());
    // This outlasts the pause of 9000 in the turn below, so a delayed write would have happened by
    // now.
    await vi.advanceTimersByTimeAsync(10_000);
    expect([state.layoutName, JSON.stringify(other.memory()), other.violations()]).toEqual([
      modelKey,
      before,
      [],
    ]);
    return other;
  }

  // Not awaited, because the keyboard is unplugged 60 ms into the loading.
  void profiles.selectLocalProfile("second");
  await vi.advanceTimersByTimeAsync(60);
  const ov75 = await replace(desk.keyboard, OV75);
  // Its steps are ten times as long as those of the other model.
  const { triggers } = profiles.ensureDefaultProfile(OV75).data as {
    triggers?: [number, { travel: number }][];
  };
  // A single value proves that no trigger took over a travel from the other model. Missing
  // triggers would give an empty set and fail too.
  expect(new Set(triggers?.map(([, { travel }]) => travel))).toEqual(new Set([15]));

  const turn = page.keymap.inDeviceTurn(async (manager) => {
    await pause(9000);
    await manager.setSocdPower(true);
  });
  // Marks the rejection as handled, since it can happen during the swap, before the expectation
  // below is attached.
  void turn.catch(() => {});
  await vi.advanceTimersByTimeAsync(60);
  await replace(ov75, PLASTIC);
  await expect(turn).rejects.toThrow("disconnected");
});
