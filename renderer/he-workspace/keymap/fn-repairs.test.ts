/*
 * Tests the Fn repairs against a simulated keyboard. Each test puts the firmware's slots into a
 * faulty or sound state, then runs a repair or an ordinary write. It then compares the returned
 * result with the stored bytes, the log or the count of exchanges. The repair of the Main layer
 * takes the result of a read, so that read has to come after the slots are prepared.
 */
import { describe, expect, test } from "vitest";
import { passTimeAtOnce } from "../../../simulator/he-keyboard/test/desk";
import { keyWith } from "../../devices/he-keyboard/board-sdk/values";
import { DT61_AL_LAYOUT, DT61_PL_LAYOUT, OV75_RILO_LAYOUT } from "../../registry";
import { type KeymapDesk, openKeymapDesk } from "./test/keyboard";

const ALUMINIUM = "VO61USQMJDLHEARGB";
const PLASTIC = "DT61USQMHMHEARGB";
type Tuple = readonly [number, number, number, number];
/**
 * A tuple holds `code1`, `hidCode`, `code3` and `code4`, in this order. The two media actions
 * differ from each other, so that a test can tell which one has moved where.
 */
const FN: Tuple = [1, 0, 0, 0];
const NONE: Tuple = [0, 0, 0, 0];
const CALCULATOR: Tuple = [7, 0x32, 0, 0];
const MAIL: Tuple = [7, 0x20, 0, 0];

passTimeAtOnce();

/** Writes to the firmware's slots directly, without any translation. */
async function leave(
  { manager }: KeymapDesk,
  slots: Readonly<Record<number, Tuple>>,
  layer: "default" | "fn",
) {
  // Object keys are strings at run time, so the slot is turned back into a number.
  const entries = Object.entries(slots).map(([slot, [code1, hidCode, code3, code4]]) => ({
    index: Number(slot),
    key: keyWith({ code1, hidCode, code3, code4 }),
  }));
  await manager.setKey(entries, layer);
}

describe("the Fn key of a 61-size board", () => {
  // Each row gives the firmware, the slots to prepare, the expected Main layer and the expected
  // log. In the last row, the action in slot 119 must move to the right Alt key, which is slot 120
  // on this firmware, as the second row shows.
  test.each([
    ["isn't changed if it works", ALUMINIUM, {}, { KeyFn: FN, ShiftRight: NONE }, []],
    [
      "is restored",
      PLASTIC,
      { 124: NONE, 120: MAIL },
      { KeyFn: FN, AltRight: MAIL },
      ["Fn selector binding synced"],
    ],
    [
      "is restored, and R-Shift's action moves back from the slot next to it",
      ALUMINIUM,
      { 102: CALCULATOR },
      { KeyFn: FN, ShiftRight: CALCULATOR, "slot 102": NONE },
      ["VO61 native matrix restore synced"],
    ],
    [
      "is restored, and the keys before it move back from one slot too far left",
      PLASTIC,
      { 119: CALCULATOR, 120: NONE, 121: MAIL, 122: FN, 124: NONE },
      { KeyFn: FN, AltRight: CALCULATOR, ContextMenu: NONE, ControlRight: MAIL, "slot 119": NONE },
      ["VO61 native matrix restore synced"],
    ],
  ] as const)("%s", async (_name, firmware, slots, keys, expected) => {
    // Both layouts must give the same result, because the slots depend on the connected firmware
    // and not on the chosen layout.
    for (const modelKey of [DT61_AL_LAYOUT, DT61_PL_LAYOUT]) {
      const desk = await openKeymapDesk(modelKey, { firmware });
      const { page, logged } = desk;
      await leave(desk, slots, "default");
      const read = await page.keymap.readFirmwareKeyMap("default", { includeFixedFn: true });
      // The result is also true if nothing had to be repaired, since it says whether the key
      // reaches the Fn layer.
      expect(await page.keymap.repairDt61PhysicalFnBinding(read)).toBe(true);
      const held = Object.keys(keys).map((code) => [code, desk.stored(code).base]);
      expect(Object.fromEntries(held)).toEqual(keys);
      expect(logged).toEqual(expected);
    }
  });

  // No repair is called here. The verified write of another key has to bring the Fn key back by
  // itself.
  test("is restored when the next key is remapped", async () => {
    const desk = await openKeymapDesk(DT61_PL_LAYOUT);
    await leave(desk, { 124: NONE }, "default");
    const updates = desk.to({ KeyQ: "Tab" });
    expect(await desk.page.keymap.writeKeyMappingsVerified("Key mapping", updates, "default")).toBe(true);
    expect(desk.stored("KeyFn").base).toEqual(FN);
  });

  test("isn't changed on unknown firmware or after a failed read", async () => {
    const { page, state, logged, keyboard } = await openKeymapDesk(DT61_AL_LAYOUT);
    const { exchanges } = keyboard;
    // This call must come while the firmware is still known. Otherwise it would end at the
    // firmware check and never reach the one for incomplete pages.
    expect(await page.keymap.repairDt61PhysicalFnBinding(null)).toBe(false);
    state.deviceData = null;
    expect(await page.keymap.repairDt61PhysicalFnBinding({ recKeys: new Map(), packets: [] })).toBe(false);
    // A map without entries counts as an empty layer, so this call gets as far as the firmware
    // check.
    expect(await page.keymap.repairEmptyDt61FnLayer(new Map())).toBe(false);
    expect(logged).toEqual([
      "Fn selector check skipped: Firmware did not return the complete right-side mapping pages.",
      expect.stringContaining("Fn selector repair skipped"),
      expect.stringContaining("Fn layer repair skipped"),
    ]);
    // An unchanged count shows that the three calls sent nothing to the keyboard.
    expect(keyboard.exchanges).toBe(exchanges);
  });

  test("reports a refused repair", async () => {
    const desk = await openKeymapDesk(DT61_PL_LAYOUT);
    await leave(desk, { 124: NONE }, "default");
    const read = await desk.page.keymap.readFirmwareKeyMap("default", { includeFixedFn: true });
    desk.keyboard.fail("ignore-write", { after: 1 });
    expect(await desk.page.keymap.repairDt61PhysicalFnBinding(read)).toBe(false);
    // The repair reads the layer again after writing and throws if a slot differs, here 124. The
    // error ends up in the log, and the caller gets false.
    expect(desk.logged).toEqual([
      "Fn selector binding failed: VO61 right-side read-back failed at native slots 124.",
    ]);
  });
});

test("an empty Fn layer gets F1 to F12, but one with a single key isn't changed", async () => {
  const desk = await openKeymapDesk(DT61_AL_LAYOUT);
  const { page, stored } = desk;
  const repair = async () => page.keymap.repairEmptyDt61FnLayer(await page.keymap.readFirmwareKeyMap("fn"));
  // Covers the twelve slots from 23 to 34, which belong to the keys from 1 to Equal.
  const digits = Object.fromEntries(Array.from({ length: 12 }, (_, place) => [23 + place, NONE]));
  await leave(desk, { ...digits, 45: MAIL }, "fn");
  expect([await repair(), stored("Digit1").fn]).toEqual([false, NONE]);
  await leave(desk, { 45: NONE }, "fn");
  // F1 is 0x3a and F12 is eleven codes later, at 0x45.
  expect([await repair(), stored("Digit1").fn, stored("Equal").fn]).toEqual([
    true,
    [0, 0x3a, 0, 0],
    [0, 0x45, 0, 0],
  ]);
  // A board of another layout gets no defaults, although its empty map would count as an empty
  // layer.
  const large = await openKeymapDesk(OV75_RILO_LAYOUT);
  expect(await large.page.keymap.repairEmptyDt61FnLayer(new Map())).toBe(false);
});
