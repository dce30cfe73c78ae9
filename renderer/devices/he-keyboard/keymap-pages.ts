import { readBigEndian } from "../hid/bytes";
import { isEmptyFirmwareMapping } from "./controller-modes";
import type { FirmwareMapping, KeyLayer } from "./sdk-types";

/**
 * Handles the pages in which a Hall-effect keyboard stores a layer of its key map. Pages are patched and sent
 * back, so that bytes between the keys and in slots without a key stay the same. Keys are identified by the
 * firmware's slots here.
 */

/** A whole report: command, sub-command, page number (two bytes), length, actions. */
export type KeymapPacket = Uint8Array<ArrayBuffer>;
type SlotMappings = Map<number, FirmwareMapping>;

export const KEYMAP_COMMAND = 0x18;
const HEADER = 5;
const TUPLE = 4;
const TUPLES_A_PAGE = 14;
/** The firmware swaps the second and the third byte of this kind of action. */
const MOUSE = 18;

const LAYERS: Readonly<Record<KeyLayer, { name: string; read: number; write: number }>> = {
  default: { name: "Base", read: 0x80, write: 0x00 },
  fn: { name: "Fn", read: 0x82, write: 0x02 },
};

export function layerName(layer: KeyLayer): string {
  return LAYERS[layer].name;
}

/** Returns true if the report answers a read of this layer. */
export function isLayerPacket(layer: KeyLayer, report: Uint8Array): boolean {
  return report[0] === KEYMAP_COMMAND && report[1] === LAYERS[layer].read;
}

/** Returns an action with numbers. Anything that isn't a number becomes 0. */
export function normalizeCleanupKey(key: Partial<Record<keyof FirmwareMapping, unknown>>): FirmwareMapping {
  const number = (value: unknown) => Number(value) || 0;
  return {
    code1: number(key.code1),
    hidCode: number(key.hidCode),
    code3: number(key.code3),
    code4: number(key.code4),
  };
}

function encodeCleanupKey(key: FirmwareMapping): number[] {
  const { code1, hidCode, code3, code4 } = normalizeCleanupKey(key);
  return code1 === MOUSE ? [code1, code3, hidCode, code4] : [code1, hidCode, code3, code4];
}

/** Returns the requested slots in ascending order. Throws if one of them wasn't reported. */
export function decodeCleanupLayerPackets(
  packets: readonly KeymapPacket[],
  slots: Iterable<number>,
): SlotMappings {
  const reported: SlotMappings = new Map();
  for (const packet of packets) {
    if (!isLayerPacket("default", packet) && !isLayerPacket("fn", packet)) continue;
    for (const [slot, [code1, second, third, code4]] of tuplesOf(packet)) {
      const [hidCode, code3] = code1 === MOUSE ? [third, second] : [second, third];
      reported.set(slot, { code1, hidCode, code3, code4 });
    }
  }
  const wanted = [...new Set(slots)].sort(ascending);
  const missing = wanted.filter((slot) => !reported.has(slot));
  if (missing.length > 0) {
    throw new Error(`Incomplete mapping read; missing key indexes: ${missing.join(", ")}`);
  }
  return new Map(wanted.map((slot) => [slot, reported.get(slot) as FirmwareMapping]));
}

export interface KeymapPage {
  bytes: KeymapPacket;
  page: number;
}

/**
 * Returns the pages to send, based on those that were read. Throws if one is missing, before anything is
 * sent.
 */
export function buildCleanupLayerPackets(
  layer: KeyLayer,
  packets: readonly KeymapPacket[],
  entries: Iterable<readonly [slot: number, key: FirmwareMapping]>,
): KeymapPage[] {
  const sorted = [...entries].sort(([left], [right]) => left - right);
  if (sorted.length === 0) throw new Error("Refusing to build an empty keyboard mapping.");
  const read = new Map(
    packets.filter((packet) => isLayerPacket(layer, packet)).map((packet) => [pageOf(packet), packet]),
  );
  const pages = new Map<number, KeymapPacket>();
  for (const [slot, key] of sorted) {
    const page = Math.floor(slot / TUPLES_A_PAGE);
    const bytes = pages.get(page) ?? read.get(page)?.slice();
    if (!bytes) throw new Error(`Incomplete ${layerName(layer)} mapping read; missing page ${page}.`);
    const offset = HEADER + (slot % TUPLES_A_PAGE) * TUPLE;
    if (offset + TUPLE > HEADER + lengthOf(bytes)) {
      throw new Error(`Mapping page ${page} does not contain key index ${slot}.`);
    }
    bytes[1] = LAYERS[layer].write;
    bytes.set(encodeCleanupKey(key), offset);
    pages.set(page, bytes);
  }
  return [...pages].map(([page, bytes]) => ({ bytes, page }));
}

/** Returns the bytes of slots for the log, even if some are missing. */
export function parseRawKeymapSlots(
  packets: readonly KeymapPacket[],
  fromSlot: number,
  toSlot: number,
  layer: KeyLayer = "default",
): SlotMappings {
  const reported: SlotMappings = new Map();
  for (const packet of packets.filter((each) => isLayerPacket(layer, each))) {
    for (const [slot, [code1, hidCode, code3, code4]] of tuplesOf(packet)) {
      if (slot >= fromSlot && slot <= toSlot) reported.set(slot, { code1, hidCode, code3, code4 });
    }
  }
  return new Map([...reported].sort(([left], [right]) => left - right));
}

export function formatRawTuples(mappings: ReadonlyMap<number, FirmwareMapping>): string {
  return [...mappings]
    .filter(([, mapping]) => !isEmptyFirmwareMapping(mapping))
    .map(([slot, { code1, hidCode, code3, code4 }]) => {
      const bytes = [code1, hidCode, code3, code4].map((byte) => byte.toString(16).padStart(2, "0"));
      return `${slot}:[${bytes.join(" ")}]`;
    })
    .join("  ");
}

type Bytes = [number, number, number, number];

function* tuplesOf(packet: KeymapPacket): Generator<[slot: number, bytes: Bytes]> {
  const first = pageOf(packet) * TUPLES_A_PAGE;
  for (let place = 0; place < Math.floor(lengthOf(packet) / TUPLE); place += 1) {
    const start = HEADER + place * TUPLE;
    yield [first + place, [...packet.subarray(start, start + TUPLE)] as Bytes];
  }
}

function pageOf(packet: KeymapPacket): number {
  return readBigEndian(packet, 2);
}

/** Returns the length of the data that arrived, even if the report claims more. */
function lengthOf(packet: KeymapPacket): number {
  return Math.min(packet[4] ?? 0, packet.length - HEADER);
}

function ascending(left: number, right: number): number {
  return left - right;
}
