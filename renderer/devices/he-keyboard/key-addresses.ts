import { DT61_FIRMWARE_MODEL, HE_BOARDS, type HeBoard, heBoard, type RightSideKeys } from "./boards";

/**
 * Where a 61-size board's firmware has its keys. The layout's own index names a key everywhere in the studio;
 * the firmware's slots differ from it at the right of the lower rows, and by firmware rather than by board, since
 * either board may run the other's.
 */

const SPACE_LAYOUT_INDEX = 116;

interface KeyAddresses {
  readonly toNative: ReadonlyMap<number, number>;
  /** Null: the slot is no key of the layout. */
  readonly toLayout: ReadonlyMap<number, number | null>;
  readonly nativeOnlySlots: readonly number[];
}

/** By layout, then by firmware. Slots that aren't listed are the layout's indexes. */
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
      // An index whose key lives elsewhere on this firmware must not come back as that key.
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

/** Null for a slot without a key in the layout. */
export function layoutIndexForNativeSlot(
  layoutName: string,
  nativeSlot: number,
  firmwareModel?: string,
): number | null {
  const index = addressesOf(layoutName, firmwareModel)?.toLayout.get(nativeSlot);
  return index === undefined ? nativeSlot : index;
}

// One slot space serves every per-key command. The names say which one is spoken to.
export const keymapSlotForLayoutIndex = nativeSlotForLayoutIndex;
export const layoutIndexForKeymapSlot = layoutIndexForNativeSlot;
export const lightingAddressForLayoutIndex = nativeSlotForLayoutIndex;
export const layoutIndexForLightingAddress = layoutIndexForNativeSlot;
export const liveAddressForLayoutIndex = nativeSlotForLayoutIndex;

/** For depth samples and calibration: each of the sensors under Space stands for it. */
export function layoutIndexForLiveAddress(
  layoutName: string,
  streamedIndex: number,
  firmwareModel?: string,
): number | null {
  if (nativeOnlySlots(layoutName, firmwareModel).includes(streamedIndex)) return SPACE_LAYOUT_INDEX;
  return layoutIndexForNativeSlot(layoutName, streamedIndex, firmwareModel);
}

/** Sensors without a key of their own. What is stored for them stays as it is. */
export function nativeOnlySlots(layoutName: string, firmwareModel?: string): readonly number[] {
  return addressesOf(layoutName, firmwareModel)?.nativeOnlySlots ?? [];
}

/** Lights that take the colour of Space, so that the bar shines as one key. */
export const spaceMirrorLightingSlots = nativeOnlySlots;

/** The keys as the analog stream is asked for them. */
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

/** Where early builds of the studio left the keys right of Space on the plastic board's firmware. */
const LEGACY_DT_RIGHT_SIDE_MOVES: readonly Readonly<SlotMove>[] = [
  { from: 119, to: 120 },
  { from: 120, to: 121 },
  { from: 121, to: 122 },
  { from: 122, to: 124 },
];

/**
 * The moves that bring those keys home; none unless the mark is there: R-Ctrl's slot holds the Fn selector, and
 * Fn's own slot holds it too or nothing at all.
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
