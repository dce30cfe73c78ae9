import { beforeEach, expect, test } from "vitest";
import { nextTask } from "../../devices/hid/next-task";
import { openWithAllDevices } from "../../studio/test/all-devices";
import { passTimeAtOnce } from "../../studio/test/time";
import { buttonIn } from "./test/connected-keyboard";

passTimeAtOnce();
beforeEach(() => localStorage.clear());

interface Memory {
  layers: Record<string, number[]>[][];
  sleep: number;
}

test("changes made while the keyboard is being read are kept, each for the keys that were selected", async () => {
  const { bench, page, state, dom, profile, rests } = await openWithAllDevices();
  const first = await bench.plug("OVR61", { granted: true });
  await rests();
  const indexOf = (code: string) => state.layout?.keys.find((key) => key.code === code)?.index ?? 0;
  const choose = (code: string, action: string) => {
    page.mechanical?.selectKey(indexOf(code), false);
    buttonIn(dom.mechanicalKeymapActions, action).click();
  };
  page.mechanical?.setTab("keymap");
  first.unplug();
  await rests();

  const keyboard = await bench.plug("OVR61", { granted: true });
  while (!(state.connected && page.readIn.settingsAreMixed())) await nextTask();
  // As on the keyboard's page
  state.deviceLibrary.family = "mechanical-keyboard";
  choose("KeyF", "Mute");
  choose("KeyR", "Tab");
  page.mechanical?.selectKey(indexOf("KeyQ"), false);
  dom.mechanicalBrightness.value = "2";
  dom.mechanicalBrightness.dispatchEvent(new Event("input", { bubbles: true }));
  dom.mechanicalSleepTime.value = "1800";
  dom.mechanicalSleepTime.dispatchEvent(new Event("change", { bubbles: true }));
  expect(page.readIn.settingsAreMixed()).toBe(true);
  await rests();

  const { layers, sleep } = keyboard.memory() as Memory;
  const codes = ["KeyF", "KeyR", "KeyQ"];
  expect(codes.map((code) => layers[0]?.[0]?.[code]?.join())).toEqual([
    "48,226,0,0",
    "32,0,43,0",
    "32,0,20,0",
  ]);
  expect(sleep).toBe(1800);
  expect([...(page.mechanical?.selectedIndexes() ?? [])]).toEqual([indexOf("KeyQ")]);
  expect(profile("default:OVR61")?.data.mechanical).toMatchObject({
    lighting: { brightness: 2 },
    settings: { autoSleepTime: 1800 },
  });
});
