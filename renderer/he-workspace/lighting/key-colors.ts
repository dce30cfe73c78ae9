import {
  layoutIndexForLightingAddress,
  lightingAddressForLayoutIndex,
  spaceMirrorLightingSlots,
} from "../../devices/he-keyboard/key-addresses";
import { finiteNumber, isObject } from "../../devices/he-keyboard/numbers";
import type { LayoutRecord } from "../../registry/key-records";
import { normalizeColorHex } from "../keys/colors";
import { isLightingTargetKey } from "../keys/roles";

/** Color that is sent for a key without light. */
export const BLACK = "#000000";

/** Colors as "#rrggbb", by layout index. */
export type KeyColorMap = ReadonlyMap<number, string>;

/** The board that the lights belong to. With another firmware, the same layout may have its keys in other slots. */
export interface Board {
  readonly layout: LayoutRecord | null;
  readonly firmwareModel: string;
}

interface SlotColor {
  readonly slot: number;
  readonly color: string;
}

export function colorOf(colors: KeyColorMap, index: number): string {
  return colors.get(index) ?? BLACK;
}

/** Returns the colors of the whole keyboard. A keyboard turns off every light that a write leaves out. */
export function boardColors({ layout, firmwareModel }: Board, colors: KeyColorMap): SlotColor[] {
  const keys = layout?.keys.filter(isLightingTargetKey) ?? [];
  const name = layout?.name ?? "";
  const ofKeys = keys.map(({ index }) => ({
    slot: lightingAddressForLayoutIndex(name, index, firmwareModel),
    color: colorOf(colors, index),
  }));
  const space = keys.find(({ code }) => code === "Space");
  if (!space) return ofKeys;
  // The lights next to the one under Space have no key of their own. They get its color, so that the whole bar is lit.
  const color = colorOf(colors, space.index);
  return [...ofKeys, ...spaceMirrorLightingSlots(name, firmwareModel).map((slot) => ({ slot, color }))];
}

/**
 * Returns the colors of the keys from a read, whatever form the SDK's answer has. Keyboards also store colors for slots
 * without a key.
 */
export function keyColorsFrom({ layout, firmwareModel }: Board, data: unknown): Map<number, string> {
  const keys = new Set(layout?.keys.filter(isLightingTargetKey).map(({ index }) => index));
  const colors = new Map<number, string>();
  for (const { slot, color } of litSlots(data)) {
    const index = layoutIndexForLightingAddress(layout?.name ?? "", slot, firmwareModel);
    if (index !== null && keys.has(index)) colors.set(index, color);
  }
  return colors;
}

export function litSlots(data: unknown): SlotColor[] {
  return entriesOf(data)
    .map(slotColor)
    .filter(({ slot, color }) => !Number.isNaN(slot) && color !== BLACK);
}

function entriesOf(data: unknown): unknown[] {
  const { color, colors, keysColor1, keysColor2 } = isObject(data) ? data : {};
  const source = color || colors || keysColor1 || keysColor2 || data;
  if (Array.isArray(source)) return source;
  if (source instanceof Map) return [...source];
  return isObject(source) ? Object.entries(source) : [];
}

function slotColor(entry: unknown): SlotColor {
  const [first, second] = Array.isArray(entry) ? entry : [];
  const { index, keyIndex, color, value } = isObject(entry) ? entry : {};
  return {
    slot: finiteNumber(index ?? keyIndex ?? first),
    color: normalizeColorHex(color ?? value ?? second ?? entry),
  };
}
