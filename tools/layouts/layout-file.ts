/*
 * Joins a model's plate, slots and overrides with the key library to form the content of one
 * layout file. Positions come from the plate, and the key at each place takes the slot at the same
 * place in the model's list.
 */
import type { KeyRecord, RawLayout, RawLayoutKey } from "../../renderer/registry/key-records";
import { KEY_LIBRARY } from "./key-library";
import type { LayoutModel } from "./models";
import { type PlacedKey, placeKeys } from "./plates";

const MARGIN = 15;

const ASSIGNED_SLOTS =
  "Slot numbers are assigned in matrix order, not measured on a keyboard. Compare them with a capture from real hardware before writing to one.";

/** Keys that aren't in the library. */
const OWN_KEYS: Record<string, Pick<KeyRecord, "name" | "hidCode">> = {
  KeyFn: { name: "Fn", hidCode: "0x00" },
  RotaryKnob: { name: "", hidCode: "0" },
};

export function layoutFile(model: LayoutModel): RawLayout {
  const placed = placeKeys(model.plate);
  // Keys and slots are paired by place alone, so one missing entry would shift all later keys to
  // wrong slots.
  if (placed.length !== model.slots.length) {
    throw new Error(`${model.key} has ${placed.length} keys but ${model.slots.length} slots.`);
  }
  const keys = placed.map((key, place) => fileKey(model, key, model.slots[place] ?? 0));
  if (!model.slotCount) return { type: "us", keys };
  // VO61PRO has 96 slots in 16 columns, which makes 6 rows.
  const { slotCount, matrixColumns } = model;
  return {
    type: "us",
    product: model.key,
    keySlotCount: slotCount,
    ...(matrixColumns && { matrixRows: slotCount / matrixColumns, matrixColumns }),
    width: Math.max(...placed.map((key) => key.x + key.width)) + MARGIN,
    height: Math.max(...placed.map((key) => key.y + key.height)) + MARGIN,
    hardwareAddressSource: ASSIGNED_SLOTS,
    keys,
  };
}

function fileKey(model: LayoutModel, { code, x, y, width, height }: PlacedKey, slot: number): RawLayoutKey {
  // The library wins over OWN_KEYS, and a code in neither stops the build.
  const { name, hidCode } = libraryKey(code) ?? OWN_KEYS[code] ?? missing(code);
  // Later spreads replace earlier fields: a model's own entry can change the code, name or factory
  // mapping, but not the matrix position. Slot 92 with 16 columns is row 5, column 12.
  return {
    index: String(slot),
    name,
    code,
    hidCode,
    width: String(width),
    height: String(height),
    x: String(x),
    y: String(y),
    ...(model.factoryMapping && { factoryMapping: model.factoryMapping(Number.parseInt(hidCode, 16)) }),
    ...model.keys?.[code],
    ...(model.matrixColumns && {
      matrixRow: Math.floor(slot / model.matrixColumns),
      matrixCol: slot % model.matrixColumns,
    }),
  };
}

function libraryKey(code: string): KeyRecord | undefined {
  for (const group of KEY_LIBRARY) {
    const found = group.keys.find((key) => key.code === code);
    if (found) return found;
  }
  return undefined;
}

function missing(code: string): never {
  throw new Error(`The key library has no "${code}".`);
}
