import type { Studio } from "../../core/page";
import { readStored, writeStored } from "../../core/stored";
import { cardDevice } from "../hub/device-cards";
import { deviceDiscoveryDisabled } from "./discovery-disabled";

/** A device, identified the way its card in the device library is. */
export interface DeviceCardEntry {
  family: string;
  modelKey: string;
  /** Finish; "" if the card names none. */
  skin: string;
}

export interface DeviceMemory {
  /** Returns the devices that were connected before, the latest first. */
  readConnectedDeviceMemory(): DeviceCardEntry[];
  /** Remembers the connected devices. `cards` are their cards. */
  rememberConnectedDeviceCards(cards: readonly HTMLElement[]): void;
}

export const CONNECTED_DEVICE_MEMORY_KEY = "ov-he-studio-connected-devices-v1";
const CONNECTED_DEVICE_MEMORY_LIMIT = 8;

export function createDeviceMemory({ page }: Studio): DeviceMemory {
  let written = "";

  function readConnectedDeviceMemory(): DeviceCardEntry[] {
    const stored = readStored(CONNECTED_DEVICE_MEMORY_KEY);
    return Array.isArray(stored) ? stored.flatMap(storedEntry) : [];
  }

  return {
    readConnectedDeviceMemory,

    rememberConnectedDeviceCards(cards) {
      // Disconnected devices stay remembered.
      if (cards.length === 0 || deviceDiscoveryDisabled(page)) return;
      const connected = cards.map(cardDevice);
      const text = JSON.stringify(connected);
      if (text === written) return;
      written = text;
      const before = readConnectedDeviceMemory();
      const others = before.filter((entry) => !connected.some((device) => sameDevice(device, entry)));
      const entries = [...connected, ...others].slice(0, CONNECTED_DEVICE_MEMORY_LIMIT);
      // If storage is unavailable, the next start lists devices as they connect.
      if (JSON.stringify(entries) !== JSON.stringify(before))
        writeStored(CONNECTED_DEVICE_MEMORY_KEY, entries);
    },
  };
}

/** Compares two devices, ignoring their finish. */
function sameDevice(left: DeviceCardEntry, right: DeviceCardEntry): boolean {
  return left.family === right.family && left.modelKey === right.modelKey;
}

function storedEntry(value: unknown): DeviceCardEntry[] {
  const { family, modelKey, skin } = (value ?? {}) as Partial<Record<keyof DeviceCardEntry, unknown>>;
  if (typeof family !== "string" || typeof modelKey !== "string") return [];
  return [{ family, modelKey, skin: typeof skin === "string" ? skin : "" }];
}
