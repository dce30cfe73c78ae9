/*
 * Checks the translation between layout indexes and firmware slots in both directions. The table
 * combines boards with firmware, because the slots depend on both, and the same expectations run
 * for each pair. Further tests cover the live key list, which goes through the same translation,
 * and the condition for moving displaced keys back.
 */
import { describe, expect, it, test } from "vitest";
import { DT61_AL_LAYOUT, DT61_PL_LAYOUT, OV75_RILO_LAYOUT } from "../../registry/usb-identities";
import { DT61_FIRMWARE_MODEL, VO61_FIRMWARE_MODEL } from "./boards";
import {
  hasNativeSlotTranslation,
  layoutIndexForLiveAddress,
  layoutIndexForNativeSlot,
  legacyDtRightSideRecoveryMoves,
  liveTestKeysForLayout,
  nativeOnlySlots,
  nativeSlotForLayoutIndex,
} from "./key-addresses";

/**
 * Slot 116 is left out because it belongs to Space itself, while these four have no key of their
 * own.
 */
const SPACE_SENSORS = [114, 115, 117, 118];
/**
 * Indexes 88 to 124, which include all that move.
 */
const BOTTOM_ROWS = Array.from({ length: 37 }, (_, place) => 88 + place);

// `moved` maps a layout index to its slot, and `keyless` lists slots that must give null. In the
// second case, 119 moves to 120 and nothing takes its place, so slot 119 is keyless. Firmware
// names are trimmed and compared in upper case, and an unknown one falls back to the board's own.
describe.each([
  {
    board: "aluminum board, own firmware",
    layout: DT61_AL_LAYOUT,
    firmware: " vo61usqmjdlhearGB ",
    moved: { 102: 100 },
    keyless: [102, 124, ...SPACE_SENSORS],
  },
  {
    board: "aluminum board, plastic board's firmware",
    layout: DT61_AL_LAYOUT,
    firmware: DT61_FIRMWARE_MODEL,
    moved: { 119: 120, 120: 121, 121: 122, 122: 124 },
    keyless: [119],
  },
  {
    board: "plastic board, unknown firmware",
    layout: DT61_PL_LAYOUT,
    firmware: "",
    moved: {},
    keyless: [119],
  },
  {
    board: "plastic board, aluminum board's firmware",
    layout: DT61_PL_LAYOUT,
    firmware: VO61_FIRMWARE_MODEL,
    moved: { 102: 100, 120: 119, 121: 120, 122: 121, 124: 122 },
    keyless: [102, 124, ...SPACE_SENSORS],
  },
  { board: "75-size board", layout: OV75_RILO_LAYOUT, firmware: VO61_FIRMWARE_MODEL, moved: {}, keyless: [] },
])("$board", ({ layout, firmware, moved, keyless }) => {
  const slotOf = (index: number) => (moved as Record<number, number>)[index] ?? index;

  it("finds each key's slot, and the key of each slot", () => {
    for (const index of BOTTOM_ROWS) {
      expect(nativeSlotForLayoutIndex(layout, index, firmware), `slot of ${index}`).toBe(slotOf(index));
    }
    for (const slot of BOTTOM_ROWS) {
      // Only moved keys are searched. For slot 100 in the first case, index 100 would otherwise be
      // found before 102, the key that is expected there.
      const key = BOTTOM_ROWS.find((index) => index in moved && slotOf(index) === slot);
      const expected = key ?? (keyless.includes(slot) ? null : slot);
      expect(layoutIndexForNativeSlot(layout, slot, firmware), `key of ${slot}`).toBe(expected);
    }
  });

  it("shows the depth of the extra sensors on Space", () => {
    // Keyless slots such as 102 and 124 are not under Space, so they must not be reported as its
    // sensors.
    const sensors = keyless.filter((slot) => SPACE_SENSORS.includes(slot));
    expect(nativeOnlySlots(layout, firmware)).toEqual(sensors);
    for (const slot of sensors) expect(layoutIndexForLiveAddress(layout, slot, firmware)).toBe(116);
    expect(layoutIndexForLiveAddress(layout, 116, firmware)).toBe(116);
    expect(layoutIndexForLiveAddress(layout, 119, firmware)).toBe(
      layoutIndexForNativeSlot(layout, 119, firmware),
    );
  });
});

test("only the 61-size boards need a translation, and the caller's keys stay as they are", () => {
  expect([DT61_AL_LAYOUT, DT61_PL_LAYOUT, OV75_RILO_LAYOUT, ""].map(hasNativeSlotTranslation)).toEqual([
    true,
    true,
    false,
    false,
  ]);
  const key = { index: 122, name: "Fn" };
  expect(liveTestKeysForLayout(DT61_AL_LAYOUT, [key], DT61_FIRMWARE_MODEL)).toEqual([
    { index: 124, name: "Fn" },
  ]);
  expect(key.index).toBe(122);
});

// It's all four moves or none. A slot that isn't in the map counts as empty, and a tuple may be an
// array or an object with text fields.
test.each([
  ["the selector at 122, 124 unset", DT61_FIRMWARE_MODEL, { 122: [1, 0, 0, 0] }, 4],
  ["the selector at both", DT61_FIRMWARE_MODEL, { 122: { code1: "1" }, 124: [1, 0, 0, 0] }, 4],
  ["a key at 124", DT61_FIRMWARE_MODEL, { 122: [1, 0, 0, 0], 124: [0, 4, 0, 0] }, 0],
  ["no selector at 122", DT61_FIRMWARE_MODEL, { 122: [0, 0xe4, 0, 0] }, 0],
  ["the aluminum board's firmware", VO61_FIRMWARE_MODEL, { 122: [1, 0, 0, 0] }, 0],
])("displaced keys: %s", (_case, firmware, slots, moves) => {
  // `Object.entries` turns the slots into strings, but the lookup of 122 and 124 needs numbers.
  const mappings = new Map(Object.entries(slots).map(([slot, tuple]) => [Number(slot), tuple]));
  expect(legacyDtRightSideRecoveryMoves(firmware, mappings)).toHaveLength(moves);
});
