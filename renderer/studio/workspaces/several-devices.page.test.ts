import { beforeEach, expect, test } from "vitest";
import type { Memory } from "../../../simulator/he-keyboard/memory";
import { openWithAllDevices } from "../test/all-devices";
import { passTimeAtOnce } from "../test/time";

passTimeAtOnce();
beforeEach(() => localStorage.clear());

const OV75 = "VE75VIRADU";

test("a change that the keyboard takes after its page was left is still there when the user returns", async () => {
  const { bench, page, state, click, rests } = await openWithAllDevices();
  const keyboard = await bench.plug(OV75, { granted: true });
  await bench.plug("SELKA", { granted: true });
  await rests();

  keyboard.fail("late-reply", { delay: 2500, times: 3 });
  void page.socd.applySocdPower(true);
  await page.hub.openDeviceHub();
  click("SELKA");
  await rests();
  expect(state.deviceLibrary.view).toBe("mouse");
  click(OV75);
  await rests();
  expect(state.deviceLibrary.view).toBe("studio");
  expect((keyboard.memory() as Memory).socd.on).toBe(true);
});
