import type { Studio } from "../../core/page";
import { keymapSlotForLayoutIndex } from "../../devices/he-keyboard/key-addresses";
import {
  buildCleanupLayerPackets,
  decodeCleanupLayerPackets,
  isLayerPacket,
  KEYMAP_COMMAND,
  type KeymapPacket,
  type KeymapPage,
} from "../../devices/he-keyboard/keymap-pages";
import type { FirmwareMapping, HeSdkManager, KeyLayer } from "../../devices/he-keyboard/sdk-types";
import { copyBytes } from "../../devices/hid/bytes";
import { nextTask } from "../../devices/hid/next-task";
import { isKeymapTargetKey, isRotaryKnobKey } from "../keys/roles";

/** Call these functions inside a turn on the keyboard. */

const KEYBOARD_REPORT = 1;

/** One layer as it was read: actions by layout index, and the reports that contained them. */
export interface KeyMapRead {
  readonly recKeys: Map<number, FirmwareMapping>;
  readonly packets: readonly KeymapPacket[];
}

export interface LayerReadOptions {
  /** Includes the firmware's Fn keys. */
  readonly includeFixedFn?: boolean;
  /** Reads only these keys, by layout index. */
  readonly targetIndexes?: readonly number[];
}

export async function readCleanupLayer(
  studio: Studio,
  manager: HeSdkManager,
  layer: KeyLayer,
  options: LayerReadOptions = {},
): Promise<KeyMapRead> {
  const indexes = options.targetIndexes ?? keyIndexes(studio, options.includeFixedFn ?? false);
  const packets = await captureLayer(studio, manager, layer);
  const slots = new Map(indexes.map((index) => [index, slotOf(studio, index)]));
  const mappings = decodeCleanupLayerPackets(packets, slots.values());
  const recKeys = new Map(
    [...slots].map(([index, slot]) => [index, mappings.get(slot) as FirmwareMapping] as const),
  );
  return { recKeys, packets };
}

/** Changes these keys and leaves every other byte as it is on the keyboard. */
export async function writeCleanupLayer(
  studio: Studio,
  manager: HeSdkManager,
  layer: KeyLayer,
  entries: Iterable<readonly [index: number, key: FirmwareMapping]>,
): Promise<void> {
  const bySlot = new Map([...entries].map(([index, key]) => [slotOf(studio, index), key]));
  if (!studio.page.core.hasDevice()) throw new Error("Keyboard disconnected during mapping write.");
  if (bySlot.size === 0) throw new Error("Refusing to write an empty keyboard mapping.");
  const packets = await captureLayer(studio, manager, layer);
  // If the keyboard left out one of these keys, this throws and nothing is written.
  decodeCleanupLayerPackets(packets, bySlot.keys());
  await sendPages(manager, buildCleanupLayerPackets(layer, packets, bySlot));
}

export async function sendPages(manager: HeSdkManager, pages: readonly KeymapPage[]): Promise<void> {
  for (const { bytes, page } of pages) {
    const options = { page, totalPages: pages.length };
    await manager.hidProtocol.sendCommand(KEYMAP_COMMAND, bytes[1] ?? 0, bytes, options);
  }
}

/** Reads a layer's reports. The SDK keeps its own version of a layer, and only the reports contain every byte. */
async function captureLayer(
  { page }: Studio,
  manager: HeSdkManager,
  layer: KeyLayer,
): Promise<KeymapPacket[]> {
  const device = manager.hidDevice;
  if (!page.core.hasDevice() || !device) throw new Error("Keyboard disconnected during mapping read.");
  const packets: KeymapPacket[] = [];
  const keep = ({ reportId, data }: HIDInputReportEvent) => {
    const report = copyBytes(data);
    if (reportId === KEYBOARD_REPORT && isLayerPacket(layer, report)) packets.push(report);
  };
  device.addEventListener("inputreport", keep);
  try {
    page.core.syncSdkDeviceIdentity();
    await manager.getLayoutKey(layer);
    // Let this listener get the last report too. The SDK gets it first, and may have answered at once.
    await nextTask();
  } finally {
    device.removeEventListener("inputreport", keep);
  }
  return packets;
}

function keyIndexes({ state }: Studio, includeFixedFn: boolean): number[] {
  const keys = state.layout?.keys ?? [];
  const wanted = keys.filter((key) =>
    includeFixedFn ? !isRotaryKnobKey(key) : isKeymapTargetKey(state, key),
  );
  return wanted.map(({ index }) => index);
}

function slotOf({ state, page }: Studio, index: number): number {
  return keymapSlotForLayoutIndex(state.layoutName, index, page.identity.connectedFirmwareAddressModel());
}
