import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import type { OfferedDevice } from "./identities";

export const HID_GRANTS_FILENAME = "hid-grants.json";

/** Devices that a person picked once. The page may open them again without asking. */
export interface HidGrants {
  loadHidGrants(): void;
  rememberHidDevice(device: OfferedDevice): void;
  isGranted(device: OfferedDevice): boolean;
}

/** Names a device across restarts, when its number on the bus has changed. */
export function deviceGrantKey(device: OfferedDevice): string {
  return [
    device.vendorId || "no-vendor",
    device.productId || "no-product",
    device.serialNumber || "no-serial",
    device.productName || device.name || "unknown",
    `${device.usagePage || "no-page"}:${device.usage || "no-usage"}`,
  ].join("|");
}

export function createHidGrants(file: () => string): HidGrants {
  let granted = new Set<unknown>();

  function saveHidGrants(): void {
    try {
      mkdirSync(dirname(file()), { recursive: true });
      writeFileSync(file(), JSON.stringify([...granted], null, 2));
    } catch (error) {
      console.warn("Could not persist HID grants:", error);
    }
  }

  return {
    loadHidGrants() {
      try {
        const keys: unknown = JSON.parse(readFileSync(file(), "utf8"));
        granted = new Set(Array.isArray(keys) ? keys : []);
      } catch {
        granted = new Set(); // nothing was ever picked, or the file is damaged
      }
    },
    rememberHidDevice(device) {
      granted.add(deviceGrantKey(device));
      saveHidGrants();
    },
    isGranted: (device) => granted.has(deviceGrantKey(device)),
  };
}
