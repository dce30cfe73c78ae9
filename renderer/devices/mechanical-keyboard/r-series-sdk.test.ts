/*
 * Runs `HIDManager` against simulated keyboards and mostly checks by reading back what was
 * written. `open` builds a new desk on each call and plugs in one model, optionally with different
 * firmware. The slot count test needs no device, since that number comes from the layout alone.
 */
import { expect, test } from "vitest";
import { timerClock } from "../../../simulator/clock";
import { passTimeAtOnce } from "../../../simulator/test/time";
import { plugAndOpen, simulatedDesk } from "../test/keyboards";
import { decodeRSeriesMacros, normalizeRSeriesMacroData } from "./r-series-macros";
import { HIDManager } from "./r-series-sdk";

passTimeAtOnce();

function open(modelKey: string, firmware?: string) {
  const bench = simulatedDesk(timerClock());
  return plugAndOpen<HIDManager>(bench, modelKey, firmware ? { firmware } : {});
}

// 2.5 is no usable count, so the highest index, 69 given as text, decides: 70 slots. With no keys
// at all the default is also 70.
test.each([
  [{ keySlotCount: 102, keys: [] }, 102],
  [{ keySlotCount: 2.5, keys: [{ index: "69" }, { index: "3" }] }, 70],
  [{ keys: [] }, 70],
])("slots of %j: %i", (layout, count) => {
  const manager = new HIDManager();
  manager.setLayout(layout as never);
  expect(manager.keySlotCount()).toBe(count);
});

test("sleep time and reset", async () => {
  const { manager } = await open("OVR61");
  const { autoSleepTime } = await manager.getKeyboardConfig();
  // 700 doesn't fit in one byte (0x02bc), so a lost or swapped byte would show.
  await manager.setAutoSleepTime(700);
  expect(await manager.getKeyboardConfig()).toMatchObject({
    autoSleepTime: 700,
    profileCount: 3,
    layerCount: 2,
  });
  await manager.resetKeyboard();
  expect((await manager.getKeyboardConfig()).autoSleepTime).toBe(autoSleepTime);
});

test("each on-board profile has keys and colors of its own", async () => {
  const { manager } = await open("OVR87");
  const [keys, colors] = [await manager.readKeyMap(0), await manager.readKeyColors()];
  await manager.setHardwareProfile(1);
  await manager.writeKey({ index: 0, type: 16, code1: 0, code2: 5, code3: 9 });
  await manager.writeKeyColors([{ index: 0, r: 1, g: 2, b: 3 }]);
  expect((await manager.readKeyMap(0))[0]).toEqual({ index: 0, type: 16, code1: 0, code2: 5, code3: 9 });
  await manager.setHardwareProfile(0);
  // Profile 0 must be exactly as it was before the edits made under profile 1.
  expect([await manager.readKeyMap(0), await manager.readKeyColors()]).toEqual([keys, colors]);
});

test("one slow answer doesn't delay later reads", async () => {
  const { manager, keyboard } = await open("OVR87");
  keyboard.fail("late-reply", { delay: 1500 });
  // This read meets the late reply; the three timed ones after it must not wait for it.
  await manager.readLighting();
  const start = performance.now();
  for (let reads = 0; reads < 3; reads += 1) await manager.readLighting();
  expect(performance.now() - start).toBeLessThan(300);
});

test("selecting an effect brings its own colors, switching off clears them", async () => {
  const { manager } = await open("OVR100");
  const chosen = await manager.setLightingEffect(5);
  expect(chosen).toMatchObject({ type: 1, mode: 5, colorMode: 0 });
  const blue = { ...chosen, colorMode: 1, hue: 170, direction: 1 };
  await manager.writeLighting(blue);
  expect(await manager.readLighting()).toEqual(blue);
  // `writeLighting` sends color mode 0 for mode 0 but still sends hue 170, so the cleared hue is
  // the keyboard's doing.
  await manager.writeLighting({ ...blue, mode: 0 });
  expect(await manager.readLighting()).toMatchObject({ mode: 0, colorMode: 0, hue: 0 });
});

test("an older keyboard: no sleep time, and a macro whose keys were stored as mouse events", async () => {
  const { manager } = await open("OVR61", "older");
  // A configuration reply without the sleep time reads as 0.
  expect((await manager.getKeyboardConfig()).autoSleepTime).toBe(0);
  const { bytes, repairedEvents } = normalizeRSeriesMacroData(await manager.readMacroData());
  expect(repairedEvents).toBe(2);
  await manager.writeMacroData(bytes);
  const [macro] = decodeRSeriesMacros(await manager.readMacroData());
  expect(macro?.map(({ type, code }) => [type, code])).toEqual([
    [2, 0x1e],
    [2, 0x1e],
  ]);
});

test("a short image doesn't change the rest of the macro memory", async () => {
  const { manager } = await open("OVR61");
  // The pattern repeats every 251 bytes, which matches no chunk size, so a chunk written at the
  // wrong offset would be noticed.
  const full = Uint8Array.from({ length: 4096 }, (_, index) => index % 251);
  await manager.writeMacroData(full);
  // 100 bytes end in the middle of the second 59-byte write, the case where a padded chunk would
  // spill over.
  await manager.writeMacroData(new Uint8Array(100));
  expect(await manager.readMacroData()).toEqual(full.fill(0, 0, 100));
  await expect(manager.writeMacroData(new Uint8Array(4097))).rejects.toThrow("this keyboard has 4096");
});
