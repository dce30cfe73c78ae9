/*
 * Runs a whole page against a simulated keyboard and checks that changing one rule, or the lock
 * itself, leaves the six-key limit alone.
 */
import { expect, test } from "vitest";
import type { Memory } from "../../../simulator/he-keyboard/memory";
import { heSettingsState } from "../../core/state/he-settings";
import { openTestBench } from "../../studio/test/bench";
import { passTimeAtOnce } from "../../studio/test/time";

passTimeAtOnce();

const OV75 = "VE75VIRADU";

test("the limit to six keys stays on after a reload, when another rule is changed and when Game Lock is switched", async () => {
  const { bench, state, page } = await openTestBench();
  const keyboard = await bench.plug(OV75);
  bench.choose(OV75);
  expect(await page.connection.connectDevice(false, null, OV75)).toBe(true);
  expect(await page.gameLock.applyWinLock({ is6Key: true })).toBe(true);

  // Putting the initial rules back imitates a reload: `is6Key` can now only return by being read
  // from the keyboard.
  const { winLock: none } = heSettingsState();
  state.winLock = none;
  expect(await page.readIn.hydrateFromDevice()).toBe(true);
  // Rules that aren't named go out with the values in the state, so a limit missed by the read
  // would be switched off here.
  expect(await page.gameLock.applyWinLock({ lockWin: true })).toBe(true);
  keyboard.press("KeyFn+MetaLeft");
  await expect.poll(() => state.deviceInfo?.lockKeyEnable).toBe(true);
  expect([state.winLock, (keyboard.memory() as Memory).gameLock]).toEqual([
    { ...none, lockWin: true, is6Key: true },
    expect.objectContaining({ win: true, sixKeys: true }),
  ]);
});
