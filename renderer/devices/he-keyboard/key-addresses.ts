import { DT61_FIRMWARE_MODEL, HE_BOARDS, type HeBoard, heBoard, type RightSideKeys } from "./boards";

/**
 * Translates between keys and the firmware's slots on 61-size boards. In Studio, a key is identified by its
 * layout index. The firmware's slots differ from it on the right of the lower rows. They depend on the
 * firmware, not on the board, because each board can run the other's.
 */

const SPACE_LAYOUT_INDEX = 116;

interface KeyAddresses {
  readonly toNative: ReadonlyMap<number, number>;
  /** Null means that the slot has no key in the layout. */
  readonly toLayout: ReadonlyMap<number, number | null>;
  readonly nativeOnlySlots: readonly number[];
}

/** Addresses by layout, then by firmware. Slots that aren't listed are the same as the layout's indexes. */
const ADDRESSES = new Map(
  HE_BOARDS.flatMap(({ modelKey, rightSide }) =>
    rightSide ? [[modelKey, byFirmware(rightSide)] as const] : [],
  ),
);

function byFirmware(keys: RightSideKeys): ReadonlyMap<string, KeyAddresses> {
  return new Map(
    HE_BOARDS.flatMap(({ program }) =>
      program.slots ? [[program.name, addresses(keys, program.slots, program)] as const] : [],
    ),
  );
}

function addresses(
  keys: RightSideKeys,
  slots: RightSideKeys,
  { ignoredSlots = [], spaceSlots = [] }: HeBoard["program"],
): KeyAddresses {
  const names = Object.keys(keys) as (keyof RightSideKeys)[];
  return {
    toNative: new Map(names.map((name) => [keys[name], slots[name]])),
    toLayout: new Map<number, number | null>([
      // If a key has another slot on this firmware, its index must not be translated back to it.
      ...[...Object.values(keys), ...ignoredSlots, ...spaceSlots].map((slot) => [slot, null] as const),
      ...names.map((name) => [slots[name], keys[name]] as const),
    ]),
    nativeOnlySlots: spaceSlots,
  };
}

function addressesOf(layoutName: string, firmwareModel = ""): KeyAddresses | null {
  const byFirmware = ADDRESSES.get(layoutName);
  return (
    byFirmware?.get(firmwareModel.trim().toUpperCase()) ??
    byFirmware?.get(heBoard(layoutName)?.program.name ?? "") ??
    null
  );
}

export function hasNativeSlotTranslation(layoutName: string): boolean {
  return ADDRESSES.has(layoutName);
}

export function nativeSlotForLayoutIndex(
  layoutName: string,
  layoutIndex: number,
  firmwareModel?: string,
): number {
  return addressesOf(layoutName, firmwareModel)?.toNative.get(layoutIndex) ?? layoutIndex;
}

/** Returns null for a slot without a key in the layout. */
export function layoutIndexForNativeSlot(
  layoutName: string,
  nativeSlot: number,
  firmwareModel?: string,
): number | null {
  const index = addressesOf(layoutName, firmwareModel)?.toLayout.get(nativeSlot);
  return index === undefined ? nativeSlot : index;
}

// All commands for single keys use the same slots. The names show which command a slot is for.
export const keymapSlotForLayoutIndex = nativeSlotForLayoutIndex;
export const layoutIndexForKeymapSlot = layoutIndexForNativeSlot;
export const lightingAddressForLayoutIndex = nativeSlotForLayoutIndex;
export const layoutIndexForLightingAddress = layoutIndexForNativeSlot;
export const liveAddressForLayoutIndex = nativeSlotForLayoutIndex;

/** Returns the key of a depth sample or calibration report. All sensors under Space belong to it. */
export function layoutIndexForLiveAddress(
  layoutName: string,
  streamedIndex: number,
  firmwareModel?: string,
): number | null {
  if (nativeOnlySlots(layoutName, firmwareModel).includes(streamedIndex)) return SPACE_LAYOUT_INDEX;
  return layoutIndexForNativeSlot(layoutName, streamedIndex, firmwareModel);
}

/** Returns the sensors without a key of their own. Their stored values are never changed. */
export function nativeOnlySlots(layoutName: string, firmwareModel?: string): readonly number[] {
  return addressesOf(layoutName, firmwareModel)?.nativeOnlySlots ?? [];
}

/** Lights that get the color of Space, so that the whole bar has one color. */
export const spaceMirrorLightingSlots = nativeOnlySlots;

/** Returns the keys with the addresses that the analog stream uses. */
export function liveTestKeysForLayout<Key extends { index: number }>(
  layoutName: string,
  keys: readonly Key[],
  firmwareModel?: string,
): Key[] {
  return keys.map((key) => ({
    ...key,
    index: liveAddressForLayoutIndex(layoutName, key.index, firmwareModel),
  }));
}

export interface SlotMove {
  from: number;
  to: number;
}

type RawMapping =
  ArrayLike<number> | { code1?: unknown; hidCode?: unknown; code3?: unknown; code4?: unknown };

/**
 * Wrong slots in which early versions of Studio stored the keys right of Space, on the plastic board's
 * firmware.
 */
const LEGACY_DT_RIGHT_SIDE_MOVES: readonly Readonly<SlotMove>[] = [
  { from: 119, to: 120 },
  { from: 120, to: 121 },
  { from: 121, to: 122 },
  { from: 122, to: 124 },
];

/**
 * Returns the moves that bring keys in these wrong slots home. There are none unless R-Ctrl's slot has the Fn
 * selector, and Fn's own slot has it too or is empty.
 */
export function legacyDtRightSideRecoveryMoves(firmwareModel: string, rawMappings: unknown): SlotMove[] {
  if (firmwareModel.trim().toUpperCase() !== DT61_FIRMWARE_MODEL || !(rawMappings instanceof Map)) return [];
  const atControl = tupleText(rawMappings.get(122));
  const atFn = tupleText(rawMappings.get(124));
  const displaced = atControl === FN_SELECTOR && (atFn === FN_SELECTOR || atFn === EMPTY);
  return displaced ? LEGACY_DT_RIGHT_SIDE_MOVES.map((move) => ({ ...move })) : [];
}

const FN_SELECTOR = "1,0,0,0";
const EMPTY = "0,0,0,0";

function tupleText(mapping: RawMapping | undefined): string {
  if (!mapping) return EMPTY;
  const fields =
    "length" in mapping
      ? Array.from(mapping)
      : [mapping.code1, mapping.hidCode, mapping.code3, mapping.code4].map((field) => field ?? 0);
  return fields.map(Number).join();
}
