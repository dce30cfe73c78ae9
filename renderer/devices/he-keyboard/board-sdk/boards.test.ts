/*
 * Runs the manager against simulated keyboards and checks what it reads back. The first group
 * repeats for each pairing of model and firmware in BOARDS, because slots and step length depend
 * on the firmware. The SETTINGS table drives one test that writes a value, reads it, replugs the
 * keyboard and reads it again. The other tests cover resets, the choice of slots, refused values,
 * calibration, Game Lock events and the translation of key indexes.
 */
import { describe, expect, test, vi } from "vitest";
import type { PlugOptions } from "../../../../simulator/firmware";
import { passTimeAtOnce, pause } from "../../../../simulator/he-keyboard/test/desk";
import { prepareManager } from "../sdk-adapter";
import type { CalibrationEvent, FirmwareMapping, LiveDepthSample, SdkKey } from "../sdk-types";
import type { HIDManager } from "./manager";
import { connect } from "./test/connect";
import { Color, Key, keyWith } from "./values";

const LARGE = "VE75VIRADU";
const ALUMINIUM = "DT61USQMHMHEARGB";
const PLASTIC = "DT61USQMHMHEPLRGB";
const ALUMINIUM_FIRMWARE = "VO61USQMJDLHEARGB";
const PLASTIC_FIRMWARE = "DT61USQMHMHEARGB";

/**
 * Model, firmware, slots of Fn and R-Shift, full travel in steps, and the length of a step in millimeters.
 */
const BOARDS: [string, PlugOptions, number, number, number, number][] = [
  [LARGE, {}, 121, 0, 40, 0.1],
  [ALUMINIUM, {}, 122, 100, 40, 0.1],
  [ALUMINIUM, { firmware: PLASTIC_FIRMWARE }, 124, 102, 340, 0.01],
  [PLASTIC, {}, 124, 102, 340, 0.01],
  [PLASTIC, { firmware: ALUMINIUM_FIRMWARE }, 122, 100, 40, 0.1],
];

const keysAt = (...slots: number[]): SdkKey[] => slots.map((index) => Object.assign(new Key(), { index }));
const plain = (usage: number) => keyWith({ code1: 0, hidCode: usage, code3: 0, code4: 0 });
const at = (index: number, mapping: Partial<FirmwareMapping>) => ({
  index,
  key: Object.assign(new Key(), mapping),
});

/**
 * Returns the fields of each slot as an array, in the order code1, hidCode, code3, code4. A slot
 * missing from the layer gives an empty array, so it can't pass for a key of four zeros.
 */
async function tuples(manager: HIDManager, layer: "default" | "fn", ...slots: number[]) {
  const { recKeys } = await manager.getLayoutKey(layer);
  return slots.map((slot) => Object.values(recKeys.get(slot) ?? {}));
}

passTimeAtOnce();

describe.each(BOARDS)("%s %o", (modelKey, options, fn, shift, fullTravel, step) => {
  test("reports its identity and its factory settings", async () => {
    const { manager, keyboard } = await connect(modelKey, options);
    const { infos } = await manager.initData();
    // A firmware given in the options wins. Without one, ALUMINIUM and PLASTIC report an identity
    // that differs from their model key, while LARGE reports its own.
    expect(infos[4]).toBe(
      options.firmware ?? { [ALUMINIUM]: ALUMINIUM_FIRMWARE, [PLASTIC]: PLASTIC_FIRMWARE }[modelKey] ?? LARGE,
    );
    expect(infos[5]).toMatch(/^\d+\.\d+\.\d+$/);
    expect(await manager.initInfo()).toMatchObject({
      isCustomLight: true,
      isCalibrated: true,
      lockWin: false,
    });
    expect(await manager.getFnKey()).toEqual({ fnKeys: [{ index: fn }] });
    expect(await manager.getTriggerConfig()).toMatchObject({ maxTriggerTravel: fullTravel, minUnit: step });
    const [trigger] = await manager.readTriggerData(keysAt(30));
    // The factory values are the same in millimeters but not in steps: 1.5 and 0.5 mm are 15 and 5
    // steps of 0.1 mm, or 150 and 50 steps of 0.01 mm.
    const [travel, interval] = [1.5, 0.5].map((millimeters) => Math.round(millimeters / step));
    expect(trigger).toEqual({ index: 30, mode: 13, travel, interval1: interval, interval2: interval });
    expect(keyboard.violations()).toEqual([]);
  });

  test("streams depth only on request, by its own slots", async () => {
    const { manager, keyboard } = await connect(modelKey, options);
    const samples: LiveDepthSample[] = [];
    // Slot 30 is only an argument here. The samples expected below come from a different key, so
    // the stream isn't limited to the keys that are passed.
    await manager.openTriggerTest(keysAt(30), (sample) => samples.push(sample));
    // A shift slot of 0 in BOARDS selects the Fn key, both here and in the slot that is expected
    // below.
    const code = shift ? "ShiftRight" : "KeyFn";
    keyboard.press(code, 2);
    // A depth of 2 mm is 20 steps of 0.1 mm or 200 steps of 0.01 mm.
    await vi.waitFor(() => expect(samples.at(-1)?.travel).toBe(Math.round(2 / step)));
    keyboard.release(code);
    await vi.waitFor(() => expect(samples.at(-1)?.travel).toBe(0));
    // A sample names its key by row and column, with 22 columns to a row: slot 102 is row 4,
    // column 14, and slot 124 is row 5, column 14. Comparing sets also shows that no other key
    // reported.
    expect(new Set(samples.map(({ row, col }) => row * 22 + col))).toEqual(new Set([shift || fn]));
    await manager.closeTriggerTest();
    // The array is emptied in place, because the callback pushes to this same array.
    samples.length = 0;
    keyboard.press(code, 2);
    // Leaves time for a stray sample to arrive before the array is checked.
    await pause(30);
    expect(samples).toEqual([]);
    expect(keyboard.violations()).toEqual([]);
  });
});

/** Name, write, read and expected result. Every setting must survive unplugging. */
const SETTINGS: [
  string,
  (manager: HIDManager) => Promise<unknown>,
  (manager: HIDManager) => Promise<unknown>,
  unknown,
][] = [
  [
    "triggers of many keys, others untouched",
    (manager) =>
      manager.setTrigger(
        Array.from({ length: 60 }, (_, index) => ({
          index,
          mode: 13,
          travel: 300 + (index % 40),
          interval1: 1,
          interval2: 259,
        })),
      ),
    (manager) => manager.readTriggerData(keysAt(59, 0, 60)),
    [
      { index: 59, mode: 13, travel: 319, interval1: 1, interval2: 259 },
      { index: 0, mode: 13, travel: 300, interval1: 1, interval2: 259 },
      { index: 60, mode: 13, travel: 150, interval1: 50, interval2: 50 },
    ],
  ],
  [
    "deadband",
    (manager) => manager.setDeadBand([{ index: 131, deadbandTop: 100, deadbandBottom: 3 }], keysAt(131)),
    (manager) => manager.readDeadBand(keysAt(131, 0)),
    [
      { index: 131, deadbandTop: 100, deadbandBottom: 3 },
      { index: 0, deadbandTop: 0, deadbandBottom: 0 },
    ],
  ],
  [
    "switch types",
    (manager) => manager.setKeyAxis([{ index: 7, switch: 1 }]),
    async (manager) => (await manager.initKeyAxis()).slice(6, 8),
    [
      { index: 6, switch: 0 },
      { index: 7, switch: 1 },
    ],
  ],
  [
    "keys of the Base layer, a mouse action among them",
    (manager) =>
      manager.setKey(
        [
          at(27, { hidCode: 5 }),
          at(28, { code1: 18, hidCode: 2, code3: 5 }),
          at(131, { code1: 24, hidCode: 9 }),
        ],
        "default",
      ),
    (manager) => tuples(manager, "default", 26, 27, 28, 131),
    [
      [0, 0, 0, 0],
      [0, 5, 0, 0],
      [18, 2, 5, 0],
      [24, 9, 0, 0],
    ],
  ],
  [
    "a combo on the Fn layer",
    (manager) =>
      manager.setComboKey({ keyIndex: 40, keys: [plain(0xe0), plain(0xe1), plain(6)], layer: "fn" }),
    (manager) => tuples(manager, "fn", 40),
    [[19, 0xe0, 0xe1, 6]],
  ],
  [
    "a macro",
    (manager) =>
      manager.setMacroValue(
        {
          key: keysAt(50)[0] as SdkKey,
          macroValue: {
            steps: [1, 0].map((state) => ({
              tag: 0,
              type: 0,
              state,
              key: plain(22),
              delay: state ? 0 : 5000,
            })),
          },
          macroKey: { type: 2, count: 99 },
        },
        "default",
      ),
    async (manager) => [(await manager.initMacroValue()).macros, await tuples(manager, "default", 50)],
    [
      [
        {
          index: 0,
          steps: [1, 0].map((state) => ({ tag: 0, type: 0, state, key: plain(22), delay: state ? 0 : 5000 })),
        },
      ],
      [[16, 0, 2, 99]],
    ],
  ],
  [
    "advanced keys of all types, and a key bound to one",
    async (manager) => {
      const step = (slot: number, ...steps: number[]) => ({ slot, key: plain(4 + slot), steps });
      // DKS asks for slot 39, the last of the pool. The saves below give no index, so they get 0,
      // 1 and 2.
      await manager.saveDKS({
        travelPoints: [10, 20, 15, 5],
        bindings: [step(0, 1, 0, 0, 0), step(1, 0, 1, 0, 0)],
        index: 39,
      });
      // A hold time of 200 is the highest that encodeRecord accepts.
      await manager.saveMT({ keys: [plain(4), plain(0xe0)], duration: 200 });
      await manager.saveTGL({ keys: [plain(6)] });
      const { index } = await manager.saveRS({ keys: [plain(4), plain(7)] });
      // Binds key 60 to the slot that saveRS returned, 2, which is why the key reads back as 23,
      // 2, 2, 0.
      await manager.setAdvancedKeys({ key: keysAt(60)[0] as SdkKey, advKey: { index }, layer: "default" });
    },
    async (manager) => [await manager.initAdvancedKeys(), await tuples(manager, "default", 60)],
    [
      [
        { index: 0, type: "MT", keys: [plain(4), plain(0xe0)], duration: 200 },
        { index: 1, type: "TGL", keys: [plain(6)] },
        { index: 2, type: "RS", keys: [plain(4), plain(7)] },
        {
          index: 39,
          type: "DKS",
          keys: [plain(4), plain(5)],
          travelPoints: [10, 20, 15, 5],
          bindings: [
            { slot: 0, key: plain(4), steps: [1, 0, 0, 0] },
            { slot: 1, key: plain(5), steps: [0, 1, 0, 0] },
          ],
        },
      ],
      [[23, 2, 2, 0]],
    ],
  ],
  [
    "an effect",
    (manager) =>
      manager.setLighting({
        power: 0,
        mode: 8,
        brightness: 4,
        speed: 1,
        direction: 5,
        fullColor: 1,
        foregroundColor: new Color(1, 2, 3),
        backgroundColor: { r: 255, g: 0, b: 128 },
      }),
    (manager) => manager.getLighting(),
    {
      power: 0,
      mode: 8,
      brightness: 4,
      speed: 1,
      direction: 5,
      fullColor: 0,
      foregroundColor: new Color(1, 2, 3),
      backgroundColor: new Color(255, 0, 128),
    },
  ],
  [
    "light off",
    (manager) => manager.closedLighting(),
    async (manager) => (await manager.getLighting()).power,
    1,
  ],
  [
    "key colors of the second layer, the rest black",
    (manager) => {
      // setCustomLighting takes no layer, so the layer has to be chosen before the call.
      manager.lightLayer = 1;
      return manager.setCustomLighting([{ index: 131, color: { r: 9, g: 8, b: 7 } }]);
    },
    async (manager) => {
      // The layer is asked for instead of assumed, so the expected 1 also checks that the choice
      // of layer was kept.
      const { layer } = await manager.initCustomNumber();
      const lit = (await manager.initCustomLightValue(layer)).filter(
        ({ color }) => color.toHex() !== "#000000",
      );
      // Entry 5 of the first layer must still have a color: writing the second layer may not
      // blacken the first.
      return [layer, lit, (await manager.initCustomLightValue(0))[5]?.color.toHex() !== "#000000"];
    },
    [1, [{ index: 131, color: new Color(9, 8, 7) }], true],
  ],
  ["polling", (manager) => manager.setPollRate(8), (manager) => manager.readPollRate(), { pollRate: 8 }],
  [
    "SOCD rules of both pages, Backslash as second key",
    async (manager) => {
      await manager.setSocdPower(true);
      // Indexes 0 and 19 lie on different pages and leave the rules between them empty, so asking
      // for rule 1 gives null. Rule 19 uses 49, Backslash, for both of its keys.
      await manager.setSocdData([
        { index: 0, keyCode1: 4, keyCode2: 7, model: 3 },
        { index: 19, keyCode1: 49, keyCode2: 49, model: 0 },
      ]);
    },
    async (manager) => [
      await manager.initSocdPower(),
      await manager.initSocdData(),
      await manager.getSocdByIndex(19),
      await manager.getSocdByIndex(1),
    ],
    [
      { power: true },
      [
        { index: 0, keyCode1: 4, keyCode2: 7, model: 3 },
        { index: 19, keyCode1: 49, keyCode2: 49, model: 0 },
      ],
      { data: { index: 19, keyCode1: 49, keyCode2: 49, model: 0 } },
      null,
    ],
  ],
  [
    "Game Lock rules, one of them changed later",
    async (manager) => {
      // Bit 2 is lockAltF4 in the order of gameLockFlags. The setWinLock call after it passes only
      // lockWin, so lockAltF4 and is6Key read back as true only if the stored rules are merged in.
      await manager.hidProtocol.setPerformanceValue(0b0100, true);
      await manager.setWinLock({ lockWin: true });
    },
    (manager) => manager.getWinLock(),
    { lockWin: true, lockShiftTab: false, lockAltTab: false, lockAltF4: true, is6Key: true },
  ],
];

test.each(SETTINGS)("keeps %s", async (_name, write, read, expected) => {
  const { desk, keyboard, manager } = await connect(PLASTIC);
  await write(manager);
  // The same read runs before and after replugging. A failure here points to the write or the
  // decoding, a failure only in the second read to what was stored.
  expect(await read(manager)).toEqual(expected);
  keyboard.unplug();
  await desk.plug(PLASTIC);
  await manager.openDevice(desk.device);
  expect(await read(manager)).toEqual(expected);
  // Covers the keyboard of the first connection and the one on the desk after replugging.
  expect([...keyboard.violations(), ...desk.keyboard.violations()]).toEqual([]);
});

test("resets restore the factory settings", async () => {
  const { manager } = await connect(LARGE);
  // Snapshot taken before the changes and again after the full reset, so the factory values
  // needn't be spelled out.
  const factory = async () => [
    await manager.readTriggerData(keysAt(3, 4)),
    await manager.readDeadBand(keysAt(3, 4)),
    await manager.initCustomLightValue(0),
    await tuples(manager, "default", 3),
  ];
  const before = await factory();
  const deadband = { deadbandTop: 5, deadbandBottom: 5 };
  const change = async () => {
    await manager.setTrigger(
      [3, 4].map((index) => ({ index, mode: 0, travel: 9, interval1: 0, interval2: 0 })),
    );
    await manager.setDeadBand(
      [3, 4].map((index) => ({ index, ...deadband })),
      [],
    );
  };
  await change();
  // Each reset names only one of the two changed keys, and the other must keep its change: travel
  // returns to 15 for key 3 and stays 9 for key 4, while the deadband returns to 0 for key 4 and
  // stays 5 for key 3.
  await manager.resetTrigger(keysAt(3));
  await manager.resetDeadBand(keysAt(4));
  expect(await manager.readTriggerData(keysAt(3, 4))).toMatchObject([{ travel: 15 }, { travel: 9 }]);
  expect(await manager.readDeadBand(keysAt(3, 4))).toMatchObject([deadband, { deadbandTop: 0 }]);
  // Colors and the key map are changed too, so that resetKeyboard has something to restore in each
  // part of the snapshot.
  await manager.setCustomLighting([]);
  await manager.setKey([at(3, { hidCode: 5 })], "default");
  expect(await manager.resetKeyboard()).toBe(true);
  expect(await factory()).toEqual(before);
});

test("macro and pool slots are used, refused and freed, and one key never uses several", async () => {
  const { manager } = await connect(LARGE);
  // Gives a key a macro whose single step holds the key's own number, so a macro that is handed
  // back later shows which key it belonged to.
  const bind = (slot: number) =>
    manager.setMacroValue(
      {
        key: keysAt(slot)[0] as SdkKey,
        macroValue: { steps: [{ tag: 0, type: 0, state: 1, key: plain(slot), delay: 1 }] },
        macroKey: { type: 0, count: 1 },
      },
      "default",
    );
  // The calls are awaited one by one, so that key 0 gets slot 0, key 1 gets slot 1, and so on
  // until all ten slots are full.
  for (let slot = 0; slot < 10; slot += 1) expect(await bind(slot)).toEqual({ index: slot });
  // Key 4 already points to slot 4, so its macro is stored there again although no slot is free.
  expect(await bind(4)).toEqual({ index: 4 });
  // Deleting the macro doesn't change key 6, which still points to slot 6. Nine macros remain, but
  // all ten slots still count as used.
  expect((await manager.delMacroValue(6)).macros).toHaveLength(9);
  // The key would play whatever macro is stored there.
  await expect(bind(10)).rejects.toThrow("Keys use all 10 slots");
  // Key 7 lets go of slot 7 while its macro is still stored there. The next bind takes that slot
  // and returns the macro it replaces.
  await manager.setKey([at(7, { hidCode: 5 })], "default");
  expect(await bind(10)).toMatchObject({ index: 7, replaced: { steps: [{ key: plain(7) }] } });
  // Slot 6 has been empty since the deletion. Once key 6 lets go of it, it can be used again with
  // no replaced macro to return.
  await manager.setKey([at(6, { hidCode: 5 })], "default");
  expect(await bind(11)).toEqual({ index: 6 });

  // Binds a key to pool slot 0 although no record is stored there. The saves below then start at
  // 1, which shows that keys of the Fn layer also hold a slot.
  await manager.setAdvancedKeys({ key: keysAt(60)[0] as SdkKey, advKey: { index: 0 }, layer: "fn" });
  for (const index of [1, 2, 3]) expect(await manager.saveTGL({ keys: [plain(4)] })).toEqual({ index });
  // Slot 3 already holds a record, and giving its index isn't enough to overwrite it.
  await expect(manager.saveTGL({ keys: [plain(5)], index: 3 })).rejects.toThrow("already in use");
  expect((await manager.delKey(3)).data).toHaveLength(2);
  // Pool slots run from 0 to 39, so 40 throws while the record is being encoded, before anything
  // is written.
  await expect(manager.saveTGL({ keys: [plain(5)], index: 40 })).rejects.toThrow(RangeError);
});

test("values that a keyboard can't store are refused and change nothing", async () => {
  const { manager } = await connect(LARGE);
  const trigger = { index: 5, mode: 0, travel: 20, interval1: 0, interval2: 0 };
  // These are functions and not promises, so that each call starts only when the loop reaches it.
  // The first two put a valid entry for key 5 before a bad one: a travel of 41 where full travel
  // is 40 steps, and slot 132 where 131 is the last.
  const refused = [
    () => manager.setTrigger([trigger, { ...trigger, index: 6, travel: 41 }]),
    () => manager.setTrigger([trigger, { ...trigger, index: 132 }]),
    () => manager.setPollRate(3),
    () => manager.setKey([at(5, { hidCode: 300 })], "default"),
    () => manager.setComboKey({ keyIndex: 5, keys: [plain(4)], layer: "default" }),
    () =>
      manager.setComboKey({
        keyIndex: 5,
        keys: [plain(4), keyWith({ ...plain(4), code1: 13 })],
        layer: "default",
      }),
  ];
  for (const call of refused) await expect(call()).rejects.toThrow();
  // Key 5 still has 15 and not the 20 of the valid entry, so a list with one bad entry is refused
  // as a whole.
  expect(await manager.readTriggerData(keysAt(5))).toMatchObject([{ travel: 15 }]);
  expect(await tuples(manager, "default", 5)).toEqual([[0, 0, 0, 0]]);
});

test("calibration reports each key that was pressed, until it is stopped", async () => {
  const { manager, keyboard } = await connect(LARGE);
  const events: CalibrationEvent[] = [];
  expect(await manager.startAllKey((event) => events.push(event))).toBeTruthy();
  for (const code of ["KeyA", "KeyS"]) {
    keyboard.press(code);
    await pause(60);
    keyboard.release(code);
  }
  // Progress arrives through the callback, so the test waits for the last event instead of
  // counting right after the release.
  await vi.waitFor(() => expect(events.at(-1)).toMatchObject({ type: "progress", progress: 2 }));
  expect(events.at(-1)?.keyIndexArray).toHaveLength(2);
  expect(await manager.stopAllKey()).toBeTruthy();
});

test("reports its light effects and switch types", async () => {
  const { manager } = await connect(LARGE);
  // The rest pattern collects everything beside lightList, so the exact comparison below also
  // fails if another field appears.
  const { lightList, ...limits } = await manager.getLightingList();
  expect(limits).toEqual({ maxBrightness: 4, maxSpeed: 4 });
  expect(lightList).toContain(100);
  expect(lightList).not.toContain(10);
  expect((await manager.getAxisList())[1]).toEqual({ index: 1, title: expect.stringMatching(/\w/) });
});

test("Game Lock is reported only when it changes on the keyboard itself", async () => {
  const { desk, manager, keyboard } = await connect(LARGE);
  const rules: unknown[] = [];
  const latches: boolean[] = [];
  manager.on("winLockChanged", (value) => rules.push(value));
  // Listens to the raw reports beneath the manager's own events. For each report that begins with
  // 1, latches records whether byte 5 is 1.
  manager.hidProtocol.on("reportData", ({ data }: { data: Uint8Array }) => {
    // Views the whole buffer behind data, so positions count from the start of the buffer even
    // where data begins further in.
    const bytes = new Uint8Array(data.buffer);
    if (bytes[0] === 1) latches.push(bytes[5] === 1);
  });
  // A change made through the manager may not raise winLockChanged. The single entry expected in
  // rules has to come from the key press below.
  await manager.setWinLock({ lockAltF4: true });
  expect((await manager.initInfo()).lockKeyEnable).toBe(false);
  keyboard.press("KeyFn+MetaLeft");
  // The press switches the lock itself, which initInfo reports as lockKeyEnable, and leaves the
  // rules alone: lockAltF4 stays set and lockWin stays off.
  await vi.waitFor(() => expect(rules).toMatchObject([{ lockAltF4: true, lockWin: false }]));
  await desk.ask("01");
  expect((await manager.initInfo()).lockKeyEnable).toBe(true);
  expect([rules.length, latches.at(-1)]).toEqual([1, true]);
});

test("the page's key indexes are translated to the right slots, only once", async () => {
  const { manager } = await connect(ALUMINIUM);
  // Has to be bound before prepareManager changes the manager, so that raw still reads by the
  // keyboard's own slots.
  const raw = manager.readTriggerData.bind(manager);
  prepareManager(manager, { getLayoutName: () => ALUMINIUM, getFirmwareModel: () => ALUMINIUM_FIRMWARE });
  // The page knows R-Shift as 102, while this firmware keeps it in slot 100.
  const shift = { index: 102, mode: 0, travel: 9, interval1: 0, interval2: 0 };
  await manager.setTrigger([shift]);
  expect(await manager.readTriggerData(keysAt(102))).toEqual([shift]);
  // Reading slot 100 directly shows where the write went. The read above shows that the index is
  // turned back into 102 on the way out.
  expect(await raw(keysAt(100))).toEqual([{ ...shift, index: 100 }]);
  const deadband = { index: 102, deadbandTop: 1, deadbandBottom: 2 };
  // The returned list must carry the page's index as well, not the keyboard's slot.
  expect(await manager.setDeadBand([deadband], keysAt(102))).toEqual([deadband]);
});
