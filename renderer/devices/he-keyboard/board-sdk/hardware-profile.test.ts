/*
 * Exports a hardware profile from a simulated keyboard, changes the settings and imports the file
 * again, comparing the keyboard's whole memory before and after. One test covers successful
 * imports with and without a reset; the other covers imports that must leave the memory as it was.
 */
import { expect, test } from "vitest";
import type { HIDManager } from "./manager";
import { connect } from "./test/connect";
import { Color, Key, keyWith } from "./values";

const MODEL = "DT61USQMHMHEARGB";
const plain = (usage: number) => keyWith({ code1: 0, hidCode: usage, code3: 0, code4: 0 });

async function personalise(manager: HIDManager): Promise<void> {
  await manager.setKey([{ index: 3, key: plain(99) }], "fn");
  await manager.setTrigger([{ index: 3, mode: 12, travel: 7, interval1: 0, interval2: 0 }]);
  await manager.saveMT({ keys: [plain(4), plain(5)], duration: 9, index: 12 });
  // The macro names no slot, so setMacroValue has to choose one and bind the key to it.
  await manager.setMacroValue(
    {
      key: new Key(),
      macroValue: { steps: [{ tag: 0, type: 0, state: 1, key: plain(4), delay: 3 }] },
      macroKey: { type: 0, count: 1 },
    },
    "default",
  );
  manager.lightLayer = 1;
  await manager.setCustomLighting([{ index: 9, color: new Color(1, 2, 3) }]);
  await manager.setSocdData([{ index: 15, keyCode1: 4, keyCode2: 7, model: 2 }]);
  await manager.setSocdPower(true);
  await manager.setWinLock({ lockAltTab: true, is6Key: true });
  await manager.setPollRate(4);
}

test("a profile file restores all settings and removes later ones", async () => {
  const { manager, keyboard } = await connect(MODEL);
  await personalise(manager);
  const before = keyboard.memory();
  const file = await manager.exportProfile({ encrypt: true, password: "secret" });

  // Makes the memory differ from the file in both directions: the personal settings are gone, and
  // key 30 has an action that the file lacks.
  await manager.resetKeyboard();
  await manager.saveTGL({ keys: [plain(4)], index: 30 });
  const later = keyboard.memory();
  expect(await manager.importProfile(file, { password: "secret", validateOnly: true })).toBeTruthy();
  // A wrong password has to be noticed before the reset, or the user would lose the current
  // settings.
  await expect(manager.importProfile(file, { password: "guess", resetBeforeImport: true })).rejects.toThrow(
    "password",
  );
  // Covers both calls above: neither validation nor the failed import may write.
  expect(keyboard.memory()).toEqual(later);

  await manager.importProfile(file, { password: "secret", resetBeforeImport: true });
  expect(keyboard.memory()).toEqual(before);

  // This time nothing is reset first, so the import itself must remove the added macro and the
  // action of key 30.
  const macro = { steps: [{ tag: 0, type: 0, state: 1, key: plain(6), delay: 0 }] };
  await manager.setMacroValue(
    { key: Object.assign(new Key(), { index: 8 }), macroValue: macro, macroKey: { type: 0, count: 1 } },
    "fn",
  );
  await manager.saveTGL({ keys: [plain(4)], index: 30 });
  await manager.importProfile(file, { password: "secret" });
  expect(keyboard.memory()).toEqual(before);
  expect(keyboard.violations()).toEqual([]);
});

test("a profile of another keyboard, or an interrupted import, changes nothing", async () => {
  const other = await connect("VE75VIRADU");
  const foreign = await other.manager.exportProfile({});
  const { manager, keyboard } = await connect(MODEL);
  // Exported before personalise, so a partly written import would show up as a difference from
  // `before`.
  const own = await manager.exportProfile({});
  await personalise(manager);
  const before = keyboard.memory();
  await expect(manager.importProfile(foreign, { resetBeforeImport: true })).rejects.toThrow("VE75VIRADU");
  expect(keyboard.memory()).toEqual(before);
  keyboard.fail("refuse-write", { after: 90 });
  // writeProfile reads the former settings before it writes, and puts them back when a write
  // fails.
  await expect(manager.importProfile(own, { resetBeforeImport: true })).rejects.toThrow("Failed to write");
  expect(keyboard.memory()).toEqual(before);
  await expect(manager.exportProfile({ encrypt: true })).rejects.toThrow("Enter a password");
});
