/*
 * Tests that a backup captures and restores a simulated keyboard, and that failures leave the
 * right things behind. Each test starts with a newly plugged keyboard, an open manager and an
 * empty Map that takes the place of browser storage. The keyboard's memory shows what was written,
 * and its exchange counter shows how far a restore got.
 */
import { beforeEach, expect, test } from "vitest";
import { timerClock } from "../../../simulator/clock";
import type { DeviceHandle } from "../../../simulator/handle";
import { passTimeAtOnce } from "../../../simulator/test/time";
import { plugAndOpen, simulatedDesk } from "../test/keyboards";
import { captureRProBackup, R_PRO_BACKUP_KEY, type RProBackup, restoreRProBackup } from "./r-pro-backup";
import type { HIDManager } from "./r-pro-sdk";

passTimeAtOnce();

let keyboard: DeviceHandle;
let manager: HIDManager;
let texts: Map<string, string>;
const storage = {
  getItem: (key: string) => texts.get(key) ?? null,
  setItem: (key: string, text: string) => void texts.set(key, text),
  removeItem: (key: string) => void texts.delete(key),
};

beforeEach(async () => {
  texts = new Map();
  ({ keyboard, manager } = await plugAndOpen<HIDManager>(simulatedDesk(timerClock()), "OV100RPRO"));
});

test("a backup restores all settings and is then deleted", async () => {
  await manager.writeKeyColors([{ index: 0, r: 1, g: 2, b: 3 }]);
  const before = structuredClone(keyboard.memory());
  const backup = await captureRProBackup(manager, "OV100RPRO", storage);
  expect(JSON.parse(texts.get(R_PRO_BACKUP_KEY) ?? "")).toEqual(backup);

  await manager.resetKeyboard();
  // Changes a key after the reset, so that the restore also has to bring back a layer that isn't
  // the first.
  await manager.writeKey({ index: 0, type: 16, code1: 0, code2: 9, code3: 0 }, 2);
  expect(keyboard.memory()).not.toEqual(before);
  await restoreRProBackup(manager, backup, storage);
  expect(keyboard.memory()).toEqual(before);
  expect(texts.size).toBe(0);
});

test("a restore stops if an area reads back differently, and keeps the backup", async () => {
  const backup = await captureRProBackup(manager, "OV100RPRO", storage);
  // One start command, seven writes and seven reads for each layer.
  const layerExchanges = 1 + 7 + 7;
  const before = keyboard.exchanges;
  // 2 * 15 + 1 = 31 exchanges pass, which are two complete layers and the start command of the
  // third. The first write of the third layer is then ignored.
  keyboard.fail("ignore-write", { after: 2 * layerExchanges + 1 });
  // The reversed tables differ from what the keyboard holds, so an ignored write shows when the
  // layer is read back.
  for (const layer of backup.keyMaps) layer.reverse();
  await expect(restoreRProBackup(manager, backup, storage)).rejects.toThrow(
    "R PRO restore did not verify; the backup is retained.",
  );
  // 45 exchanges: the third layer is still written and read in full, and the fourth is never
  // begun.
  expect(keyboard.exchanges - before).toBe(3 * layerExchanges);
  expect(texts.size).toBe(1);
});

test("what doesn't fit the connected keyboard is refused before anything is written", async () => {
  const backup = await captureRProBackup(manager, "OV100RPRO", storage);
  const before = keyboard.exchanges;
  const refused: [Partial<RProBackup>, string][] = [
    [{ modelKey: "VO61RPRO" }, "Connect the exact R PRO model"],
    [{ modelKey: "OV87RPRO" }, "Connect the exact R PRO model"],
    [{ colorBanks: backup.colorBanks.slice(0, 3) }, "R PRO backup shape"],
    [{ functions: Array(60).fill(0) }, "R PRO backup shape"],
    [{ macros: Array(2048).fill(1) }, "Unrecognized R PRO macro header"],
  ];
  for (const [change, message] of refused) {
    await expect(restoreRProBackup(manager, { ...backup, ...change }, storage)).rejects.toThrow(message);
  }
  // The counter must not move at all, so each refusal has to come before any exchange with the
  // keyboard.
  expect(keyboard.exchanges).toBe(before);
});

test("a capture fails if it can't be stored or the settings change meanwhile", async () => {
  // The text is dropped without an error, so only reading it back can reveal the loss.
  const forgetful = { ...storage, setItem: () => {} };
  await expect(captureRProBackup(manager, "OV100RPRO", forgetful)).rejects.toThrow("Could not persist");
  const capture = captureRProBackup(manager, "OV100RPRO", storage);
  // The key press falls between the first and the last read of the function record, which then
  // differ.
  setTimeout(() => keyboard.press("Fn+KeyS"), 30);
  await expect(capture).rejects.toThrow("Keyboard settings changed during backup");
  expect(texts.size).toBe(0);
});
